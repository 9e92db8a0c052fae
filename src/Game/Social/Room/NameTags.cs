using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Social.Room;

/// <summary>Gives everybody else in the room, and the cars that they left somewhere, a name that one sees, unless the player wants none.</summary>
public sealed class NameTags : Component
{
    readonly Dictionary<PlayerRef, TagController[]> tags = [];

    protected override void Enabled()
    {
        CharacterManager.UserIdRegistered += HandleArrival;
        GeneralSettingsRuntime.SettingsChanged += HandleSettings;
        ShowAll();
    }

    protected override void Disabled()
    {
        CharacterManager.UserIdRegistered -= HandleArrival;
        GeneralSettingsRuntime.SettingsChanged -= HandleSettings;
        HideAll();
    }

    void HandleSettings(GeneralSettingsRuntime.SettingsChange change)
    {
        if (!change.PlayerTagsChanged) return;
        HideAll();
        ShowAll();
    }

    void HandleArrival(PlayerRef player, string userId) => Show(player);

    void ShowAll()
    {
        foreach (var player in RoomRunner.Players) Show(player);
    }

    void Show(PlayerRef player)
    {
        if (player == RoomRunner.LocalPlayer || !GeneralSettingsRuntime.GetIsShowPlayerTags()) return;
        var character = CharacterManager.FindByPlayerRef(player);
        if (character == null) return;
        if (tags.TryGetValue(player, out var old)) Hide(old);
        tags[player] = [TagController.New(character), TagController.New(character, marksParkedCar: true)];
    }

    void HideAll()
    {
        foreach (var own in tags.Values) Hide(own);
        tags.Clear();
    }

    static void Hide(TagController[] own)
    {
        foreach (var tag in own)
            if (tag != null) tag.Object.Destroy();
    }
}
