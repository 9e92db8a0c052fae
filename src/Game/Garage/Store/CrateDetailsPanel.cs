using System.Globalization;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage.Store;

/// <summary>What a crate may hold for this player, the likeliest first.</summary>
public static class CrateDetailsPanel
{
    const int OverStore = 300;
    const float Width = 460, Height = 560;

    public static void Show(CrateDefinition crate)
    {
        var screen = Canvas.New("Chances", OverStore).Area;
        screen.Object.Add<FocusPanel>();
        screen.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0)).Area.Fill();
        var panel = screen.Panel("Panel", Ground.DialogGlass, 22, 12).Hang(At.Middle, Width, Height);
        panel.Text(crate.displayName, Letters.Title);
        panel.Text("Drop chances", Letters.Label, Ink.Soft);
        var window = panel.Child("Window");
        window.Grow = 1;
        window.Object.Add<Clip>();
        window.Object.Add<RaycastReceiver>();
        var list = window.Column(4, "List").Band(1);
        window.Object.Add<ScrollView>(view => view.Content = list);
        foreach (var line in CrateService.GetDropChanceViews(crate)) AddChance(list, line);
        var close = panel.MainButton("Close", hint: Hint.Back);
        close.Area.SizeDelta = new(0, 48);
        close.Clicked += () => screen.Object.Destroy();
        close.Object.Add<KeyPress>(keys => (keys.Button, keys.Key, keys.Pad) = (close, Key.Escape, PadButton.East));
    }

    static void AddChance(Area list, CrateRollEngine.CrateDropChanceView line)
    {
        var row = list.Row(12);
        row.SizeDelta = new(0, 40);
        row.TierLetter(line.rarity, 24);
        row.Icon(line.icon, 22, Ink.Soft);
        var text = row.Text(line.text, Letters.BodyBold);
        (text.Cuts, text.Area.Grow) = (true, 1);
        row.Text(Percent(line.chancePercent), Letters.BodyBold);
    }

    /// <summary>The smaller the chance, the more digits it needs.</summary>
    public static string Percent(float chance)
    {
        string format = chance >= 10 ? "0.#" : chance >= 1 ? "0.##" : "0.###";
        return chance.ToString(format, CultureInfo.InvariantCulture) + "%";
    }
}
