/*
 * Waits for the level-up display to finish, then shows up to four store items found between the
 * old and the new level. ShowUnlocks rebuilds the slots, requests to be shown and starts a timer;
 * it does nothing when there is no database or no item. The timer, the start of an event and
 * disabling the component all end in HideNow, which stops the timer and requests hiding.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using SkiaSharp;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>Shows the store items that the new level has unlocked, the most valuable first.</summary>
public sealed class UnlockedItemHud : HudEntity
{
    const int SlotCount = 4;

    public float autoHideDelay = 5; // seconds of real time

    [Needed] public Text titleText = null!;
    [Needed] public Area itemSlots = null!;

    public override bool IsSaidOnce => true;

    Routine? _autoHideCoroutine;

    public static UnlockedItemHud New(Area screen) => New<UnlockedItemHud>(screen, HudZone.News, 3, static (hud, panel) =>
    {
        var card = panel.Panel("Unlocked", padding: 9, gap: 5);
        hud.titleText = card.Text("", Letters.LabelBold, align: 0.5f);
        hud.itemSlots = card.Row(8, 0.5f);
        panel.Object.Add<PanelMotion>(motion => motion.Entrance = Entrance.PopUp);
    });

    protected override void Enabled() => LevelHud.OnLevelUpHudFinished += ShowUnlocks;

    protected override void Disabled()
    {
        LevelHud.OnLevelUpHudFinished -= ShowUnlocks;
        HideNow();
    }

    void ShowUnlocks(int oldLevel, int newLevel)
    {
        if (References.StoreItemDatabase?.FindNews(oldLevel, newLevel, looksAtCars: false) is not { Count: > 0 } unlocked) return;
        // From level 4 to 7 the title reads LEVELS 5-7 UNLOCKED, since level 4 was already
        // reached; from 4 to 5 it names no level.
        titleText.Content = oldLevel + 1 < newLevel ? $"LEVELS {oldLevel + 1}-{newLevel} UNLOCKED" : "YOU'VE UNLOCKED";
        itemSlots.Clear();
        // Items past the fourth are dropped from the end, so the order that FindNews returns
        // decides which ones are seen.
        foreach (var item in unlocked.Take(SlotCount)) AddSlot(item);
        // A timer left from an earlier level-up would hide the new items too soon.
        StopRoutine(_autoHideCoroutine);
        RequestShow();
        _autoHideCoroutine = StartRoutine(HideLater());
    }

    void AddSlot(StoreItem item)
    {
        var slot = itemSlots.Column(3, item.displayName);
        slot.SizeDelta = new(91, 0);
        var tile = slot.Child<Image>("Tier");
        (tile.Color, tile.Radius) = (item.hideTierInfo ? SKColors.White : StoreTierColorUtility.GetColor((int)item.tier), Surfaces.Segment);
        tile.Area.SizeDelta = new(0, 38);
        tile.Area.Icon(ItemIcons.Of(item), 27, Ink.On(tile.Color)).Area.Fill();
        slot.Text(StoreItemTitleUtility.GetTitle(item), Letters.Label, align: 0.5f).SmallestSize = 10;
    }

    /// <summary>Hides the display when an event begins.</summary>
    protected override void Frame()
    {
        if (IsVisible && EventStateController.Instance?.HasActiveSession == true) HideNow();
    }

    IEnumerator<Wait> HideLater()
    {
        yield return Seen(autoHideDelay);
        HideNow();
    }

    public void HideNow()
    {
        StopRoutine(_autoHideCoroutine);
        RequestHide();
    }
}
