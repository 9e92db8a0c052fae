/*
 * Adds a button for each page in the table, opens the page on a tap and remembers which one is
 * pending. When the component is enabled or the game gets the focus back, ComeBack first tries to
 * pay for the pending page and then refreshes the buttons. The claimed keys in the user details
 * decide which pages are still shown.
 */
using System.Diagnostics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Menus.Main;

/// <summary>
/// The member names serve as the keys of claimed rewards, so renaming one would make earlier claims
/// unknown.
/// </summary>
public enum SocialPlatform { Instagram, TikTok, YouTube }

/// <summary>One of the game's pages on a social platform, and the reward for following it.</summary>
public sealed class SocialFollowRewardEntry
{
    public SocialPlatform platform;
    public string url = "";
    public int cash, gold, gem;

    internal Reward Reward => Reward.WithDerivedXp(cash, gold, gem);
    /// <summary>
    /// Filled in by AddButton, not meant for the table; Created and RefreshUI rely on both being
    /// set.
    /// </summary>
    internal SceneObject? root;
    internal Button? button;
}

/// <summary>
/// Opens the pages in <c>content/follow.json</c>, and pays once for each when the player comes back. Pages whose reward was paid disappear.
/// </summary>
public sealed class SocialFollowRewardButtons : Component
{
    const string Prompt = "Follow";

    [Needed] public SocialFollowRewardEntry[] entries = null!;

    /// <summary>
    /// Index into entries, or -1 for none. Only one page is remembered, so a tap on another page
    /// replaces it.
    /// </summary>
    int _pendingEntryIndex = -1;

    public static void Build(Area column)
    {
        var entries = Table.Read<SocialFollowRewardEntry[]>("follow.json");
        foreach (var entry in entries) AddButton(column, entry);
        column.Object.Add<SocialFollowRewardButtons>(follow => follow.entries = entries);
    }

    static void AddButton(Area column, SocialFollowRewardEntry entry)
    {
        var page = column.Pressable(BuildPlatformKey(entry), padding: 10).AsRow(12);
        page.Area.SizeDelta = new(0, 42);
        page.Area.Icon(entry.platform switch { SocialPlatform.Instagram => Icons.Photo, SocialPlatform.YouTube => Icons.Watch, _ => Icons.Play }, 18);
        page.Area.Text(BuildLabelText(entry.Reward), Letters.LabelBold).Area.Grow = 1;
        page.Area.Icon(Icons.Next, 13, Ink.Faint);
        (entry.root, entry.button) = (page.Object, page);
    }

    protected override void Created()
    {
        for (int i = 0; i < entries.Length; i++)
        {
            // Each handler needs its own copy. The loop variable is shared, and after the loop it
            // would equal entries.Length, which Tap rejects.
            int index = i;
            entries[i].button!.Clicked += () => Tap(index);
        }
    }

    protected override void Enabled() => ComeBack();

    protected override void Frame()
    {
        if (Devices.GotFocus) ComeBack();
    }

    void ComeBack()
    {
        TryGrantPendingReward();
        RefreshUI();
    }

    static HashSet<string>? Claimed => UserDetails.Instance?.Data.ClaimedSocialFollows;
    static string BuildPlatformKey(SocialFollowRewardEntry entry) => entry.platform.ToString();

    /// <summary>
    /// The position in the array is also the sprite number: cash 0, gold 1, gem 2. A reward of 5000
    /// cash and 10 gems reads "Follow", sprite 0 with 5,000, then sprite 2 with 10; amounts of 0
    /// are left out.
    /// </summary>
    static string BuildLabelText(Reward reward) => Prompt + string.Concat(
        new[] { reward.Cash, reward.Gold, reward.Gem }.Select(static (amount, sprite) => amount > 0 ? $"  <sprite={sprite}> {amount:N0}" : ""));

    public void Tap(int index)
    {
        // As uint a negative index becomes huge, so one comparison covers both ends.
        if ((uint)index >= (uint)entries.Length || Claimed is not { } claimed || claimed.Contains(BuildPlatformKey(entries[index]))) return;
        _pendingEntryIndex = index;
        Open(entries[index].url);
        RefreshUI();
    }

    /// <summary>Passes only web addresses to the system, never files or programs.</summary>
    static void Open(string url)
    {
        if (Uri.TryCreate(url, UriKind.Absolute, out var address) && (address.Scheme == Uri.UriSchemeHttps || address.Scheme == Uri.UriSchemeHttp))
            Process.Start(new ProcessStartInfo(address.AbsoluteUri) { UseShellExecute = true })?.Dispose();
    }

    public void TryGrantPendingReward()
    {
        // While the user details are missing the page stays pending, and a later return tries
        // again.
        if (_pendingEntryIndex < 0 || Claimed is null) return;
        var entry = entries[_pendingEntryIndex];
        _pendingEntryIndex = -1;
        FirstTimes.TryPay(FirstTimes.Follow, BuildPlatformKey(entry), entry.Reward.Apply);
    }

    public void RefreshUI()
    {
        for (int i = 0; i < entries.Length; i++)
        {
            entries[i].root!.SetActive(Claimed?.Contains(BuildPlatformKey(entries[i])) != true);
            // Without user details the pages are visible but can't be pressed. The pending page
            // stays locked until ComeBack has dealt with it.
            entries[i].button!.IsInteractable = Claimed is not null && i != _pendingEntryIndex;
        }
    }
}
