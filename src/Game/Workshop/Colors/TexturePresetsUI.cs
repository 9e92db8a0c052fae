/*
 * Shows a sideways scrolling strip of pattern cards, where index 0 stands for no pattern, and
 * reports the one clicked. Populate makes one card per entry, so an index means the same thing in
 * spawnedItems and currentTextures. LateFrame waits for the layout, scrolls once to the equipped
 * card and then lets LoadVisible request pictures for the cards in view. A click selects and
 * centres its card before OnTextureClicked is raised, but leaves the equipped mark where it was.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Scrolling;

namespace Kestrava.Game.Workshop.Colors;

/// <summary>The patterns for a group of surfaces, after an entry for none. Their pictures are loaded when they scroll into view.</summary>
public sealed class TexturePresetsUI : Component
{
    const float RowHeight = 70, Gap = 10;

    ScrollView scrollRect = null!;
    readonly List<TexturePresetItem> spawnedItems = [];
    /// <summary>
    /// Holds indices whose picture has been requested, even if it has not arrived, so that
    /// LateFrame does not ask again in every frame.
    /// </summary>
    readonly HashSet<int> loadedIndices = [];
    List<PaintTextureItem?> currentTextures = [];
    long filledIn; // frame number; the layout is only done at the end of that frame
    bool hasShownEquipped;

    /// <summary>Whether a pattern is on the saved car; it then costs nothing on other surfaces.</summary>
    public Func<PaintTextureItem, bool> IsOnCar = static _ => false;

    /// <summary>
    /// Passes null when the entry for none is clicked.
    /// </summary>
    public event Action<PaintTextureItem?>? OnTextureClicked;

    public static TexturePresetsUI Build(Area tools)
    {
        var row = tools.PulledRow(RowHeight, Gap);
        row.Object.Get<Row>()!.Padding = new(3, 3);
        // Relies on PulledRow placing the row directly under the object with the ScrollView; the
        // component is added to that object, not to the row.
        var view = row.Object.Parent!.Get<ScrollView>()!;
        return view.Object.Add<TexturePresetsUI>(strip => strip.scrollRect = view);
    }

    public void Populate(IEnumerable<PaintTextureItem> textures, string? equippedId)
    {
        ClearList();
        currentTextures = [null, .. textures];
        for (int i = 0; i < currentTextures.Count; i++)
        {
            // Each handler needs its own copy: the closures would share i, which equals Count by
            // the time of a click.
            int index = i;
            var item = TexturePresetItem.New(scrollRect.Content);
            item.button.Clicked += () => OnPresetClicked(index);
            spawnedItems.Add(item);
        }
        SetEquippedByTextureId(equippedId);
        (filledIn, hasShownEquipped) = (Clock.Frame, false);
    }

    public void ClearList()
    {
        scrollRect.Content.Clear();
        spawnedItems.Clear();
        loadedIndices.Clear();
    }

    protected override void LateFrame()
    {
        if (Clock.Frame == filledIn) return;
        // FindIndex also gives -1 when no card is equipped, so that case skips the scroll too.
        int equipped = hasShownEquipped ? -1 : spawnedItems.FindIndex(static item => item.IsEquipped);
        if (equipped >= 0) scrollRect.Show(spawnedItems[equipped].Area);
        hasShownEquipped = true;
        LoadVisible();
    }

    void LoadVisible()
    {
        float left = scrollRect.Window.ScreenPoint(At.BottomLeft).X, right = scrollRect.Window.ScreenPoint(At.BottomRight).X;
        // Starts at 1 because entry 0 is null and has no picture.
        for (int i = 1; i < spawnedItems.Count; i++)
        {
            var item = spawnedItems[i];
            // Add comes last so that only cards overlapping the window are recorded. With a window
            // from 100 to 500, a card from 40 to 110 is loaded and one from 510 to 580 is left for
            // later.
            if (item.Area.ScreenPoint(At.BottomRight).X < left || item.Area.ScreenPoint(At.BottomLeft).X > right || !loadedIndices.Add(i)) continue;
            PaintTextureCache.GetTexture(currentTextures[i]!.id, texture =>
            {
                if (item != null) item.SetTexture(texture);
            });
        }
    }

    void OnPresetClicked(int index)
    {
        SetSelection(index);
        ScrollRectSmoothCenterer.Center(scrollRect, spawnedItems[index].Area);
        OnTextureClicked?.Invoke(currentTextures[index]);
    }

    public void SetSelection(int index)
    {
        for (int i = 0; i < spawnedItems.Count; i++) spawnedItems[i].IsChosen = i == index;
    }

    /// <summary>Marks "none" for an empty id and for one that is not in the list.</summary>
    public void SetEquippedByTextureId(string? textureId)
    {
        // The null entry shifts the patterns by one, so the third pattern gives 3; a failed search
        // gives -1, which becomes 0.
        int equipped = Math.Max(0, currentTextures.FindIndex(texture => texture is not null && texture.id == textureId));
        for (int i = 0; i < spawnedItems.Count; i++) spawnedItems[i].IsEquipped = i == equipped;
        RefreshLocks();
        SetSelection(equipped);
    }

    /// <summary>Updates prices and locks.</summary>
    public void RefreshLocks()
    {
        for (int i = 0; i < spawnedItems.Count; i++)
        {
            var store = currentTextures[i];
            // IsOnCar is asked anew on each refresh, so call RefreshLocks again after the patterns
            // on the car change.
            if (store is null || IsOnCar(store)) spawnedItems[i].SetPurchaseState(ItemLockBadge.None, 0, 0, CurrencyType.Cash);
            else spawnedItems[i].SetPurchaseState(ItemLocks.ResolveLockBadge(store), store.requiredLevel, PartExchange.GetDisplayPrice(store), store.currency);
        }
    }
}
