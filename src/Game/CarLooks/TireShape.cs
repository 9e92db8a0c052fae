using System.Collections.Concurrent;
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// The only tyre model of the game, blended between its lowest and its tallest sidewall. Rims and tyres are modelled 19 inches and 230 mm wide.
/// </summary>
public static class TireShape
{
    public const float REFERENCE_TIRE_WIDTH_MM = 230, REFERENCE_RIM_DIAMETER_IN = 19;
    public const float LowestSidewall = 2.3f, Range = 16.1f; // cm

    static readonly ConcurrentDictionary<(int Weight, int Level), Mesh> shapes = new();

    /// <summary>How tall the sidewall is, 0 to 100, measured against a rim that is scaled to its diameter.</summary>
    public static float Weight(WheelConfig wheel) =>
        100 * Math.Clamp((wheel.tireAspectRatio / 100f * wheel.tireWidth / 10 / (wheel.tireDiameter / REFERENCE_RIM_DIAMETER_IN) - LowestSidewall) / Range,
            0, 1);

    /// <summary>The tyre of a wheel before it is scaled to width and diameter. Equal ones are shared.</summary>
    public static Mesh At(WheelConfig wheel, int level) => shapes.GetOrAdd(((int)MathF.Round(Weight(wheel) * 4), level), shape =>
    {
        var (low, tall) = (CarContent.Shared("Tire").Levels[shape.Level], CarContent.Shared("Tire_tall").Levels[shape.Level]);
        return Blend(low, tall, shape.Weight / 400f);
    });

    static Mesh Blend(Mesh low, Mesh tall, float share)
    {
        var blend = low.Copy();
        for (int i = 0; i < blend.Vertices.Length; i++)
        {
            ref var vertex = ref blend.Vertices[i];
            vertex.Position = Vector3.Lerp(vertex.Position, tall.Vertices[i].Position, share);
            vertex.Normal = Vector3.Normalize(Vector3.Lerp(vertex.Normal, tall.Vertices[i].Normal, share));
        }
        blend.MeasureBounds();
        return blend;
    }
}
