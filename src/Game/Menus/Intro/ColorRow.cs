using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using SkiaSharp;

namespace Kestrava.Game.Menus.Intro;

/// <summary>The colours of one region: a swatch for each, and a last one that opens a picker below the row.</summary>
[ExecutionOrder(-11)] // reads Escape first, so that it closes the picker and not the screen
public sealed class ColorRow : Component
{
    const float SwatchSize = 32;
    static readonly SKColor closed = new(0xFF343B5C);

    public int Region;
    Swatch[] swatches = [];
    Swatch own = null!;
    Area picker = null!;

    public event Action<NetworkColor>? Chosen;
    public event Action? ColorPickerOpened;

    public static ColorRow New(Area list, string name, int region)
    {
        var row = list.Row(8);
        row.Object.Get<Row>()!.Padding = new(6, 0);
        row.SizeDelta = new(0, 48);
        var label = row.Text(name, Letters.Body);
        (label.Area.Grow, label.Area.SizeDelta, label.SmallestSize) = (1, new(10, 0), 11);
        var made = row.Object.Add<ColorRow>(colors => colors.Region = region);
        made.swatches = [.. CharacterPalettes.Of(region).Select(color => made.AddSwatch(row, color))];
        made.own = row.Swatch(closed, false, SwatchSize);
        made.own.Icon = Icons.Plus;
        made.own.Button.Clicked += made.OpenColorPicker;
        made.picker = list.Panel("Own colour", Ground.Card, 14);
        made.picker.ColorPicker(closed, 96).Changed += made.Mix;
        made.CloseColorPicker();
        return made;
    }

    Swatch AddSwatch(Area row, NetworkColor color)
    {
        var swatch = row.Swatch(ToInk(color), false, SwatchSize);
        swatch.Button.Clicked += () =>
        {
            CloseColorPicker();
            Chosen?.Invoke(color);
        };
        return swatch;
    }

    /// <summary>Ticks the swatch that looks like this colour, or the last one if the colour is the player's own.</summary>
    public void Show(NetworkColor color)
    {
        var palette = CharacterPalettes.Of(Region);
        bool isOwn = true;
        for (int i = 0; i < swatches.Length; i++)
        {
            swatches[i].IsChosen = CharacterPalettes.ColorsMatch(palette[i], color);
            isOwn &= !swatches[i].IsChosen;
        }
        own.IsChosen = isOwn;
        own.Color = isOwn ? ToInk(color) : closed;
        if (!picker.Object.IsActiveSelf) picker.Object.FindInChildren<ColorPicker>()!.Set(ToInk(color));
    }

    internal Swatch FindSwatch(int color) => swatches[color];

    void OpenColorPicker()
    {
        bool opens = !picker.Object.IsActiveSelf;
        if (opens) ColorPickerOpened?.Invoke();
        picker.Object.SetActive(opens);
        own.Button.Renew(); // a second click would close it again
        if (opens && Object.FindInParents<ScrollView>() is ScrollView list) StartRoutine(ShowIn(list));
    }

    IEnumerator<Wait> ShowIn(ScrollView list)
    {
        yield return Wait.NextFrame; // the list has its new height only then
        list.Show(picker);
    }

    public void CloseColorPicker() => picker.Object.SetActive(false);

    protected override void Frame()
    {
        if (!picker.Object.IsActiveSelf || !Devices.WasPressed(Key.Escape) && !Devices.WasPressed(PadButton.East) || !Focus.Reaches(Object)) return;
        CloseColorPicker();
        Focus.Set(own.Button);
        Focus.UseUpKey();
    }

    void Mix(SKColor color) => Chosen?.Invoke(new(color.Red, color.Green, color.Blue, 255));

    static SKColor ToInk(NetworkColor color) => new(color.r, color.g, color.b);
}
