/*
 * Builds a row of cards, one for each crate in the database, and keeps the text on each card
 * current. Refresh runs when the row is enabled and then about once a second from Frame. It makes
 * the cards the first time it finds crates, and after that only rewrites their texts from
 * CrateService.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Garage.Store;

/// <summary>A row of small cards that tells on other screens how each crate can be opened. They all lead to the crates in the store.</summary>
public sealed class CrateWidget : Component
{
    public const float Height = 62;
    const double RefreshInterval = 1; // seconds; the times run down

    readonly List<(CrateDefinition Crate, Text State, Text Owned)> slots = [];
    double nextRefresh;

    public static Area Build(Area screen)
    {
        var row = screen.Row(Surfaces.CardGap, name: "Crates");
        row.Object.Add<CrateWidget>();
        return row;
    }

    protected override void Enabled() => Refresh();

    protected override void Frame()
    {
        // Unscaled time keeps the countdowns moving even when game time is slowed or stopped.
        if (Clock.UnscaledTime >= nextRefresh) Refresh();
    }

    void Refresh()
    {
        nextRefresh = Clock.UnscaledTime + RefreshInterval;
        // Without a crate database the list stays empty, so the next refresh tries again. Once
        // cards exist they are not rebuilt.
        if (slots.Count == 0)
            foreach (var crate in References.CrateDatabase?.crates ?? []) AddSlot(crate);
        foreach (var (crate, state, owned) in slots)
        {
            int count = CrateService.GetOwnedCount(crate);
            (state.Content, bool isReady) = StateOf(crate, count);
            state.Color = isReady ? Ink.EmberLight : Ink.Soft;
            owned.Content = count > 0 ? $"{count:N0}" : "";
        }
    }

    static (string Text, bool IsReady) StateOf(CrateDefinition crate, int owned)
    {
        // The first case that fits wins: a crate owned twice says OPEN NOW and shows 2, even while
        // its cooldown runs.
        if (owned > 0) return ("OPEN NOW", true);
        if (CrateService.CanClaimFree(crate, out _)) return ("FREE OPEN", true);
        bool isCooling = CrateService.TryGetCooldownRemaining(crate, out var left);
        // A running cooldown shows the time left, otherwise the price. Neither counts as ready, so
        // both get the soft colour.
        return CrateActions.CanWatch(crate, isCooling) ? ("WATCH AD", true)
            : (isCooling ? $"NEXT IN  <color=white>{CrateActions.FormatTime(left)}" : CrateService.GetCurrentPrice(crate).ToFormattedString(), false);
    }

    void AddSlot(CrateDefinition crate)
    {
        var card = Area.Of(this).Pressable(crate.displayName, PressGround.Card, 10).AsRow(10);
        (card.Area.Grow, card.Area.SizeDelta) = (1, new(1, Height));
        card.Clicked += StoreManager.OpenCrates;
        card.Area.Thing(crate.displayName, () => CrateModel.Build(CrateSlotView.PaintOf(crate)), 58, turn: -28, above: 12);
        var words = card.Area.Column(5);
        (words.Grow, words.SizeDelta) = (1, new(1, 0));
        words.Text(crate.displayName, Letters.LabelBold).Cuts = true;
        // Both texts start empty, and the loop in Refresh fills them in the same pass.
        slots.Add((crate, words.Text("", Letters.Label), card.Area.Text("", Letters.Lead)));
    }
}
