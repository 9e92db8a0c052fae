/*
 * Edits one colour, present, through a picker, an opacity slider, a hex field and swatches of
 * saved colours. Build connects the picker and the slider to Edit, which reports each change at
 * once and leaves the end of the edit to Frame. Typed codes and swatches go through the color
 * setter and raise onEditEnd themselves. Adding or removing a saved colour changes the shared
 * list, after which KeepPresets saves it and rebuilds the swatches, whose indices point into that
 * list.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Saves;
using SkiaSharp;

namespace Kestrava.Game.Workshop.Colors;

/// <summary>
/// The colour picker: a colour field with a hue line, a hex code, and the player's saved colours. A drag raises <see cref="onColorChange"/> many times and
/// <see cref="onEditEnd"/> once at its end.
/// </summary>
public sealed partial class Tintwell : Component
{
    const int PresetSlots = 8;
    const float SwatchSize = 25, CodeWidth = 82, TallField = 92, LowField = 54;

    ColorPicker picker = null!;
    Slider alphaSlider = null!;
    Area alphaSliderRoot = null!, presets = null!;
    InputField code = null!;

    /// <summary>
    /// Keeping each colour with its ring lets ShowPresent move the mark without rebuilding the
    /// swatches.
    /// </summary>
    readonly List<(NetworkColor Color, RingLine Ring)> shownPresets = [];
    NetworkColor present = NetworkColor.White;
    /// <summary>
    /// Set by Edit and cleared by Frame, so a press with many changes ends in a single onEditEnd.
    /// </summary>
    bool _editedDuringPress;

    public event Action<NetworkColor>? onColorChange;

    /// <summary>The player has released the picker, or has entered or chosen a colour.</summary>
    public event Action? onEditEnd;

    public static Tintwell Build(Area tools)
    {
        var column = tools.Column(11, "Tintwell");
        var picker = column.ColorPicker(SKColors.White, TallField);
        var opacity = column.Setting("Opacity");
        opacity.SizeDelta = new(0, 34);
        var alpha = opacity.Slider(0, 100, 100, static part => $"{part:F0}%");
        alpha.Area.SizeDelta = new(170, 34);
        var head = column.Row();
        head.SizeDelta = new(0, 24);
        head.Text("My colors", Letters.Label, Ink.Soft).Area.Grow = 1;
        var code = head.Field("", "", 7);
        (code.Style, code.Padding, code.Area.SizeDelta) = (Letters.Label, new(10, 0), new(CodeWidth, 24));
        var presets = column.Child("Saved");
        presets.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight, grid.Gap) = (PresetSlots, SwatchSize, 8));
        // Opacity stays hidden until SetAlphaSliderVisible shows it; OnPresetClicked reads the
        // same switch.
        opacity.Object.SetActive(false);
        return column.Object.Add<Tintwell>(made =>
        {
            (made.picker, made.alphaSlider, made.alphaSliderRoot, made.presets, made.code) = (picker, alpha, opacity, presets, code);
            // The picker supplies no opacity here, so it is taken from present; the slider in turn
            // replaces only the opacity.
            picker.Changed += color => made.Edit(new(color.Red, color.Green, color.Blue, made.present.a));
            alpha.Changed += part => made.Edit(made.present with { a = Amounts.ToByte(part / 100) });
            code.Ended += made.TakeCode;
        });
    }

    /// <summary>Makes the colour field lower, for panels with many other tools.</summary>
    public bool IsLow { set => picker.Field.Area.SizeDelta = new(0, value ? LowField : TallField); }

    protected override void Enabled()
    {
        // The saved colours are shared, so another picker may have changed them while this one was
        // disabled.
        UpdatePresets();
        ShowPresent();
    }

    // ---- the colour

    public NetworkColor color
    {
        get => present;
        // Raises onColorChange even for an equal value, but not onEditEnd; a caller that completes
        // an edit raises that itself.
        set
        {
            SetWithoutNotifying(value);
            onColorChange?.Invoke(value);
        }
    }

    public void SetWithoutNotifying(NetworkColor value)
    {
        present = value;
        picker.Set(new(value.r, value.g, value.b));
        // Converts 0 to 255 into the slider's 0 to 100: an opacity of 51 shows as 20.
        alphaSlider.SetWithoutNotifying(value.a / 2.55f);
        ShowPresent();
    }

    public void SetAlphaSliderVisible(bool visible) => alphaSliderRoot.Object.SetActive(visible);

    void ShowPresent()
    {
        // Seven characters hold the # and six digits; opacity is left out, and TakeCode fills it
        // in from present.
        code.SetWithoutNotifying(present.ToHex()[..7]);
        foreach (var (saved, ring) in shownPresets) ring.Object.SetActive(saved == present);
    }

    /// <summary>
    /// Stores the colour before raising the event, so handlers that read color get the new one. The
    /// picker and slider are not set again, since the change came from them.
    /// </summary>
    void Edit(NetworkColor edited)
    {
        present = edited;
        ShowPresent();
        onColorChange?.Invoke(edited);
        _editedDuringPress = true;
    }

    void TakeCode(string text)
    {
        string digits = Wording.Narrow(text).Trim().TrimStart('#');
        // Built before the text is checked, so the constructor has to cope with any input; the
        // result is only used if the test below passes.
        var typed = new NetworkColor(digits) with { a = present.a };
        // Takes exactly six hex digits after any leading #: "#FF8800" passes and "F80" does not.
        // An unchanged colour also stops here and raises no event.
        if (digits.Length != 6 || !digits.All(char.IsAsciiHexDigit) || typed == present)
        {
            ShowPresent(); // replaces the invalid input
            return;
        }
        color = typed;
        onEditEnd?.Invoke();
    }

    protected override void Frame()
    {
        bool isDown = Devices.IsHeld(MouseButton.Left) || Devices.Touches.Count > 0 || Focus.IsPulling;
        // Waits until mouse, touches and focus pulling have all ended. A change made with nothing
        // held is ended by the next Frame.
        if (!isDown && _editedDuringPress)
        {
            _editedDuringPress = false;
            onEditEnd?.Invoke();
        }
    }

    // ---- saved colours, shared by all pickers

    static List<string>? Saved => UserDetailsJsonHandler.GetUserDetails()?.Data.SavedColors;

    void UpdatePresets()
    {
        presets.Clear();
        shownPresets.Clear();
        // Without user details the grid stays empty and has no button for adding.
        if (Saved is not { } saved) return;
        // Colours beyond the eighth stay in the list but get no swatch.
        for (int i = 0; i < Math.Min(saved.Count, PresetSlots); i++)
        {
            var kept = new NetworkColor(saved[i]);
            var swatch = presets.Swatch(new(kept.r, kept.g, kept.b), false, SwatchSize);
            var ring = swatch.Area.Child<RingLine>();
            ring.Area.Fill(-4, -4, -4, -4);
            ring.Object.SetActive(kept == present);
            shownPresets.Add((kept, ring));
            int index = i;
            swatch.Object.Add<Tintwell_Preset>(preset => (preset.picker, preset.index, preset.button) = (this, index, swatch.Button));
        }
        if (saved.Count < PresetSlots) presets.IconButton(Icons.Plus, SwatchSize).Clicked += OnAddPresetClicked;
    }

    void OnAddPresetClicked()
    {
        // Checked again at the click, because another picker may have filled the shared list since
        // this button was made.
        if (Saved is not { } saved || saved.Count >= PresetSlots) return;
        saved.Add(present.ToHex());
        KeepPresets();
    }

    /// <summary>Uses the saved opacity only where opacity can be set, so that a saved window tint does not make a decal transparent.</summary>
    public void OnPresetClicked(int index)
    {
        // The unsigned cast tests both ends at once: -1 becomes 4294967295 and is rejected.
        if (Saved is not { } saved || (uint)index >= (uint)saved.Count) return;
        var kept = new NetworkColor(saved[index]);
        color = alphaSliderRoot.Object.IsActiveSelf ? kept : kept with { a = 255 };
        onEditEnd?.Invoke();
    }

    public void OnPresetRemoved(int index)
    {
        if (Saved is not { } saved || (uint)index >= (uint)saved.Count) return;
        // Later colours move down, so after removing index 2 the former 3 is the new 2. The old
        // swatches must not be used with their indices any more.
        saved.RemoveAt(index);
        KeepPresets();
    }

    /// <summary>
    /// The rebuild also removes the swatch whose press led here, so callers should do nothing
    /// further with it.
    /// </summary>
    void KeepPresets()
    {
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        UpdatePresets();
    }
}
