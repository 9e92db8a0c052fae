/*
 * Lists a car's decals in a panel and reports what the user clicks. New builds the header, the
 * list and the save button, and Created forwards the two buttons to events. Show takes the whole
 * state at once, updates the header and the height, and rebuilds the rows only if their data
 * differs from the snapshot kept in shown. Clicks on rows raise Selected or Removed but change
 * nothing here, so the owner has to apply them and call Show again.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Scrolling;
using Kestrava.Game.Liveries;
using SkiaSharp;

namespace Kestrava.Game.Workshop.Decals;

/// <summary>The decals on a car, the topmost first. One is selected, or several as a group.</summary>
public sealed class LayerList : Component
{
    const float RowHeight = 44, RowGap = 6, MostRows = 7; // more rows scroll
    const float CheckWidth = 20; // width of the check mark on a selected row

    Text count = null!;
    SwitchLook group = null!;
    LongGrid list = null!;
    Button save = null!;
    /// <summary>
    /// Empty at first, while a snapshot holds at least the ground and the grouping flag. The first
    /// Show therefore fills the list even without decals.
    /// </summary>
    object[] shown = []; // the data that the current rows were built from

    /// <summary>With the index of the layer, counted from the lowest.</summary>
    public event Action<int>? Selected, Removed;
    public event Action? GroupSwitched, GroupSaved;

    public static LayerList New(Area screen)
    {
        var panel = screen.Panel("Layers", padding: 12, gap: 8).Hang(At.TopRight, WorkshopWidgets.LayersWidth, x: Surfaces.Margin, y: WorkshopWidgets.ToolTop);
        var head = panel.Row(8);
        head.SizeDelta = new(0, 34);
        var count = head.Text("", Letters.BodyBold);
        count.Area.Grow = 1;
        var group = head.Switch("Group", false);
        (group.Area.SizeDelta, group.Area.Grow) = (new(70, 30), 0);
        var list = panel.LongList(static cells => (cells.Columns, cells.CellHeight, cells.Gap) = (1, RowHeight, RowGap));
        var save = panel.Button("Save group", Icons.Layers);
        save.Area.SizeDelta = new(0, 38);
        return panel.Object.Add<LayerList>(layers => (layers.count, layers.group, layers.list, layers.save) = (count, group, list, save));
    }

    protected override void Created()
    {
        // New sets these fields in the callback it passes to Add, and they have to be in place by
        // now. The events are read at each click, so listeners can be added later.
        group.Button.Clicked += () => GroupSwitched?.Invoke();
        save.Clicked += () => GroupSaved?.Invoke();
    }

    /// <param name="ground">the colour of the surface under the decals</param>
    /// <param name="canSave">several are grouped, and no equivalent group is saved yet</param>
    public void Show(SKColor ground, IReadOnlyList<VinylDecalData> decals, IReadOnlyCollection<int> chosen, bool isGrouping = false, bool canSave = false)
    {
        count.Content = $"Layers  <color=#F5F7FA80>{decals.Count}";
        group.IsOn = isGrouping;
        save.Object.SetActive(canSave);
        // The save button with its gap takes 38 + 8 = 46 units. Showing 1.4 rows fewer frees 70,
        // so a full panel does not grow when the button appears.
        float rows = MathF.Min(decals.Count, canSave ? MostRows - 1.4f : MostRows);
        // The last row has no gap after it: 3 rows take 3 × 50 − 6 = 144 units.
        Area.Of(list).SizeDelta = new(0, rows * (RowHeight + RowGap) - RowGap);
        // These are compared by value, so equal data in a new list causes no rebuild. Changes to
        // other values, such as a decal's scale, do not rebuild the rows either.
        object[] now = [ground, isGrouping, .. decals.Select((decal, index) => (decal.netId, decal.text, decal.color, chosen.Contains(index)))];
        if (now.SequenceEqual(shown)) return;
        shown = now;
        list.Fill(decals.Count, (rows, place) =>
        {
            // Places count from the top and layers from the lowest: of 5 decals, place 0 shows
            // index 4. Reveal below uses the same conversion in reverse.
            int index = decals.Count - 1 - place;
            AddRow(rows, decals[index], index, ground, chosen.Contains(index), isGrouping);
        });
        // Reached only after a rebuild, so repeated calls with the same data do not disturb the
        // user's scrolling.
        if (chosen.Count == 1) list.Reveal(decals.Count - 1 - chosen.First()); // it may have been selected on the car
    }

    void AddRow(Area rows, VinylDecalData decal, int index, SKColor ground, bool isChosen, bool isGrouping)
    {
        var row = rows.Pressable("Layer", PressGround.Card, 6, isChosen).AsRow(9);
        row.Area.SizeDelta = new(0, RowHeight);
        row.Get<Row>()!.Padding.Right = CheckWidth;
        row.Clicked += () => Selected?.Invoke(index);
        AddPicture(row.Area, decal, ground);
        bool isWritten = decal.isText && !string.IsNullOrWhiteSpace(decal.text);
        // A text decal with blank words falls back to the catalogue name like a shape. The name is
        // empty if the database, the entry or its store data is missing.
        string name = isWritten ? decal.text! : References.VinylDatabase?.GetVinylByNetId(decal.netId)?.store?.displayName ?? "";
        // Words typed by the user are marked literal, unlike catalogue names, and a label that is
        // too long is cut.
        var label = row.Area.Text(name, Letters.LabelBold);
        (label.Area.Grow, label.Cuts, label.IsLiteral) = (1, true, isWritten);
        // While grouping, rows have no delete button, so a click can only raise Selected.
        if (isGrouping) return;
        row.Area.IconButton(Icons.Delete, 32).Clicked += () => Removed?.Invoke(index);
    }

    static void AddPicture(Area row, VinylDecalData decal, SKColor ground)
    {
        const int Alike = 60; // summed difference of red, green and blue, 0 to 765
        // The components run from 0 to 1 and are truncated to bytes, so 0.5 becomes 127. The
        // fourth component is ignored and the picture is opaque.
        var color = new SKColor((byte)(decal.color.X * 255), (byte)(decal.color.Y * 255), (byte)(decal.color.Z * 255));
        // Keeps the shape visible on a ground much like it. White on a ground of (240, 240, 240)
        // differs by 45 and gets another ground; on (230, 230, 230) it differs by 75 and keeps it.
        if (Math.Abs(color.Red - ground.Red) + Math.Abs(color.Green - ground.Green) + Math.Abs(color.Blue - ground.Blue) < Alike) ground = Ink.On(color);
        var picture = row.Child<Image>("Ground", under => (under.Color, under.Radius) = (ground, 6)).Area;
        picture.SizeDelta = new(32);
        if (decal.isText)
        {
            picture.Icon(Icons.Text, 20, color).Area.Fill();
            return;
        }
        // For an unknown decal the row keeps just the coloured ground.
        if (References.VinylDatabase?.GetVinylByNetId(decal.netId) is not { } info) return;
        var shape = picture.Child<Image>("Shape");
        (shape.Texture, shape.KeepsAspect, shape.Color) = (VinylPictures.Of(info), true, color);
        shape.Area.Fill(5, 5, 5, 5);
    }
}
