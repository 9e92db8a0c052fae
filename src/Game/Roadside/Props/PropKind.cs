using System.Numerics;
using Kestrava.Engine.Sound;

namespace Kestrava.Game.Roadside.Props;

/// <summary>How props of one name react to a hit. Impulses are per kilogramme, in metres per second, so that light and heavy pieces fly alike.</summary>
public sealed record PropKind(string Name, string Sound, int rewardMultiplier, float carSpeedLoss)
{
    const float Headroom = 2; // metres; no car is higher

    public float minImpactSpeed;      // m/s; 0 gives way to any touch
    public float fullImpactSpeed = 8; // m/s

    public bool IsLit;                // at night, by a light that belongs to the landscape

    // what breaks
    public bool topple;               // falls in one piece, unless it is hit slowly
    public float toppleMinSpeed = 10; // m/s
    public float toppleKick = 3.5f;   // radians per second of the fall at a full impact
    public float baseSlide = 0.2f;    // metres that the foot is dragged along
    public float breakStrength = 12;  // m/s from which pieces fly further
    public float chunkImpulse = 5.5f, chunkUpwardImpulse = 2.4f, chunkTorque = 2.5f;

    // what is only pushed
    public bool IsPushed;
    public float pushImpulse = 12, pushUpwardImpulse = 3;

    static readonly PropKind pole = new("", "metal", 1, 0.03f) { topple = true };

    static readonly Dictionary<string, PropKind> all = new(StringComparer.Ordinal)
    {
        ["crate"] = new("crate", "wood", 1, 0.02f),
        ["bin"] = new("bin", "wood", 1, 0.03f),
        ["fence"] = new("fence", "wood", 1, 0.03f),
        ["cafe"] = new("cafe", "metal", 2, 0.04f),
        ["parasol"] = new("parasol", "wood", 1, 0.01f),
        ["pot"] = new("pot", "wood", 1, 0.05f),
        ["barrier"] = new("barrier", "wood", 1, 0.02f),
        ["lamp"] = pole with { Name = "lamp", IsLit = true, rewardMultiplier = 2, carSpeedLoss = 0.08f, minImpactSpeed = 4, toppleMinSpeed = 7 },
        ["finger post"] = pole with { Name = "finger post" },
        ["marker"] = pole with { Name = "marker", Sound = "plastic", carSpeedLoss = 0.01f },
        ["cone"] = new("cone", "plastic", 0, 0) { IsPushed = true },
        ["drum"] = new("drum", "plastic", 0, 0.01f) { IsPushed = true, pushImpulse = 9 },
        ["bicycle"] = new("bicycle", "metal", 0, 0.01f) { IsPushed = true, pushImpulse = 7, pushUpwardImpulse = 2 },
        ["wheelie bin"] = new("wheelie bin", "plastic", 0, 0.03f) { IsPushed = true, pushImpulse = 7, pushUpwardImpulse = 2 },
    };

    /// <summary>All road signs are poles.</summary>
    public static PropKind Of(string name) => all.TryGetValue(name, out var kind) ? kind : all[name] = pole with { Name = name };

    PropModel? model;
    AudioClip? clip;

    public PropModel Model => model ??= PropModel.Of(Name);
    public AudioClip BreakSound => clip ??= AudioClip.Baked($"sounds/props/{Sound}");

    /// <summary>
    /// The part that cars can hit, in the prop's own axes: as high as the whole prop, but only as wide as it is below the height of a car's roof, so that
    /// cars can pass below the arm of a lamp.
    /// </summary>
    public (Vector3 Low, Vector3 High) Box
    {
        get
        {
            var met = Model.Pieces.Where(static piece => piece.Rest.Y - piece.Half.Y < Headroom).ToArray();
            return (met.Aggregate(new Vector3(float.MaxValue), static (low, piece) => Vector3.Min(low, piece.Rest - piece.Half)),
                met.Aggregate(new Vector3(float.MinValue), static (high, piece) => Vector3.Max(high, piece.Rest + piece.Half))
                    with { Y = Model.Pieces.Max(static piece => piece.Rest.Y + piece.Half.Y) });
        }
    }
}
