namespace Kestrava.Game.Sounds.Engines;

/// <summary>One cylinder: when it fires in the cycle of two turns (0 to 1), and which exhaust side it feeds.</summary>
public readonly record struct Cylinder(float FiresAt, int Bank);

/// <summary>Which cylinder fires when. This alone decides most of what a driver recognises.</summary>
public sealed record EngineLayout(string Name, Cylinder[] Cylinders)
{
    // Banks are written in firing order: L and R are the two exhaust sides.
    public static readonly EngineLayout
        Three = Even("three in line", "LLL"),
        Four = Even("four in line", "LLLL"),
        BoxerFour = Even("four, boxer", "LLRR"),
        Five = Even("five in line", "LLLLL"),
        Six = Even("six in line", "LLLLLL"),
        VSix = Even("V6", "LRLRLR"),
        CrossPlaneEight = Even("V8, cross-plane", "LRRLRLLR"), // 1-8-4-3-6-5-7-2
        FlatPlaneEight = Even("V8, flat-plane", "LRLRLRLR"),
        UnevenTen = Build("V10, 90°, shared pins", "LRLRLRLRLR", [90, 54]),
        Twelve = Even("V12", "LRLRLRLRLRLR");

    /// <summary>Firings per turn: the order that carries the pitch.</summary>
    public float FiringOrder => Cylinders.Length / 2f;

    /// <summary>
    /// A pulse that follows closely on its neighbour finds the collector still full and comes out weaker.
    /// Only sides that fire unevenly have such neighbours; this is half of the burble of a cross-plane V8.
    /// </summary>
    public float Room(Cylinder cylinder)
    {
        var side = Cylinders.Where(other => other.Bank == cylinder.Bank).ToArray();
        float gap = side.Where(other => other != cylinder).Min(other => (cylinder.FiresAt - other.FiresAt + 1) % 1);
        return MathF.Sqrt(gap * side.Length);
    }

    static EngineLayout Even(string name, string banks) => Build(name, banks, [720f / banks.Length]);

    static EngineLayout Build(string name, string banks, float[] degreesBetweenFirings)
    {
        var cylinders = new Cylinder[banks.Length];
        float degrees = 0;
        for (int i = 0; i < banks.Length; i++)
        {
            cylinders[i] = new(degrees / 720, banks[i] == 'R' ? 1 : 0);
            degrees += degreesBetweenFirings[i % degreesBetweenFirings.Length];
        }
        return new(name, cylinders);
    }
}
