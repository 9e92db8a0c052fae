using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using SkiaSharp;

namespace Kestrava.Game.Social.Chat;

/// <summary>
/// The chat on the road. Closed, it is a button and the latest line; open, it shows one conversation at a time. Enter starts writing, and only while the player
/// is writing does the car receive no keys.
/// </summary>
[OnlyOne]
public sealed partial class ChatUIController : Component
{
    const double PreviewSeconds = 12; // seconds for which the latest line stays beside the button
    const double PressedTwice = 0.8;  // seconds after Enter was used elsewhere in which pressing it again does not open the chat

    [Needed] public InputField inputField = null!;
    [Needed] public ScrollView scrollRect = null!;
    [Needed] public Text lastMessageText = null!;
    [Needed] public SceneObject place = null!, chatButton = null!, chatBox = null!;
    [Needed] public Text[] messagePool = null!;
    [Needed] public ChatTargetSelector chatTargetSelector = null!;
    [Needed] public FocusPanel writing = null!;
    [Needed] public Area buttons = null!; // shown next to the closed chat, hidden while it is open
    [Needed] public CountBadge unread = null!;
    [Needed] public KeyCap enterSign = null!;

    /// <summary>What is hidden while the window is open, and whether it is shown again afterwards.</summary>
    public List<SceneObject> hideOnChatRestore = [], hideOnChatNoRestore = [];

    public SKColor[] usernameColors =
    [
        new(255, 99, 132), new(54, 162, 235), new(255, 206, 86), new(75, 192, 192), new(153, 102, 255), new(255, 159, 64), new(241, 196, 15),
    ];
    public SKColor selfMessageColor = new(46, 204, 113);

    ChatChannel _currentChannel = ChatChannel.Global();
    bool _isVisible;
    int _currentPoolIndex;
    double previewEnds, answerEnds;

    public static ChatUIController? Instance => Only<ChatUIController>.Living;

    public bool IsVisible => _isVisible;
    public ChatChannel CurrentChannel => _currentChannel;

    /// <summary>The window is open, so it receives Escape.</summary>
    public static bool IsOpen => Instance?._isVisible == true;

    static string LocalUserId => UserDetails.Instance?.Account.UserId ?? "";

    // ---- life

    /// <summary>Restores the tabs of lines that were not read before a visit to the menu.</summary>
    protected override void Started()
    {
        chatTargetSelector.EnsureInitialized();
        var service = ChatService.Instance;
        if (service == null) return;
        foreach (var message in service.GetHistory().Reverse())
            if (service.UnreadIn(message.Channel) > 0) EnsureDirectTab(message);
        unread.Count = chatTargetSelector.UnreadCount;
    }

    protected override void Enabled()
    {
        ChatService.Instance?.OnMessageReceived += HandleMessage;
        NetworkConnectionManager.Instance?.OnPlayerLeftRoom += OnRemotePlayerLeft;
    }

    protected override void Disabled()
    {
        ChatService.Instance?.OnMessageReceived -= HandleMessage;
        NetworkConnectionManager.Instance?.OnPlayerLeftRoom -= OnRemotePlayerLeft;
    }

    // ---- keys, handled after all other components

    protected override void LateFrame()
    {
        if (!place.IsActive) return;
        bool isOnTop = Focus.Reaches(chatBox); // otherwise Escape was meant for another panel
        bool isLeft = writing.IsEnabled && !inputField.IsWriting;
        writing.IsEnabled = inputField.IsWriting;
        enterSign.IsEnabled = !KeyPress.IsTaken(Key.Enter) && !IsAtStart;
        if (!Focus.Reaches(place)) previewEnds += Clock.UnscaledFrameTime; // does not run while another screen hides the preview
        ShowPreview(Clock.UnscaledTime < previewEnds);
        // a gamepad's B button only ends writing and is then needed for driving, so the window closes too
        if (_isVisible && (isOnTop && Devices.WasTyped(Key.Escape) || isLeft && Devices.LastUsed == DeviceKind.Pad)) SetChatVisibility(false);
        else if (inputField.IsWriting && Devices.WasTyped(Key.Tab)) chatTargetSelector.SelectNext();
        else if (!Devices.WasPressed(Key.Enter)) return;
        else if (!Focus.Reaches(place) || Clock.UnscaledTime < answerEnds || IsAtStart) answerEnds = Clock.UnscaledTime + PressedTwice;
        else Write();
    }

    /// <summary>Enter does not open the chat during a start countdown: the window would take over the keys and hide the timer.</summary>
    static bool IsAtStart => CountdownHud.Instance?.IsVisible == true;

    void Write()
    {
        if (_isVisible) inputField.BeginWriting();
        else SetChatVisibility(true);
    }

    // ---- a line arrives

    void HandleMessage(ChatMessage message)
    {
        EnsureDirectTab(message);
        SetPreview(LineOf(message));
        bool isRead = _isVisible && message.Channel.Equals(_currentChannel);
        if (!message.IsSelf && !isRead) chatTargetSelector.IncrementUnreadForChannel(message.Channel);
        if (isRead) Render(message);
        unread.Count = chatTargetSelector.UnreadCount;
    }

    string LineOf(ChatMessage message)
    {
        var color = message.IsSelf ? selfMessageColor : ColorOf(message.SenderUserId);
        return $"<color=#{(uint)color & 0xFFFFFF:X6}>{PlayerText.HarmlessName(message.SenderDisplayName)}:</color> {PlayerText.HarmlessLine(message.Text)}";
    }

    SKColor ColorOf(string userId)
    {
        if (usernameColors.Length == 0) return new(200, 200, 200);
        uint seed = 0;
        foreach (char letter in userId) seed = seed * 31 + letter;
        return usernameColors[seed % usernameColors.Length];
    }

    /// <summary>The rows are used in turn; the newest one goes to the end of the list.</summary>
    void Render(ChatMessage message)
    {
        if (messagePool.Length == 0) return;
        var row = messagePool[_currentPoolIndex];
        _currentPoolIndex = (_currentPoolIndex + 1) % messagePool.Length;
        row.Content = LineOf(message);
        row.Object.SetActive(true);
        row.Object.SiblingIndex = messagePool.Length;
        StartRoutine(ScrollToEnd());
    }

    IEnumerator<Wait> ScrollToEnd()
    {
        yield return Wait.EndOfFrame; // the height of the list is only known then
        scrollRect.NormalizedPosition = default;
    }

    // ---- what is shown

    public void SetCurrentChannel(ChatChannel? channel)
    {
        if (channel is null) return;
        if (_currentChannel.Type == ChatChannel.ChannelType.Direct && !channel.Equals(_currentChannel)) inputField.Text = ""; // the draft was private
        _currentChannel = channel;
        NameReader();
        foreach (var row in messagePool) row.Object.SetActive(false);
        _currentPoolIndex = 0;
        if (ChatService.Instance == null) return;
        foreach (var message in ChatService.Instance.GetMessagesForChannel(channel).TakeLast(messagePool.Length)) Render(message);
        if (_isVisible) inputField.BeginWriting();
    }

    public void NameReader() => inputField.Placeholder = $"Write to {ReaderOf(_currentChannel)}";

    string ReaderOf(ChatChannel channel) => channel.Type switch
    {
        ChatChannel.ChannelType.Global => "everyone",
        ChatChannel.ChannelType.Friends => "your friends",
        _ => chatTargetSelector.CurrentItem is ChatTargetItem open ? Wording.Quote + PlayerText.HarmlessName(open.DisplayName) : "",
    };

    // ---- speaking

    public void SendMessage()
    {
        if (string.IsNullOrWhiteSpace(inputField.Text) || ChatService.Instance == null || !NetworkConnectionManager.IsHeard()) return;
        if (ChatService.Instance.IsAlone)
        {
            InfoToast.Show("Nobody else is in this room.");
            return;
        }
        if (!ChatService.IsHeard(_currentChannel))
        {
            InfoToast.Show(_currentChannel.Type == ChatChannel.ChannelType.Friends ? "None of your friends is in this room."
                : "This player cannot be reached now.");
            return;
        }
        ChatService.Instance.SendMessage(_currentChannel, inputField.Text.Trim());
        inputField.Text = "";
    }

    // ---- open and closed

    public void SetChatVisibility(bool visible) => SetChatVisibility(visible, showsLast: true);

    void SetChatVisibility(bool visible, bool showsLast)
    {
        if (visible == _isVisible) return;
        _isVisible = visible;
        if (visible)
        {
            chatTargetSelector.EnsureInitialized();
            if (ChatService.Instance != null)
                foreach (var message in ChatService.Instance.GetHistory().Reverse())
                    if (chatTargetSelector.HasRoom) EnsureDirectTab(message); // otherwise tabs with unread lines would make way for old ones
            if (showsLast) FocusLastChannel();
            foreach (var other in hideOnChatRestore.Concat(hideOnChatNoRestore)) other.SetActive(false);
        }
        else
            foreach (var other in hideOnChatRestore) other.SetActive(true);
        chatBox.SetActive(visible);
        chatButton.SetActive(!visible);
        unread.Count = chatTargetSelector.UnreadCount;
        if (!visible) return;
        inputField.BeginWriting();
    }

    /// <summary>Closes the window when an event card appears behind it, unless the player is writing.</summary>
    public void MakeWay()
    {
        if (!inputField.IsWriting) SetChatVisibility(false);
    }

    /// <summary>Opens the conversation of the newest line. A draft keeps its conversation, since the newest line may be somebody else's.</summary>
    void FocusLastChannel()
    {
        if (inputField.Text.Length > 0)
        {
            chatTargetSelector.SelectChannel(_currentChannel);
            return;
        }
        if (ChatService.Instance is not { } service) return;
        var newest = service.GetHistory().LastOrDefault(line => ChatService.IsHeard(line.Channel) || service.UnreadIn(line.Channel) > 0);
        var channel = newest?.Channel ?? (ChatService.IsHeard(_currentChannel) ? _currentChannel : ChatChannel.Global()); // the partner may have left
        SetCurrentChannel(channel);
        if (newest is null || newest.Channel.Type != ChatChannel.ChannelType.Direct) chatTargetSelector.SelectChannel(channel);
        else if (FindPartner(newest) is var (name, player, userId)) chatTargetSelector.SelectOrAddDirectTarget(name, player, userId);
    }

    public void OpenChatAndFocusChannel(ChatChannel? channel, string displayName, PlayerRef playerRef, string userId)
    {
        SetChatVisibility(true, showsLast: channel is null); // otherwise the newest conversation would count as read although another one is shown
        if (channel is null) return;
        SetCurrentChannel(channel);
        if (channel.Type == ChatChannel.ChannelType.Direct) chatTargetSelector.SelectOrAddDirectTarget(displayName, playerRef, userId);
        else chatTargetSelector.SelectChannel(channel);
    }

    // ---- conversations of two

    void EnsureDirectTab(ChatMessage message)
    {
        if (FindPartner(message) is var (name, player, userId)) chatTargetSelector.EnsureDirectTarget(name, player, userId);
    }

    /// <summary>The player's partner in a private conversation; null in any other channel.</summary>
    static (string Name, PlayerRef Player, string UserId)? FindPartner(ChatMessage message)
    {
        if (message.Channel.Type != ChatChannel.ChannelType.Direct || LocalUserId.Length == 0) return null;
        if (message.Channel.OtherThan(LocalUserId) is not { } partner || !message.Channel.Equals(ChatChannel.Direct(LocalUserId, partner))) return null;
        var character = CharacterManager.FindByUserId(partner);
        return (message.SenderUserId == partner ? message.SenderDisplayName : ChatService.Instance?.NameOfPartner(partner) ?? partner,
            character != null ? character.NetworkedObject.InputAuthority : PlayerRef.None, partner);
    }

    /// <summary>
    /// Removes the private tab of a player who has left. It stays while it has unread lines, or while it is open or holds a draft: the next line would
    /// otherwise go to everybody.
    /// </summary>
    public void OnRemotePlayerLeft(PlayerRef playerRef, string userId)
    {
        if (userId.Length > 0 && chatTargetSelector.Items.Any(item => item.UserId == userId && item.UnreadCount > 0)) return;
        if ((_isVisible || inputField.Text.Length > 0) && _currentChannel.OtherThan(LocalUserId) == userId) return;
        if (userId.Length > 0) chatTargetSelector.RemoveDirectTarget(userId);
        else chatTargetSelector.RemoveDirectTarget(playerRef);
    }
}
