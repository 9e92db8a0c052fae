/*
 * Furnishes the ground behind certain car parks with props from the stock. Build walks the lots
 * that have a yard, wraps each in a Yard, sets the dice for it and picks a scene by the name of
 * the place. The scenes give positions and directions in the yard's own coordinates, and Yard.Put
 * turns these into the world's before handing them to the stock. Scenes with random colours or
 * offsets draw from the shared dice field, so Build has to set it before they run.
 */
using System.Numerics;
using Kestrava.Baker.Places.Landmarks;
using Kestrava.Baker.Places.Street;
using Kestrava.Baker.World;
using Kestrava.Baker.World.Land;
using static Kestrava.Baker.Places.MeshExtensions;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.Places;

/// <summary>Builds the sights behind some car parks, after which these places are named.</summary>
sealed class Yards(Island island, Stock stock)
{
    Random dice = null!; // of the yard that is being filled

    public void Build()
    {
        // A yard without depth is skipped. A place with a yard but no case below stays empty.
        foreach (var lot in island.Ground.Lots.Where(lot => lot.Place.Yard.Y > 0))
        {
            var yard = new Yard(lot, stock);
            // The dice start anew from each yard's position, so an extra draw in one scene does
            // not shift the draws in the next.
            dice = Dice.At(lot.Yard);
            switch (lot.Place.Name)
            {
                case "Corvessa Arena": BuildArena(yard); break;
                case "East Gate Scrapyard": PileScrap(yard); break;
                case "Lighthouse Tea Room": OpenTeaRoom(yard); break;
                case "Fishmarket": OpenMarket(yard); break;
                case "Crown Square": DressSquare(yard); break;
                case "Pinewood Rally Start": OpenRally(yard); break;
                case "Wave Organ": yard.Put("organ", 0, -1); break;
                case "Skywatch Observatory": yard.Put("observatory", 3, 0); break;
                case "Foothill Drive-in": yard.Put("cinema screen", 0, 0); break;
                case "Marsh Bird Hide": yard.Put("hide", 0, -1); break;
                case "Old Salt Works":
                    // The minus binds first, so z is -1, 0, -1: the outer two stand one metre
                    // further from the road than the middle one.
                    for (int i = -1; i <= 1; i++) yard.Put("salt", i * 12.5f, -i * i);
                    break;
                case "Kite Ring Paddock":
                    for (int i = -2; i <= 2; i++) yard.Put("pits", i * 12, 5);
                    break;
                case "Redcut Quarry":
                    foreach (int side in Sides) yard.Put("gravel", side * 12, 0);
                    yard.Put("truck", 0, 0, tint: Colours.Boxes[2]);
                    break;
            }
        }
    }

    /// <summary>The ground behind a car park. From its middle, x counts along the road and z towards it.</summary>
    readonly struct Yard(Lot lot, Stock stock)
    {
        readonly Vector2 toRoad = Unit(lot.Centre - lot.Yard);

        /// <summary>
        /// Takes positions and directions alike, as it only rotates; Put adds the yard's middle to
        /// positions afterwards. (0, 1) becomes toRoad itself.
        /// </summary>
        Vector2 Turn(Vector2 p) => p.Y * toRoad - p.X * Right(toRoad);

        /// <summary>
        /// The facing is given in yard coordinates too, and without one the thing looks towards the
        /// car park. The height counts from that of the lot.
        /// </summary>
        public void Put(string thing, float x, float z, float up = 0, Vector2? facing = null, Vector3? tint = null) =>
            stock.Stand(thing, lot.Yard + Turn(V(x, z)), lot.Height + up, Turn(facing ?? V(0, 1)), tint);
    }

    /// <summary>A closed ring of stands: five to each side, three to each end, and one across each corner.</summary>
    static void BuildArena(Yard yard)
    {
        // Half the distance between opposite rows: on the long side two and a half pieces from the
        // middle, then the corner's width.
        const float piece = Stadium.Piece, corner = Stadium.Corner, halfLong = 2.5f * piece + corner, halfShort = 1.5f * piece + corner;
        foreach (int side in Sides)
        {
            for (int i = -2; i <= 2; i++) yard.Put("arena", i * piece, side * halfShort, facing: V(0, -side));
            for (int i = -1; i <= 1; i++) yard.Put("arena", side * halfLong, i * piece, facing: V(-side, 0));
            // A corner stand sits halfway between the ends of the two rows it joins, hence half a
            // corner back on both axes, and looks diagonally inwards.
            foreach (int end in Sides)
                yard.Put("arena", end * (halfLong - corner / 2), side * (halfShort - corner / 2), facing: Unit(V(-end, -side)));
        }
    }

    /// <summary>Rusty cars on top of each other, in front of a wall of containers.</summary>
    void PileScrap(Yard yard)
    {
        const float roof = 1.25f; // metres that a pressed car is tall
        for (int i = -3; i <= 3; i++)
            for (int k = 0; k < 2; k++)
                yard.Put("container", i * 6.2f, -8, k * 2.62f, tint: Colours.Boxes[dice.Next(Colours.Boxes.Length)]);
        // Odd columns get three cars and even ones two; i & 1 is 1 for -3 and -1 as well. Each car
        // draws its model, heading and shade in that order, so reordering the arguments changes
        // the whole pile.
        for (int i = -3; i <= 3; i++)
            for (int k = 0; k < 2 + (i & 1); k++)
                yard.Put(Colours.Cars[dice.Next(Colours.Cars.Length)], i * 5.4f, -1.5f, k * roof, Heading(80 + dice.Next(20)),
                    new Vector3(0.30f, 0.13f, 0.06f) * (0.5f + dice.NextSingle()));
        // Each drum strays by less than one metre from its place in a row three metres apart, so
        // the order along x is kept.
        for (int i = 0; i < 12; i++) yard.Put("drum", -17 + i * 3 + dice.NextSingle(), 3.5f + dice.NextSingle(), tint: Colours.Boxes[i % 3]);
    }

    void OpenTeaRoom(Yard yard)
    {
        yard.Put("farm 1", 0, -1, 0.1f, tint: Colours.Plaster[3]);
        for (int i = -2; i <= 2; i++)
        {
            // Leaves out the middle place, so tables stand at 4.2 and 8.4 metres to either side.
            if (i == 0) continue; // the door
            yard.Put("cafe", i * 4.2f, 3, tint: Colours.Parasols[3] * 0.45f);
            yard.Put("parasol", i * 4.2f, 3, tint: Colours.Parasols[dice.Next(Colours.Parasols.Length)]);
        }
    }

    /// <summary>Two rows of stalls, and boats that were drawn ashore beside them.</summary>
    void OpenMarket(Yard yard)
    {
        // The rows stand back to back. The colour index moves on by one along a row and across it,
        // so neighbours differ: at i = -2 the two stalls take 0 and 1.
        for (int i = -2; i <= 2; i++)
            foreach (int side in Sides)
                yard.Put("stall", i * 5, side * 2.6f, facing: V(0, side), tint: Colours.Parasols[(i + 2 + (side > 0 ? 1 : 0)) % 3] * 0.45f);
        foreach (int side in Sides)
        {
            yard.Put("cradle", side * 16.5f, 0, facing: V(0.3f * side, 1));
            // Shares position and facing with its cradle, so change both together. The index side
            // + 5 picks plaster 4 or 6.
            yard.Put("boat", side * 16.5f, 0, ParkedThings.KeelAshore + ParkedThings.Draught, V(0.3f * side, 1), Colours.Plaster[side + 5]);
        }
    }

    /// <summary>The fountain between palms and café tables.</summary>
    void DressSquare(Yard yard)
    {
        yard.Put("crown", 0, 0);
        foreach (int side in Sides)
            foreach (int end in Sides)
            {
                yard.Put("palm 1", side * 9, end * 7);
                yard.Put("planter", side * 9, end * 4.5f, facing: V(1, 0));
                yard.Put("cafe", side * 13.5f, end * 5, tint: Colours.Parasols[3] * 0.45f);
                yard.Put("parasol", side * 13.5f, end * 5, tint: Colours.Parasols[dice.Next(Colours.Parasols.Length)]);
            }
    }

    /// <summary>The ramp, tents of the teams and flags between walls of tyres.</summary>
    void OpenRally(Yard yard)
    {
        yard.Put("start ramp", 0, 0);
        foreach (int side in Sides)
        {
            // Tents stand at 8, 12.6 and 17.2 metres on both sides, behind the ramp, with colours
            // 0, 1, 0 outwards.
            for (int i = 0; i < 3; i++) yard.Put("tent", side * (8 + i * 4.6f), -4, tint: Colours.Boxes[i % 2]);
            yard.Put("tyres", side * 4.5f, 7, facing: V(1, 0));
            yard.Put($"flag {(side > 0 ? 6 : 7)}", side * 7, 7);
        }
    }
}
