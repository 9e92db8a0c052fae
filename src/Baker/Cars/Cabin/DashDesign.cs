using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Cabin;

enum Vents { Slots, Round, Slim }

/// <summary>The interior style of each maker: the material of the band across the dashboard, the vents, the screens, and the steering wheel.</summary>
sealed record DashDesign(Surface Band, float BandTone, Vents Vents)
{
    public float Hood = 0.014f;       // how high the dashboard rises under the dials
    public bool RoundDials, WideScreen;
    public float ConsoleHeight = 0.13f; // between the seats, above the cushions' edge
    public int Spokes = 3;
    public bool FlatWheel;            // cut off below, as in sports cars

    public static DashDesign Of(string maker) => maker switch
    {
        "TAVIK" => new(Surface.Painted, 0.32f, Vents.Round),
        "OSTREL" => new(Surface.Bark, 1.2f, Vents.Slots) { ConsoleHeight = 0.15f },
        "CORVANE" => new(Surface.Steel, 0.30f, Vents.Round) { RoundDials = true, Hood = 0.024f },
        "ILVANE" => new(Surface.Cloth, 0.42f, Vents.Slim) { WideScreen = true, Hood = 0, Spokes = 2, ConsoleHeight = 0.09f },
        _ => new(Surface.Seat, 1, Vents.Slim) { Hood = 0.022f, FlatWheel = true, ConsoleHeight = 0.18f },
    };
}
