using System.Numerics;
using Kestrava.Baker.World;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using static Kestrava.Baker.Places.MeshExtensions;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.Places;

/// <summary>
/// Dresses country roads in turn with a stretch of dry-stone wall, a row of poplars, a few old trees that lean over, and open land with scrub and stones.
/// Nothing tall stands between a road and the sea.
/// </summary>
public sealed class Roadsides(Island island, Streets streets, Stock stock)
{
    const float Step = 2.9f;        // metres of road for each thing; a piece of wall is as long
    const float Stretch = 75;       // metres after which the roadside changes
    const float Tight = 0.007f;     // 1/m; in tighter bends nothing may hide the road ahead

    Random dice = null!; // of the spot that is being planted

    public void Plant()
    {
        foreach (var link in island.Roads.Links)
        {
            if (link.Road.Class is not (RoadClass.Main or RoadClass.Country or RoadClass.Mountain) || link.Road.Bridge) continue;
            var road = new Ribbon(link);
            foreach (int side in Sides)
            {
                int number = 0;
                for (float s = link.CutAtStart + 16; s < link.Length - link.CutAtEnd - 16; s += Step, number++)
                    if (road.SpanAt(s) == Span.Ground) Plant(road, s, side, number);
            }
        }
    }

    void Plant(Ribbon road, float s, int side, int number)
    {
        var cut = road[s];
        float edge = road.Link.Road.HalfWidth, theme = Ripple.At(s / Stretch + road.Link.From.Id * 7.3f, side * 5 + road.Link.To.Id * 3.1f, 81);
        var outwards = Unit(new Vector2(cut.Right.X, cut.Right.Z)) * side;
        dice = Dice.At(cut.PlanAt(side * edge));
        bool isOpen = island.Land.At(cut.PlanAt(side * (edge + 70))) < 1 || road.Bend(s) > Tight, isHigh = cut.Middle.Y > 140;
        if (theme < 0.40f) Put("wall", 4.6f, outwards);
        else if (isOpen || theme > 0.60f) Scatter();
        else if (theme < 0.50f)
        {
            if (number % 4 == 0)
                Put(isHigh ? $"fir {1 + dice.Next(3)}" : $"oak {1 + dice.Next(3)}", 4.8f + 3.5f * dice.NextSingle(),
                    Heading(dice.Next(360)), 0.95f + 0.4f * dice.NextSingle());
            else Scatter();
        }
        else if (number % 3 == 0)
            Put(isHigh ? $"fir {1 + dice.Next(3)}" : $"poplar {1 + dice.Next(2)}", 5.2f,
                Heading(dice.Next(360)), 0.75f + 0.3f * dice.NextSingle());

        void Scatter()
        {
            float size = dice.NextSingle();
            switch (dice.Next(20))
            {
                case < 4: Put($"bush {1 + dice.Next(2)}", 3.4f + 6 * dice.NextSingle(), outwards, 0.6f + 0.7f * size); break;
                case 4: Put($"flowering bush {1 + dice.Next(2)}", 3.6f + 2 * dice.NextSingle(), outwards, 0.6f + 0.5f * size); break;
                case 5 or 6: Put($"rock {dice.Next(3)}", 4.5f + 5 * dice.NextSingle(), Heading(dice.Next(360)), 0.25f + 0.8f * size * size); break;
            }
        }

        void Put(string thing, float away, Vector2 facing, float size = 1)
        {
            const float mostStep = 2.4f; // metres that the land may lie above or below the road
            var at = cut.PlanAt(side * (edge + away));
            float land = island.Land.At(at);
            if (MathF.Abs(land - cut.Middle.Y) > mostStep || land < 2 || !island.Ground.IsFree(at, thing == "wall" ? 1 : 2) || island.Use.BuiltUp(at) > 0.1f
                || island.Ground.IsInDriveway(at, 12) || streets.At(at) is { Beyond: < 3 }) return;
            stock.Stand(thing, at, land - 0.08f, facing, null, new(size));
            if (thing != "wall") island.Ground.Claim(at, 2);
        }
    }
}
