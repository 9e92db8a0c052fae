using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus.Play;

/// <summary>Creates a room: open to everybody, or only to players who know its code.</summary>
public sealed class CreatePanelManager : Component
{
    static readonly string[] firstWords = ["Speed", "Fast", "Turbo", "Racing", "Drive", "Road"];
    static readonly string[] secondWords = ["Track", "Room", "Circuit", "Arena", "Zone", "Race"];
    const string LookAlikes = "il1o0";

    [Needed] public InputField roomNameInput = null!, passCodeInput = null!;
    [Needed] public Toggle privateRoomToggle = null!;
    [Needed] public Button playNowButton = null!;
    [Needed] public Area CodePart = null!;

    protected override void Created()
    {
        privateRoomToggle.Changed += HandlePrivate;
        playNowButton.Clicked += OnPlayNowClicked;
        CodePart.Object.SetActive(privateRoomToggle.IsOn);
    }

    /// <summary>Suggests a code at once, so that the player need not think of one.</summary>
    void HandlePrivate(bool isPrivate)
    {
        CodePart.Object.SetActive(isPrivate);
        if (isPrivate && Code == "") passCodeInput.Text = ForFriends(GenerateCode());
    }

    /// <summary>Adds the region, because friends may be in the lobby of another one.</summary>
    static string ForFriends(string code) =>
        NetworkConnectionManager.BuildPrivateRoomShareCode(NetworkConnectionManager.Instance?.ConnectedRegionCode, code);

    string Code => NetworkConnectionManager.NormalizeInput(passCodeInput.Text);

    protected override void Enabled()
    {
        roomNameInput.Placeholder = GenerateRandomRoomName(); // also the room's name if the player enters none
        LobbyAccess.Follow(ShowAccess);
    }

    protected override void Disabled() => LobbyAccess.Leave(ShowAccess);

    void ShowAccess(NetworkConnectionManager.ConnectionState state)
    {
        playNowButton.IsInteractable = state == NetworkConnectionManager.ConnectionState.Connected;
        bool isOfRegion = NetworkConnectionManager.TryParsePrivateRoomShareCode(Code, out string region, out string code) && region != "";
        if (playNowButton.IsInteractable && isOfRegion) passCodeInput.Text = ForFriends(code); // the player has changed the region
    }

    void OnPlayNowClicked()
    {
        if (NetworkConnectionManager.Instance is not { } sessions) return;
        string name = roomNameInput.Text == "" ? roomNameInput.Placeholder : NetworkConnectionManager.NormalizeInput(roomNameInput.Text);
        if (!privateRoomToggle.IsOn) sessions.CreateCustomRoom(name, isPrivate: false, "");
        else if (Code == "") HandlePrivate(true); // show the new code before creating the room
        else if (NetworkConnectionManager.TryParsePrivateRoomShareCode(Code, out _, out _)) sessions.CreateCustomRoom(name, isPrivate: true, Code);
        else sessions.Refuse("Private room code is invalid. Use format code or region:code.");
    }

    /// <summary>Avoids characters that look alike, because friends read the code out to each other, or copy it from a screen.</summary>
    public static string GenerateCode()
    {
        string code;
        do code = NetworkConnectionManager.GenerateRandomRoomName();
        while (code.AsSpan().ContainsAny(LookAlikes));
        return code;
    }

    public static string GenerateRandomRoomName() =>
        $"{firstWords[Random.Shared.Next(firstWords.Length)]}{secondWords[Random.Shared.Next(secondWords.Length)]}{Random.Shared.Next(100, 999)}";
}
