/*
 * Lays out an example of the crate page from fixed data: a car frame, the list of chances, the
 * progress to the guaranteed reward and the button to open. Build passes each entry of the table
 * to AddChance, which makes one row of it and has Percent write the number.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes.Workbench.Screens;
using SkiaSharp;

namespace Kestrava.Game.Garage.Store;

/// <summary>What a crate may hold, the likeliest first.</summary>
public static class CrateDetailsScreen
{
    /// <summary>
    /// Rows appear in this order without sorting, so keep the likeliest first. The chances add up
    /// to 100. A missing icon marks a car, whose text must be exactly its name in
    /// ExampleCars.Catalogue, or First throws.
    /// </summary>
    static readonly (Icon? Icon, SKColor Color, string Text, StoreTier Tier, float Chance)[] chances =
    [
        (Icons.Cash, Ink.Cash, "+18,000", StoreTier.C, 28.5f), (Icons.Token, Ink.Light, "Brake token x4", StoreTier.C, 19.25f),
        (Icons.Wheel, Ink.Light, "Kestrel 8 rims", StoreTier.B, 14), (Icons.Spoiler, Ink.Light, "Ducktail", StoreTier.B, 12.5f),
        (Icons.Paint, Ink.Light, "Pearl finish", StoreTier.B, 11), (Icons.BodyKit, Ink.Light, "Wide kit", StoreTier.A, 9.5f),
        (null, default, "Corvane Bruto 9", StoreTier.A, 3.25f), (null, default, "Ilvane Arc", StoreTier.S, 1.375f),
        (null, default, "Sarrano Fulmar", StoreTier.S, 0.625f),
    ];

    public static void Build(Area screen)
    {
        screen.CarFrame(ExampleCars.Wallet, "Exotic crate", "Store", hasStrip: false);
        var panel = screen.Panel("Chances", gap: 5).Hang(At.TopRight, 408, x: Surfaces.Margin, y: 88);
        panel.Segments(1, "Information", "Drop chances").Area.SizeDelta = new(0, 38);
        panel.Child("Gap").SizeDelta = new(0, 4);
        foreach (var (icon, color, text, tier, chance) in chances) AddChance(panel, icon, color, text, tier, chance);
        var words = screen.Column(14).Hang(At.BottomLeft, 380, x: Surfaces.Margin, y: 40);
        words.Text("YOU HAVE: 3", Letters.Lead, Ink.Soft).HasShadow = true;
        words.Pity(StoreTier.A, 7, 10);
        screen.MainButton("OPEN NOW", hint: Hint.Confirm).Area.Hang(At.BottomRight, 408, 56, Surfaces.Margin, 36);
    }

    static void AddChance(Area panel, Icon? icon, SKColor color, string text, StoreTier tier, float chance)
    {
        var row = panel.Row(12);
        row.SizeDelta = new(0, 42);
        row.TierLetter(tier, 24);
        // Icon and car picture both get 64, so that the names after them start at the same place.
        if (icon is not null) row.Icon(icon, 22, color).Area.SizeDelta = new(64, 0);
        else row.Car(ExampleCars.Catalogue.First(car => car.Name == text).Id, 64);
        row.Text(text, Letters.BodyBold).Area.Grow = 1;
        row.Text(Percent(chance), Letters.BodyBold);
    }

    /// <summary>The smaller the chance, the more digits it needs.</summary>
    public static string Percent(float chance)
    {
        // The chance is tested before rounding: 1.375 gets two decimals and becomes "1.38%", while
        // 0.625 keeps all three.
        string format = chance >= 10 ? "0.#" : chance >= 1 ? "0.##" : "0.###";
        return chance.ToString(format, CultureInfo.InvariantCulture) + "%";
    }
}
