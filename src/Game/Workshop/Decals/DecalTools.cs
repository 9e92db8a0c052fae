/*
 * Builds the tools that edit a selected decal and mirrors that decal's values into them. New
 * builds the controls in the callback that creates the component, and AddWords adds the section
 * for text. From then on Show is called with the current selection: it decides which sections
 * appear and copies the decal's values into the controls. Data flows only that way here, as the
 * decal is never written and no listeners are attached; other code reaches the controls through
 * the public properties.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Liveries;
using Kestrava.Game.Workshop.Colors;
using SkiaSharp;

namespace Kestrava.Game.Workshop.Decals;

/// <summary>The tools for the selected decal: colour, flips, order, and for text its words and font.</summary>
public sealed class DecalTools : Component
{
    static readonly Icon flipDown = new("M5.4 9.8h13.2V2.4z", "M6.6 14.6h11.6v6.2z M3 12h18");
    static readonly SKColor flipped = new(0xFFFFA500);

    /// <summary>Disabled while several decals are selected, as they may have different colours.</summary>
    public Group Colors { get; private set; } = null!;
    public Tintwell Picker { get; private set; } = null!;
    public SwitchLook FlipAcross { get; private set; } = null!;
    public SwitchLook FlipDown { get; private set; } = null!;
    public SwitchLook Forward { get; private set; } = null!;
    public SwitchLook Backward { get; private set; } = null!;

    public Area Edits { get; private set; } = null!;

    /// <summary>Only shown for text decals.</summary>
    public Area Words { get; private set; } = null!;
    public InputField Text { get; private set; } = null!;
    public Choice Font { get; private set; } = null!;
    public SwitchLook Bold { get; private set; } = null!;
    public SwitchLook Italic { get; private set; } = null!;

    /// <summary>Adds the tools below the existing content of the panel.</summary>
    public static DecalTools New(Area panel) => panel.Object.Add<DecalTools>(tools =>
    {
        var colors = panel.Column(11, "Colors");
        tools.Colors = colors.Object.Add<Group>();
        tools.Picker = Tintwell.Build(colors);
        var edits = tools.Edits = panel.Row(8, name: "Edits");
        (tools.FlipAcross, tools.FlipDown, tools.Forward, tools.Backward) = (Edit(Icons.Flip), Edit(flipDown), Edit(Icons.Up), Edit(Icons.Down));
        // The flips share an ink for their on state, which Show sets for a mirrored decal. Forward
        // and Backward have no state that Show sets.
        tools.FlipAcross.OnInk = tools.FlipDown.OnInk = flipped;
        tools.AddWords(panel);

        SwitchLook Edit(Icon icon)
        {
            var edit = edits.Switch(" ", false);
            edit.Icon = icon;
            return edit;
        }
    });

    void AddWords(Area panel)
    {
        Words = panel.Column(11, "Words");
        Words.Line();
        Text = Words.Field("Text", longest: CarLimits.LongestText);
        Text.Area.SizeDelta = new(0, 38);
        var row = Words.Row(8);
        // Show hands a decal's fontId straight to this choice, so the order of these names has to
        // agree with the font ids.
        Font = row.DropDown(0, VinylSceneController.GetAvailableFontNames());
        (Font.Area.SizeDelta, Font.Area.Grow) = (new(120, 34), 1);
        (Bold, Italic) = (Style("B"), Style("I"));

        SwitchLook Style(string letter)
        {
            var style = row.Switch(letter, false);
            (style.Area.SizeDelta, style.Area.Grow) = (new(40, 34), 0);
            return style;
        }
    }

    /// <param name="decal">the selected one, or null</param>
    public void Show(VinylDecalData? decal, bool isGroup)
    {
        // Exactly one decal is being edited. For a group the colours are dimmed to 0.4 and locked
        // and the words are hidden, but the flips and the order stay available.
        bool isInHand = decal is not null && !isGroup;
        (Colors.Alpha, Colors.IsInteractable) = (isInHand ? 1 : 0.4f, isInHand);
        Edits.Object.SetActive(decal is not null);
        // The pattern also rejects null, so the words are hidden when nothing is selected.
        Words.Object.SetActive(decal is { isText: true } && !isGroup);
        // Without a decal there is nothing to copy, so the controls keep the values of the last
        // one. The colours stay visible but dimmed.
        if (decal is null) return;
        (FlipAcross.IsOn, FlipDown.IsOn) = (decal.scale.X < 0, decal.scale.Y < 0);
        // Set without notifying, as are the text and the font, so that showing a decal does not
        // reach the listeners as if the user had edited it. In the flips above, a negative scale
        // means mirrored: a scale of (−0.5, 0.5) turns on FlipAcross only.
        Picker.SetWithoutNotifying(new(decal.color));
        Text.SetWithoutNotifying(decal.text);
        Font.SetWithoutNotifying(decal.fontId);
        (Bold.IsOn, Italic.IsOn) = (decal.isBold, decal.isItalic);
    }
}
