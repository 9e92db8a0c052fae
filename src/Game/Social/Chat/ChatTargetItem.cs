/*
 * Builds and draws one tab in the row of conversations and passes its clicks on to the
 * ChatTargetSelector that holds it. New makes the button with the tab and the cross inside it;
 * Initialize has to follow, since the channel set there decides the width, the text and whether
 * the cross is shown. The tab stores no unread count of its own: it reads and changes the one
 * ChatService keeps for its channel, so the count does not depend on the tab's life.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using SkiaSharp;

namespace Kestrava.Game.Social.Chat;

/// <summary>The tab of one conversation. The selected one is blue.</summary>
public sealed class ChatTargetItem : Graphic
{
    const float ALL_CHANNEL_WIDTH = 37, FRIENDS_CHANNEL_WIDTH = 55, DIRECT_CHANNEL_WIDTH = 90;
    const float Scale = 1.3f; // the widths above were designed for smaller screens
    const float Height = 32, CrossRoom = 30;

    [Needed] public Button button = null!, closeButton = null!;

    ChatTargetSelector _selector = null!;
    string shownName = "";
    SKColor background = Ink.Light;

    public string DisplayName { get; private set; } = "";
    public ChatChannel Channel { get; private set; } = null!;
    public PlayerRef PlayerRef { get; private set; }
    public string UserId { get; private set; } = "";
    public int UnreadCount => ChatService.Instance?.UnreadIn(Channel) ?? 0;

    bool IsDirect => Channel.Type == ChatChannel.ChannelType.Direct;

    public static ChatTargetItem New(Area container)
    {
        var button = container.Button("", kind: ButtonKind.Line);
        var look = button.Area.Child("Tab").Fill();
        var cross = button.Area.Child("Close").Hang(At.Right, CrossRoom, Height).Pressable("Close", PressGround.None, 0);
        (cross.Get<Column>()!.Align, cross.Get<PressLook>()!.Radius) = (0.5f, Surfaces.Segment);
        cross.Area.Fill();
        return look.Object.Add<ChatTargetItem>(tab => (tab.button, tab.closeButton) = (button, cross));
    }

    public void Initialize(ChatTargetSelector selector, string displayName, ChatChannel channel, PlayerRef playerRef, string userId)
    {
        (_selector, Channel, PlayerRef, UserId) = (selector, channel, playerRef, userId);
        Show(displayName);
        FitWord();
        // Cleared first, so that a repeated Initialize does not make one click act twice.
        button.RemoveListeners();
        button.Clicked += () => _selector.SelectTarget(this);
        closeButton.Object.Parent!.SetActive(IsDirect);
        closeButton.RemoveListeners();
        closeButton.Clicked += Close;
    }

    /// <summary>
    /// DisplayName keeps the full name for the input field's hint; only the drawn text is cut. For
    /// a private tab 1.3 * 90 - 30 - 8 = 79 remains beside the cross.
    /// </summary>
    void Show(string name) =>
        (DisplayName, shownName) = (name, IsDirect ? Cut(PlayerText.HarmlessName(name), UsualWidth - CrossRoom - 8) : name);

    /// <summary>Keeps the name current: another player may have taken the old one by now.</summary>
    public void FollowName()
    {
        // The last known name stays if the partner's character is not found or has no nickname
        // yet.
        if (!IsDirect || CharacterManager.FindByUserId(UserId) is not CharacterManager person || person == null || person.Nickname.Length == 0) return;
        Show(person.Nickname);
        // The input field's hint repeats the selected tab's name, so it has to change too.
        if (_selector.CurrentItem == this) ChatUIController.Instance?.NameReader();
    }

    /// <summary>The language or the player's name may have changed while the tab was hidden.</summary>
    protected override void Enabled()
    {
        // Until Initialize has run there is no channel, and both calls below need one.
        if (Channel is null) return;
        FollowName();
        FitWord();
    }

    float UsualWidth => Scale * Channel.Type switch
    {
        ChatChannel.ChannelType.Global => ALL_CHANNEL_WIDTH, ChatChannel.ChannelType.Friends => FRIENDS_CHANNEL_WIDTH, _ => DIRECT_CHANNEL_WIDTH,
    };

    /// <summary>
    /// The two fixed tabs grow with a long label; a private one stays at 117, because its name is
    /// shortened instead.
    /// </summary>
    void FitWord() =>
        button.Area.SizeDelta = new(MathF.Max(UsualWidth, IsDirect ? 0 : Pen.WidthOf(DisplayName, Letters.LabelBold) + 14), Height);

    /// <summary>
    /// Drops one letter per pass and puts the dots back: "Walter" becomes "Walte…", then "Walt…".
    /// It ends at a single character, even if that is still too wide.
    /// </summary>
    static string Cut(string name, float room)
    {
        while (name.Length > 1 && Pen.WidthOf(name, Letters.LabelBold) > room) name = name.TrimEnd('…')[..^1] + "…";
        return name;
    }

    void Close()
    {
        if (IsDirect && UserId.Length > 0) _selector.RemoveDirectTarget(UserId);
    }

    public void SetSelected(bool isSelected)
    {
        background = isSelected ? Ink.Primary : Ink.Light;
        // A tab can be selected while the window is closed; its lines have not been seen then and
        // stay unread.
        if (isSelected && ChatUIController.IsOpen) ClearUnread();
    }

    public void IncrementUnread() => ChatService.Instance?.CountUnread(Channel);
    public void ClearUnread() => ChatService.Instance?.MarkRead(Channel);

    protected override void Draw(Pen pen)
    {
        pen.Box(pen.Bounds, background, Surfaces.Segment);
        pen.Text(shownName, IsDirect ? 10 : pen.Width / 2, pen.Height / 2, Letters.LabelBold, Ink.On(background), IsDirect ? 0 : 0.5f);
        if (IsDirect) pen.Icon(Icons.Close, pen.Width - CrossRoom / 2, pen.Height / 2, 12, Ink.On(background));
        if (UnreadCount is > 0 and var count) pen.Badge(pen.Width - 6, 1, count);
    }
}
