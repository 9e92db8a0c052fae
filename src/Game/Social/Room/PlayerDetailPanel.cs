/*
 * Shows one player of the room and runs the actions on them: friendship, mute, message, money and
 * teleport. Build creates the hidden panel, and Show stores a player and fills it. After that,
 * friend events and the polling in Frame keep the buttons and the car picture current. Details and
 * player list take turns in the same place: each path that opens one hides the other. The handlers
 * act on the player stored by the last Show.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Saves;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Friends;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Social.Room;

/// <summary>One player of the room: name, car, and everything the local player can do with them.</summary>
[OnlyOne]
public sealed class PlayerDetailPanel : Component
{
    const float CarHeight = 132;

    /// <summary>
    /// The visible panel, a different object from the one that carries this component.
    /// </summary>
    [Needed] public SceneObject playerDetailContent = null!;
    [Needed] public Text playerNameText = null!, userIdText = null!;
    [Needed] public Avatar playerAvatarImage = null!;
    [Needed] public Area carImage = null!;
    [Needed] public SceneObject actions = null!;
    [Needed] public Button addFriendButton = null!, muteButton = null!, messageButton = null!, sendMoneyButton = null!, teleportButton = null!;
    [Needed] public Tint teleportPending = null!;
    [Needed] public SendMoneyPanel sendMoneyPanel = null!;
    /// <summary>
    /// Set by PlayerListController.Build. It is null until then, so each use checks it.
    /// </summary>
    public SceneObject? playerListRoot;
    public SceneObject? hideWhileOpen; // takes up the same place as list and details

    /// <summary>
    /// Stays set after the panel closes, so being non-null does not mean that the details are
    /// visible.
    /// </summary>
    CharacterManager? _characterManager;
    bool _returnToPlayerListOnClose;
    /// <summary>
    /// Stored by Show, so that the request and the check for a pending answer name the same player.
    /// </summary>
    PlayerRef _teleportTarget;
    CarScriptableData? shownCar; // the player may change cars or get out while the panel is open

    public static PlayerDetailPanel? Instance => Only<PlayerDetailPanel>.Living;

    static string LocalUserId => UserDetails.Instance?.Account.UserId ?? "";

    // ---- building the panel

    public static PlayerDetailPanel Build(Area screen)
    {
        var money = SendMoneyPanel.Build(screen);
        var panel = screen.Panel("Player", padding: 16, gap: 12);
        panel.Object.Add<FocusPanel>();
        var head = panel.Row(12);
        var avatar = head.Avatar("", size: 52);
        var words = head.Column(3);
        words.Grow = 1;
        var name = words.Text("", Letters.Lead);
        (name.IsLiteral, name.Cuts) = (true, true);
        var id = words.Text("", Letters.Label, Ink.Faint);
        id.IsLiteral = true;
        var away = head.IconButton(Icons.Close, 32);
        var car = panel.Panel("Car", Ground.Card, 6);
        var grid = panel.Child("Actions");
        grid.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight, grid.Gap) = (2, 44, 8));
        panel.Object.SetActive(false);
        // The component sits on its own object, so Frame goes on reading keys while the panel is
        // hidden. Created subscribes to the buttons, so these fields must be filled before it
        // runs.
        return screen.Child("Player details").Object.Add<PlayerDetailPanel>(details =>
        {
            (details.playerDetailContent, details.sendMoneyPanel) = (panel.Object, money);
            (details.playerNameText, details.userIdText, details.playerAvatarImage, details.carImage) = (name, id, avatar, car);
            details.actions = grid.Object;
            details.addFriendButton = grid.Button("Add", Icons.FriendAdd, ButtonKind.Paper);
            details.messageButton = grid.Button("Message", Icons.Chat);
            details.sendMoneyButton = grid.Button("Send money", Icons.Cash);
            details.teleportButton = grid.Button("Teleport", Icons.Pin);
            details.teleportPending = details.teleportButton.Area.Child<Tint>("Pending", tint => tint.Color = Ink.Warning);
            details.teleportPending.Area.Fill();
            details.muteButton = grid.Button("Mute", SocialWidgets.Mute);
            away.Clicked += details.OnCloseButtonClicked;
        });
    }

    static void Label(Button button, string label, Icon icon, ButtonKind kind = ButtonKind.Quiet)
    {
        // IsFinal is set on each call along with the look, so a button that changes from "Remove"
        // back to "Add" loses it again.
        var look = button.Get<ButtonLook>()!;
        (look.Label, look.Icon, look.Kind, button.IsFinal) = (label, icon, kind, kind == ButtonKind.Danger);
    }

    // ---- life

    protected override void Created()
    {
        addFriendButton.Clicked += OnAddFriend;
        muteButton.Clicked += OnMute;
        messageButton.Clicked += OnMessage;
        sendMoneyButton.Clicked += OnSendMoney;
        teleportButton.Clicked += OnTeleport;
        FriendManager.OnFriendDataChanged += HandleFriendDataChanged;
    }

    protected override void Destroyed()
    {
        // The event is static and outlives this panel; without this line it would go on calling a
        // destroyed component.
        FriendManager.OnFriendDataChanged -= HandleFriendDataChanged;
    }

    protected override void Frame()
    {
        if (playerDetailContent.IsActive)
        {
            if (_characterManager != null)
            {
                // Polled, because the answer to a teleport request can arrive or lapse without any
                // call to this class.
                UpdateTeleportButton();
                if (CarOf(_characterManager) != shownCar) ApplyCarImage(_characterManager);
            }
            else if (Focus.Reaches(playerDetailContent)) OnCloseButtonClicked(); // the player has left; a money dialog on top stays until it is closed
        }
        // Worked out anew each frame, so the code that opens or closes the list or the details
        // need not care about this object.
        if (hideWhileOpen != null) hideWhileOpen.SetActive(!playerDetailContent.IsActive && (playerListRoot == null || !playerListRoot.IsActive));
        // Tab also works with both panels closed, as long as the focus reaches this object. Escape
        // and the pad button need the list or the details on top, so a dialog above them keeps
        // those keys for itself.
        if (Devices.WasPressed(Key.Tab) && (IsOpen || Focus.Reaches(Object))) OnListButtonClicked();
        else if ((Devices.WasPressed(Key.Escape) || Devices.WasPressed(PadButton.East)) && IsOpen) OnCloseButtonClicked();
    }

    /// <summary>List or details are on top, so they receive the keys.</summary>
    bool IsOpen => Focus.Reaches(playerDetailContent) && playerDetailContent.IsActive
        || playerListRoot != null && playerListRoot.IsActive && Focus.Reaches(playerListRoot);

    // ---- the player shown

    public void Show(CharacterManager? characterManager, bool returnToPlayerListOnClose)
    {
        (_characterManager, _returnToPlayerListOnClose) = (characterManager, returnToPlayerListOnClose);
        // The null has already replaced the stored player, so details that are still open get
        // closed by Frame once the focus reaches them.
        if (characterManager == null)
        {
            GameLog.Error("Show called with null CharacterManager");
            return;
        }
        if (CanvasElementsManager.Instance is { phoneUIVisible: true } road) road.SetPhoneUI(false); // the phone would cover the details
        playerNameText.Content = playerAvatarImage.PlayerName = characterManager.Nickname;
        userIdText.Content = $"(#{characterManager.UserId})";
        playerAvatarImage.Picture = References.ProfilePictureDatabase?.GetSpriteOrDefault(characterManager.ProfilePictureId);
        ApplyCarImage(characterManager);
        // Input authority means that this is the local player's own character, which gets no
        // actions.
        actions.SetActive(!characterManager.NetworkedObject.HasInputAuthority);
        _teleportTarget = characterManager.NetworkedObject.InputAuthority;
        // Placed on each Show, since the distance from the top depends on
        // DrivingWidgets.ForFingers.
        PlayerListController.Place(Area.Of(playerDetailContent));
        playerDetailContent.SetActive(true);
        if (playerListRoot != null) playerListRoot.SetActive(false);
        UpdateFriendButton();
        // Done only here and not in UpdateFriendButton, so the button keeps its place under the
        // pointer when a click changes the friendship.
        PlaceFriendButton();
        UpdateMuteButton();
        UpdateTeleportButton();
    }

    /// <summary>Puts the button last when it would remove a friend or reject a request, so that a double click in the list cannot hit it.</summary>
    void PlaceFriendButton()
    {
        // A pending request does not count, so "Cancel" stays first. Without a FriendManager the
        // result is false as well. With five buttons, the last index is 4.
        bool isDangerous = FriendManager.Instance?.GetFriendStatus(_characterManager!.UserId) is FriendStatus.Friend or FriendStatus.Incoming;
        addFriendButton.Object.SiblingIndex = isDangerous ? actions.Children.Count - 1 : 0;
    }

    /// <summary>
    /// Null while the player is not in a vehicle.
    /// </summary>
    static CarScriptableData? CarOf(CharacterManager character) =>
        character.currentVehicle != null ? character.currentVehicle.carManager.carValuesManager.carScriptableData : null;

    void ApplyCarImage(CharacterManager character)
    {
        carImage.Clear();
        // Remembered even if no picture is shown; otherwise Frame would see a difference and come
        // back here each time.
        shownCar = CarOf(character);
        // On foot, or with controls for fingers, the whole card is hidden rather than left empty.
        bool hasRoom = shownCar is not null && !DrivingWidgets.ForFingers;
        carImage.Object.SetActive(hasRoom);
        if (hasRoom) carImage.Car(shownCar!.carId, 300, 58).Area.SizeDelta = new(0, CarHeight);
    }

    /// <summary>
    /// Serves the close buttons of both panels and the keys. It closes one level at a time: for
    /// details opened from the list, the first call returns to the list and the second closes it.
    /// </summary>
    public void OnCloseButtonClicked()
    {
        if (playerDetailContent.IsActive)
        {
            playerDetailContent.SetActive(false);
            if (_returnToPlayerListOnClose && playerListRoot != null) playerListRoot.SetActive(true);
        }
        else if (playerListRoot != null) playerListRoot.SetActive(false);
    }

    public void OnListButtonClicked()
    {
        // Must be read before the details are hidden below. From the details the list opens, from
        // an open list it closes, and with neither visible it opens.
        bool isWanted = playerDetailContent.IsActive || playerListRoot != null && !playerListRoot.IsActive;
        CanvasElementsManager.Instance?.ClearRoad(); // chat and phone would cover the list
        playerDetailContent.SetActive(false);
        if (playerListRoot != null) playerListRoot.SetActive(isWanted);
    }

    // ---- friends

    void HandleFriendDataChanged(string userId)
    {
        // The event reports changes for other users too; only the player shown matters here.
        if (_characterManager == null || userId.Length == 0 || userId != _characterManager.UserId) return;
        UpdateFriendButton();
    }

    void UpdateFriendButton()
    {
        if (_characterManager == null) return;
        string userId = _characterManager.UserId;
        // Without a user id or a FriendManager there is nothing to act on, so the button
        // disappears.
        addFriendButton.Object.SetActive(userId.Length > 0 && FriendManager.Instance != null);
        if (FriendManager.Instance == null) return;
        switch (FriendManager.Instance.GetFriendStatus(userId))
        {
            case FriendStatus.None: Label(addFriendButton, "Add", Icons.FriendAdd, ButtonKind.Paper); break;
            case FriendStatus.Pending: Label(addFriendButton, "Cancel", SocialWidgets.FriendRemove, ButtonKind.Danger); break;
            case FriendStatus.Incoming: Label(addFriendButton, "Reject", SocialWidgets.FriendRemove, ButtonKind.Danger); break;
            // Friend ends up here, as does any status without a case of its own.
            default: Label(addFriendButton, "Remove", SocialWidgets.FriendRemove, ButtonKind.Danger); break;
        }
    }

    void OnAddFriend()
    {
        // The pattern rejects both a null and an empty user id.
        if (_characterManager == null || FriendManager.Instance == null || _characterManager.UserId is not { Length: > 0 } userId) return;
        // Ending a friendship goes through AskToRemove, while the other changes start at once,
        // with the actions shielded until they finish.
        if (FriendManager.Instance.GetFriendStatus(userId) == FriendStatus.Friend) actions.AskToRemove(userId, _characterManager.Nickname);
        else _ = actions.ShieldWhile(ChangeFriendship(userId));
    }

    /// <summary>
    /// Sends the change that fits the current status. It leaves the label alone, which follows when
    /// OnFriendDataChanged reports this user.
    /// </summary>
    async Task ChangeFriendship(string userId)
    {
        addFriendButton.IsInteractable = false;
        try
        {
            var friends = FriendManager.Instance!;
            switch (friends.GetFriendStatus(userId))
            {
                // Must stay above the plain Incoming case: the guard takes requests whose id is
                // known, and the next case only logs the rest.
                case FriendStatus.Incoming when friends.GetReceivedRequestInfo(userId)?.RequestId is { } request:
                    await friends.RejectFriendRequest(request);
                    break;
                case FriendStatus.Incoming: GameLog.Warn($"[PlayerDetailPanel] Unable to find incoming friend request for {userId}"); break;
                // None and Pending share this toggle, shown to the player as "Add" and "Cancel".
                default: await friends.ToggleFriendRequest(userId); break;
            }
        }
        finally
        {
            // Runs after a failure too, so the button never stays locked on a living panel. The
            // panel may have been destroyed during the wait, hence the check.
            if (this != null) addFriendButton.IsInteractable = true;
        }
    }

    // ---- chat and money

    void OnMute()
    {
        if (_characterManager == null || ChatService.Instance == null) return;
        ChatService.Instance.ToggleMute(_characterManager.UserId);
        UpdateMuteButton();
        // The state is read back after the toggle, so the log tells what the service now holds.
        string done = ChatService.Instance.IsMuted(_characterManager.UserId) ? "Muted" : "Unmuted";
        GameLog.Info($"[PlayerDetailPanel] {done} {_characterManager.Nickname} ({_characterManager.UserId}).");
    }

    void UpdateMuteButton()
    {
        // Without a chat service the comparison gives false, and the button reads "Mute".
        bool isMuted = ChatService.Instance?.IsMuted(_characterManager!.UserId) == true;
        Label(muteButton, isMuted ? "Unmute" : "Mute", isMuted ? Icons.Audio : SocialWidgets.Mute);
    }

    void OnMessage()
    {
        if (_characterManager == null || ChatUIController.Instance == null) return;
        string userId = _characterManager.UserId, name = _characterManager.Nickname;
        playerDetailContent.SetActive(false); // the keyboard now belongs to the chat
        // The direct channel is formed from both user ids; _teleportTarget serves here simply as
        // the reference to the player shown.
        ChatUIController.Instance.OpenChatAndFocusChannel(ChatChannel.Direct(LocalUserId, userId), name, _teleportTarget, userId);
    }

    void OnSendMoney()
    {
        if (_characterManager != null) sendMoneyPanel.Open(_characterManager.UserId, _characterManager.Nickname);
    }

    // ---- teleport

    void OnTeleport()
    {
        if (TeleportManager.Instance == null) return;
        TeleportManager.Instance.RequestTeleportTo(_teleportTarget, -1, -1);
        // Shows the waiting state at once instead of in the next Frame.
        UpdateTeleportButton();
    }

    void UpdateTeleportButton()
    {
        bool isPending = TeleportManager.Instance?.IsAwaitingResponseFrom(_teleportTarget) == true;
        // The outline's own active flag doubles as the memory of what was last shown, so the label
        // is rewritten only on a change, although Frame calls this constantly.
        if (isPending == teleportPending.Object.IsActiveSelf) return;
        teleportPending.Object.SetActive(isPending);
        Label(teleportButton, isPending ? "Waiting" : "Teleport", isPending ? Icons.Clock : Icons.Pin);
    }
}

/// <summary>A coloured outline around something that is pending.</summary>
public sealed class Tint : Graphic
{
    protected override void Draw(Pen pen)
    {
        // An alpha of 40 out of 255 is about 16 percent, so the button stays readable under the
        // fill.
        pen.Box(pen.Bounds, Color.WithAlpha(40), Surfaces.Button);
        pen.Outline(pen.Bounds, Color, Surfaces.Button, 1.5f);
    }
}
