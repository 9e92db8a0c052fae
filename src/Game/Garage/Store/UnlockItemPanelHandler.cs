using Kestrava.Engine;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage.Store;

/// <summary>
/// Shows what the player has just been given, a row for each thing, the best one last. A tap while they come in shows them all, the next one
/// closes the panel.
/// </summary>
[OnlyOne(Second.Rests)]
public sealed class UnlockItemPanelHandler : Component
{
    /// <summary>An item of the store, or anything else with a picture, a name and an amount.</summary>
    public readonly record struct RewardEntry(StoreItem? item, int count, Picture? icon, string title, string amount, StoreTier tier)
    {
        public RewardEntry(Picture? icon, string title, string amount, StoreTier tier) : this(null, 0, icon, title, amount, tier) { }
    }

    const float Width = 520;
    const float OneByOne = 0.55f; // seconds between things that come out of a crate

    static readonly Comparison<RewardEntry> WorstToBest = static (a, b) => a.tier.CompareTo(b.tier);

    [Needed] public SceneObject contentPanel = null!;
    [Needed] public Area content = null!;
    [Needed] public TierGlow Glow = null!;
    public float rowStagger = 0.12f; // seconds of real time between two rows

    [Needed] Area column = null!;
    [Needed] Surface veil = null!;
    [Needed] Text tapHint = null!;
    [Needed] SceneObject shield = null!;

    readonly List<RewardRevealAnimator> _animators = [];
    readonly List<Routine?> plays = [];
    Routine? _revealRoutine;
    bool _revealing;
    float stagger;
    double shownAt;

    public static UnlockItemPanelHandler? Instance => Only<UnlockItemPanelHandler>.Living;

    public static UnlockItemPanelHandler Build(Area screen)
    {
        var panel = screen.Child("Won").Fill();
        panel.Object.Add<FocusPanel>(static card => card.StaysOnTop = true); // also when the scene changes below it
        var veil = panel.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0));
        veil.Area.Fill();
        var glow = panel.Child<TierGlow>("Glow");
        glow.Area.Fill();
        var column = panel.Column(10).Hang(At.Middle, Width);
        column.Text("Yours now", Letters.Headline, align: 0.5f).HasShadow = true;
        var rows = column.Column(10, "Rows");
        var tapHint = column.Text("Tap to continue", Letters.Label, Ink.Soft, 0.5f);
        column.Row(align: 0.5f).KeyHint(Hint.Confirm, "Continue");
        var shield = screen.Child("Shield").Fill();
        return screen.Object.Add<UnlockItemPanelHandler>(won => (won.contentPanel, won.content, won.Glow, won.column, won.veil, won.tapHint, won.shield) =
            (panel.Object, rows, glow, column, veil, tapHint, shield.Object));
    }

    protected override void Created()
    {
        contentPanel.SetActive(false);
        RewardService.OnRewardsToShow += ShowWon;
    }

    protected override void Destroyed() => RewardService.OnRewardsToShow -= ShowWon;

    void ShowWon(Economy.RewardEntry[] rewards) => ShowInternal([.. rewards.Select(static won => new RewardEntry(
        won.item is { category: not StoreCategory.Upgrade } ? won.item : null, won.count,
        won.icon is { } icon ? Pictures.Sign(icon, ColorSheet.Instance.GetTierColor(won.tier)) : null, won.title, won.amount, won.tier))]);

    public static void Show(Picture? productSprite, CurrencyAmount price) => Show(productSprite, price.IsValid ? price.ToFormattedString() : "");
    public static void Show(Picture? productSprite, string priceText) => Show([new(productSprite, priceText, "", StoreTier.F)]);

    public static void Show(RewardEntry[]? entries)
    {
        if (Instance != null) Instance.ShowInternal(entries ?? []);
        else Log.Error("UnlockItemPanelHandler instance not found in the scene.");
    }

    /// <summary>Shows the rewards on the right, one after the other, beside something in the scene from which they come.</summary>
    public static void ShowBeside(RewardEntry[] entries)
    {
        Instance?.ShowInternal(entries, isBeside: true);
    }

    public static void Hide()
    {
        Instance?.contentPanel.SetActive(false);
    }

    void ShowInternal(RewardEntry[] entries, bool isBeside = false)
    {
        ClearRows();
        column.Hang(isBeside ? At.Right : At.Middle, Width, x: isBeside ? 2 * Surfaces.Margin : 0);
        (veil.IsEnabled, Glow.IsEnabled, stagger) = (!isBeside, !isBeside, isBeside ? OneByOne : rowStagger);
        tapHint.Object.SetActive(Devices.LastUsed == DeviceKind.Touch);
        contentPanel.SetActive(true);
        GameLog.Info("[Screen] Won");
        Array.Sort(entries, WorstToBest);
        foreach (var entry in entries) AddRow(entry);
        Glow.Color = entries.Length == 0 ? Ink.Gold : ColorSheet.Instance.GetTierColor(entries[^1].tier);
        shownAt = Clock.UnscaledTime;
        _revealRoutine = StartRoutine(RevealRoutine());
    }

    void ClearRows()
    {
        StopRoutine(_revealRoutine);
        _revealing = false;
        _animators.Clear();
        plays.Clear();
        content.Clear();
    }

    void AddRow(RewardEntry entry)
    {
        var place = content.Child("Place"); // positioned by the column, while the reveal animates the row inside
        place.SizeDelta = new(0, ItemRow.Height);
        var row = ItemRow.New(place);
        Area.Of(row).Fill();
        if (entry.item is { } item) row.Bind(item, entry.count);
        else row.Bind(entry.icon, entry.title, entry.amount, entry.tier);
        var reveal = row.Object.Add<RewardRevealAnimator>();
        reveal.Hide();
        _animators.Add(reveal);
    }

    IEnumerator<Wait> RevealRoutine()
    {
        _revealing = true;
        for (int i = 0; i < _animators.Count; i++)
        {
            if (_animators[i] != null) plays.Add(_animators[i].StartRoutine(_animators[i].Play()));
            if (i < _animators.Count - 1) yield return Wait.RealSeconds(stagger);
        }
        _revealing = false;
    }

    /// <summary>The second click of a double click must not close the panel, nor skip the rewards of a crate.</summary>
    protected override void Frame()
    {
        double since = Clock.UnscaledTime - shownAt;
        bool isMeant = since >= Button.SecondPress || since > 0 && _revealing && stagger == rowStagger;
        if (contentPanel.IsActive && isMeant && Tap.WasMade) OnTap();
    }

    void OnTap()
    {
        if (_revealing)
        {
            FastForward();
            return;
        }
        Hide();
        _ = shield.ShieldWhile(Task.CompletedTask); // a second tap could hit a price below
        Focus.UseUpKey();
    }

    void FastForward()
    {
        StopRoutine(_revealRoutine);
        _revealing = false;
        for (int i = 0; i < plays.Count; i++) _animators[i].StopRoutine(plays[i]);
        foreach (var reveal in _animators) reveal.Complete();
    }
}
