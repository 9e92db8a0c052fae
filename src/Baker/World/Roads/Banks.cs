using Kestrava.Baker.World.Planning;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Roads;

/// <summary>Leans bends inwards, more on fast roads. Before junctions and where roads end they are level.</summary>
public static class Banks
{
    const float Steepest = 0.055f;  // metres for each metre across
    const float LevelEnds = 30;     // metres
    const float Share = 0.35f;      // share of the lean at which a car would need no grip in the bend

    public static void Lean(RoadNetwork network)
    {
        foreach (var link in network.Links)
        {
            if (link.Road.Style.Pavement > 0 || link.Road.Bridge
                || link.Road.Class is RoadClass.Dock or RoadClass.DragStrip or RoadClass.Ramp) continue;
            for (int i = 0; i < link.Points.Length; i++) link.Leans[i] = LeanOf(link, i);
            Soften(link.Leans);
            for (int i = 0; i < link.Points.Length; i++) // last, otherwise a gap opens where the level junction begins
            {
                float s = i * link.Spacing;
                link.Leans[i] *= SmoothStep(link.Spacing, LevelEnds, s - link.CutAtStart)
                    * SmoothStep(link.Spacing, LevelEnds, link.Length - link.CutAtEnd - s);
            }
        }
    }

    static float LeanOf(Link link, int i)
    {
        const int reach = 3; // points
        if (i < reach || i + reach >= link.Points.Length) return 0;
        // positive to the left
        float turn = Cross(Unit(link.Points[i] - link.Points[i - reach]), Unit(link.Points[i + reach] - link.Points[i]));
        float speed = link.Road.Style.SpeedKmh / 3.6f;
        return Math.Clamp(Share * speed * speed / 9.81f * turn / (reach * link.Spacing), -Steepest, Steepest);
    }

    static void Soften(float[] leans)
    {
        for (int pass = 0; pass < 6; pass++)
            for (int i = 1; i + 1 < leans.Length; i++) leans[i] = (leans[i - 1] + 2 * leans[i] + leans[i + 1]) / 4;
    }
}
