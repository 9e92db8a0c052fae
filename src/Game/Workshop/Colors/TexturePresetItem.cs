/*
 * Builds and draws one selectable pattern cell: a square picture with a line of text or a check
 * mark below. New assembles the child objects, SetTexture and SetPurchaseState fill them, and Draw
 * adds the states that depend on IsChosen, IsEquipped and the button.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using SkiaSharp;

namespace Kestrava.Game.Workshop.Colors;

/// <summary>A pattern in the paint shop. The line below it shows its price, the level or crate it needs, or that it can be selected.</summary>
public sealed class TexturePresetItem : Graphic
{
    const float Side = 46, Line = 18;

    [Needed] public Button button = null!;
    [Needed] public Image textureImage = null!;
    [Needed] public Text need = null!;
    public bool IsChosen, IsEquipped;
    Glide hover, focus;

    public TexturePresetItem() => CatchesTouches = true;

    public static TexturePresetItem New(Area parent)
    {
        // Assigned inside the callback, which must have run before the layout below uses it.
        TexturePresetItem item = null!;
        Templates.Build(() =>
        {
            var element = parent.Child("Texture").Object;
            var button = element.Add<Button>();
            item = element.Add<TexturePresetItem>(made => made.button = button);
            item.textureImage = item.Area.Child<Image>("Picture", image => (image.Radius, image.Color) = (Surfaces.Segment, SKColors.Transparent));
            item.need = item.Area.Text("", Letters.Micro with { Track = 0 }, Ink.Soft, 0.5f);
        });
        item.Area.SizeDelta = new(Side, Side + Line);
        item.textureImage.Area.Band(1, Side);
        item.need.SmallestSize = 8;
        item.need.Area.Band(0, Line - 3, -4, -4); // wider than the cell, because prices may reach into the gaps
        return item;
    }

    public void SetTexture(Texture? texture) => (textureImage.Texture, textureImage.Color) = (texture, texture != null ? SKColors.White : SKColors.Transparent);

    /// <summary>
    /// A crate or level lock hides the price. Otherwise a price of 0 or less reads "Select", and
    /// 3920 reads as the currency icon and the grouped number.
    /// </summary>
    public void SetPurchaseState(ItemLockBadge badge, int requiredLevel, int price, CurrencyType currency) => need.Content = badge switch
    {
        ItemLockBadge.CrateLocked => "Crate",
        ItemLockBadge.LevelLocked => $"Lv.{requiredLevel}",
        _ => price < 1 ? "Select" : $"{CurrencyManager.GetCurrencyIcon(currency)} {price:N0}",
    };

    protected override void Draw(Pen pen)
    {
        // The square takes its side from the width: in a cell of 46 by 64, the lowest 18 remain
        // for the line.
        var box = SKRect.Create(pen.Width, pen.Width);
        need.Object.SetActive(!IsEquipped);
        // Takes the place of the hidden text, centred at 64 - 9 + 2 = 57.
        if (IsEquipped) pen.Icon(Icons.Check, box.MidX, pen.Height - Line / 2 + 2, 13, Ink.Rising);
        // Drawn before the tile so that it lies beneath and shows as a rim of 3; the radius grows
        // equally to keep the corners parallel.
        if (IsChosen) pen.Box(SKRect.Inflate(box, 3, 3), Ink.Primary, Surfaces.Segment + 3);
        pen.Box(box, Ink.Light.WithAlpha(24), Surfaces.Segment);
        if (textureImage.Texture == null) pen.Icon(Icons.Close, box.MidX, box.MidY, 16, Ink.Faint);
        // Runs on each draw, even when not hovered, so that the outline can also fade out.
        float over = hover.Towards(button.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover);
        if (over > 0) pen.Outline(box, Ink.Light.WithAlpha(Surfaces.Part(0.4f * over)), Surfaces.Segment, 2);
        pen.FocusRing(box, Surfaces.Segment, focus.Towards(button.ShowsFocus, Motion.Hover));
    }
}
