/*
 * Fills car screens with fixed figures: each car is made once as a static field, and the two lists
 * at the end take their entries from those fields. C# runs static initialisers from top to bottom,
 * so the cars must stand above the lists; a list moved up would read fields that are not set yet.
 * Nothing is computed, so a changed figure appears as written wherever the car is listed.
 */
using Kestrava.Game.Economy;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>The cars of the catalogue with their figures, for screens that are looked at alone.</summary>
static class ExampleCars
{
    public static readonly ShownCar
        Pip = new("hatch", "Tavik Pip", StoreTier.F, 162, "FWD", 177, 13.00f, 95, 210, 392, 1080, 9_000, 1),
        Dot = new("dot", "Ilvane Dot", StoreTier.E, 182, "FWD", 166, 9.00f, 101, 225, 411, 1290, 14_000, 1),
        Dray = new("pickup", "Corvane Dray", StoreTier.E, 166, "RWD", 193, 9.21f, 192, 225, 422, 1980, 18_000, 2),
        Marel = new("saloon", "Tavik Marel", StoreTier.D, 199, "FWD", 239, 7.82f, 179, 255, 474, 1460, 26_000, 3),
        Fjell = new("estate", "Ostrel Fjell", StoreTier.D, 223, "AWD", 247, 7.22f, 200, 250, 461, 1590, 31_000, 4),
        Tor = new("suv", "Ostrel Tor", StoreTier.D, 223, "AWD", 236, 6.52f, 249, 255, 471, 1890, 36_000, 5),
        Brisa = new("roadster", "Sarrano Brisa", StoreTier.C, 297, "RWD", 237, 7.09f, 186, 287, 534, 1060, 48_000, 6),
        Bruto = new("muscle", "Corvane Bruto", StoreTier.C, 277, "RWD", 289, 4.86f, 391, 298, 532, 1680, 56_000, 8),
        One = new("electric", "Ilvane One", StoreTier.C, 281, "RWD", 232, 5.65f, 295, 281, 492, 1880, 62_000, 9),
        PipR = new("hothatch", "Tavik Pip R", StoreTier.B, 340, "AWD", 276, 4.33f, 313, 351, 611, 1290, 82_000, 11),
        Lira = new("coupe", "Sarrano Lira", StoreTier.B, 341, "RWD", 326, 4.22f, 432, 370, 638, 1420, 98_000, 13),
        MarelV = new("fastsaloon", "Tavik Marel V", StoreTier.A, 391, "AWD", 351, 3.28f, 591, 414, 691, 1690, 165_000, 17),
        Bruto9 = new("bigmuscle", "Corvane Bruto 9", StoreTier.A, 388, "RWD", 340, 3.17f, 682, 450, 716, 1640, 190_000, 20),
        LiraGT = new("trackcoupe", "Sarrano Lira GT", StoreTier.S, 498, "RWD", 341, 2.90f, 610, 650, 892, 1280, 420_000, 26),
        Arc = new("arc", "Ilvane Arc", StoreTier.S, 667, "AWD", 344, 2.60f, 858, 556, 821, 1790, 780_000, 32),
        Fulmar = new("supercar", "Sarrano Fulmar", StoreTier.S, 490, "RWD", 404, 2.70f, 812, 581, 881, 1390, 890_000, 36);

    /// <summary>
    /// The first number agrees with the cash that PurchaseFlow shows before its purchase; after
    /// rims for 5,200 it shows 1,279,300, so change them together.
    /// </summary>
    public static readonly ShownWallet Wallet = new(1_284_500, 320, 85);
    public static readonly ShownCar[] Owned = [Lira, Bruto9, One, Fjell, Brisa, Pip];
    /// <summary>
    /// Runs from tier F to S with rising prices, 9,000 to 890,000. A new car has to be added here
    /// too, since a field alone is not listed.
    /// </summary>
    public static readonly ShownCar[] Catalogue = [Pip, Dot, Dray, Marel, Fjell, Tor, Brisa, Bruto, One, PipR, Lira, MarelV, Bruto9,
        LiraGT, Arc, Fulmar];
}
