namespace Kestrava.Engine.Physics;

/// <summary>Every object is on one of 32 layers. For each pair of layers, collisions and trigger events can be switched on and off independently.</summary>
public static class Layers
{
    public const int Default = 0; // the ground
    public const int IgnoreRaycast = 2;
    public const int Character = 8;
    public const int Car = 9;
    public const int WheelController = 10;
    public const int Paint = 11;
    public const int LicensePlate = 12;
    public const int Window = 13;
    public const int Prop = 14;
    public const int Marker = 15; // light and signs that show players where to go; hidden in photos

    public const int All = ~0;
    /// <summary>The layers that a cast hits by default.</summary>
    public const int Castable = ~(1 << IgnoreRaycast);

    static readonly Dictionary<string, int> numbers = new()
    {
        ["Default"] = Default, ["Ignore Raycast"] = IgnoreRaycast, ["Character"] = Character, ["Car"] = Car, ["WheelController"] = WheelController,
        ["Paint"] = Paint, ["LicensePlate"] = LicensePlate, ["Window"] = Window, ["Prop"] = Prop, ["Marker"] = Marker,
    };

    static readonly int[] solid = new int[32], triggering = new int[32];

    static Layers() => Reset();

    /// <summary>The layers with these names; a name that is missing contributes nothing.</summary>
    public static int Mask(params ReadOnlySpan<string> names)
    {
        int mask = 0;
        foreach (string name in names)
            if (numbers.TryGetValue(name, out int number)) mask |= 1 << number;
        return mask;
    }

    public static void SetPair(int a, int b, bool collides, bool triggers)
    {
        Set(solid, a, b, collides);
        Set(triggering, a, b, triggers);
    }

    public static bool Collide(int a, int b) => (solid[a] >> b & 1) != 0;
    public static bool Trigger(int a, int b) => (triggering[a] >> b & 1) != 0;

    static void Set(int[] table, int a, int b, bool on)
    {
        table[a] = on ? table[a] | 1 << b : table[a] & ~(1 << b);
        table[b] = on ? table[b] | 1 << a : table[b] & ~(1 << a);
    }

    internal static void Reset()
    {
        Array.Fill(solid, All);
        Array.Fill(triggering, All);
        SetPair(Car, Prop, collides: false, triggers: true); // a car sweeps props away by its own rules
        foreach (int skin in (int[])[Paint, LicensePlate, Window, WheelController]) // only casts look for these
            for (int other = 0; other < 32; other++) SetPair(skin, other, collides: false, triggers: false);
    }
}
