/*
 * Keeps the row of chat tabs and knows which one is selected. The list _items and the order on the
 * screen run in parallel, with private tabs added at the end, so the oldest come first. Every
 * selection goes through SelectTarget, which also tells ChatUIController to show that channel.
 * EnsureDirectTarget adds private tabs and then trims them to maxDirectTargets, while the unread
 * counts themselves stay in ChatService.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Social.Chat;

/// <summary>The row of conversations: everybody, friends, and the latest private ones.</summary>
public sealed class ChatTargetSelector : Component
{
    [Needed] public Area container = null!;
    public int maxDirectTargets = 2; // 0: any number

    readonly List<ChatTargetItem> _items = [];
    ChatTargetItem? _currentItem;
    bool _initialized;

    public IReadOnlyList<ChatTargetItem> Items => _items;
    public ChatTargetItem? CurrentItem => _currentItem;
    public int UnreadCount => _items.Sum(static item => item.UnreadCount);

    static string LocalUserId => UserDetails.Instance?.Account.UserId ?? "";

    protected override void Started() => EnsureInitialized();

    /// <summary>
    /// Called by Started and by the controller, whichever comes first; the flag lets only the first
    /// call take effect. Private tabs may exist by then, hence the search before each addition and
    /// the sorting afterwards.
    /// </summary>
    public void EnsureInitialized()
    {
        if (_initialized) return;
        _initialized = true;
        if (Find(ChatChannel.Global()) == null) AddTarget("ALL", ChatChannel.Global());
        if (Find(ChatChannel.Friends()) == null) AddTarget("FRIENDS", ChatChannel.Friends());
        Reorder();
        SelectChannel(ChatChannel.Global());
    }

    /// <summary>Restores the order: private conversations may have been added first.</summary>
    void Reorder()
    {
        // Copied into an array before the list is cleared, since OrderBy reads its source late.
        // The sort is stable, so private tabs keep their age order, on which EnforceLimit relies.
        ChatTargetItem[] ordered = [.. _items.OrderBy(static item => item.Channel.Type)];
        _items.Clear();
        _items.AddRange(ordered);
        for (int i = 0; i < ordered.Length; i++) ordered[i].button.Object.SiblingIndex = i;
    }

    ChatTargetItem AddTarget(string label, ChatChannel channel, PlayerRef playerRef = default, string userId = "")
    {
        var item = ChatTargetItem.New(container);
        item.Initialize(this, label, channel, playerRef, userId);
        _items.Add(item);
        return item;
    }

    ChatTargetItem? Find(ChatChannel channel) => _items.Find(item => item.Channel.Equals(channel));

    // ---- choosing

    public void SelectTarget(ChatTargetItem item)
    {
        if (_currentItem != null) _currentItem.SetSelected(false);
        // Set before the controller is told, because its hint takes the reader's name from
        // CurrentItem.
        _currentItem = item;
        item.SetSelected(true);
        ChatUIController.Instance?.SetCurrentChannel(item.Channel);
    }

    public void SelectChannel(ChatChannel channel)
    {
        // A channel without a tab leaves the selection as it is.
        if (Find(channel) is ChatTargetItem item) SelectTarget(item);
    }

    /// <summary>Selects the next conversation to the right, and after the last one the first.</summary>
    public void SelectNext()
    {
        // With three tabs, index 2 gives 3 % 3 = 0. If nothing is selected, IndexOf returns -1 and
        // the first tab is chosen.
        if (_items.Count > 0) SelectTarget(_items[(_items.IndexOf(_currentItem!) + 1) % _items.Count]);
    }

    public void IncrementUnreadForChannel(ChatChannel channel)
    {
        if (Find(channel) is ChatTargetItem item) item.IncrementUnread();
    }

    // ---- private conversations

    /// <summary>Whether another private tab fits without removing one.</summary>
    public bool HasRoom => maxDirectTargets <= 0 || _items.Count(static item => item.Channel.Type == ChatChannel.ChannelType.Direct) < maxDirectTargets;

    /// <summary>Finds or adds a private tab, and updates its name if the player has a new one.</summary>
    public ChatTargetItem? EnsureDirectTarget(string displayName, PlayerRef playerRef, string userId)
    {
        if (string.IsNullOrEmpty(userId))
        {
            GameLog.Warn("[ChatTargetSelector] EnsureDirectTarget called with empty userId");
            return null;
        }
        var channel = ChatChannel.Direct(LocalUserId, userId);
        // A known tab keeps its PlayerRef and ignores displayName; only FollowName below can
        // rename it.
        var item = Find(channel) is ChatTargetItem known ? known : AddTarget(displayName, channel, playerRef, userId);
        item.FollowName();
        EnforceLimit(item);
        return item;
    }

    public void SelectOrAddDirectTarget(string displayName, PlayerRef playerRef, string userId)
    {
        if (EnsureDirectTarget(displayName, playerRef, userId) is ChatTargetItem item) SelectTarget(item);
    }

    /// <summary>Removes the oldest private tabs, those without unread lines first, but never the selected or the new one.</summary>
    void EnforceLimit(ChatTargetItem spared)
    {
        if (maxDirectTargets <= 0) return;
        var direct = _items.FindAll(static item => item.Channel.Type == ChatChannel.ChannelType.Direct);
        int excess = direct.Count - maxDirectTargets;
        // False sorts before true, so read tabs go first, each group from old to new. With a limit
        // of 2 and A unread, B read and C new, B is removed if it is not selected.
        foreach (var item in direct.OrderBy(static item => item.UnreadCount > 0))
        {
            if (excess <= 0) return;
            // Skipped tabs do not lower the excess, so the row may stay above the limit: with a
            // limit of 1, the selected and the new tab both remain.
            if (item == spared || item == _currentItem || item.UserId.Length == 0) continue;
            Remove(item);
            excess--;
        }
    }

    public void RemoveDirectTarget(string userId)
    {
        if (userId.Length > 0 && Find(ChatChannel.Direct(LocalUserId, userId)) is ChatTargetItem item) Remove(item);
    }

    /// <summary>
    /// For a player whose user id is unknown; compares with the PlayerRef stored when the tab was
    /// made.
    /// </summary>
    public void RemoveDirectTarget(PlayerRef playerRef)
    {
        if (_items.Find(item => item.Channel.Type == ChatChannel.ChannelType.Direct && item.PlayerRef == playerRef) is ChatTargetItem item) Remove(item);
    }

    /// <summary>Removes only the tab; the lines stay in the history.</summary>
    void Remove(ChatTargetItem item)
    {
        // Otherwise the count would remain in ChatService and return with the next tab for this
        // conversation.
        item.ClearUnread();
        // Another tab is selected while this one still exists, since SelectTarget first deselects
        // the old one. The first tab takes over, or the second if the first is being removed.
        if (item == _currentItem) SelectTarget(_items[0] == item && _items.Count > 1 ? _items[1] : _items[0]);
        _items.Remove(item);
        // The button's object holds the tab and its cross, so destroying the item alone would
        // leave the button in the row.
        item.button.Object.Destroy();
    }
}
