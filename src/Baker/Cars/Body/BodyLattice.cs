/*
 * Turns the measures of a design into a cage of four-cornered faces with creases, from which a
 * car's skin can be formed. The constructor fixes the z of the ten stations, which falls from nose
 * to tail. Top places the points of row 0, and Below hangs the lower rows from the point that Top
 * gives for the same column and station. Both know only columns from 0 up; Build mirrors them for
 * the negative ones, joins the points and then sets the creases.
 */
using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;

namespace Kestrava.Baker.Cars.Body;

/// <summary>
/// The coarse net that is bent into a car: columns 0 to 4 from the middle to the shoulder, rows 0 to 4 from the shoulder down to the sill,
/// stations 0 to 9 from nose to tail. The roof rail leaves the belt at the foot of the windscreen and returns to it at the foot of the rear
/// window, so pillars and side glass come out right for every kind of body.
/// </summary>
sealed class BodyLattice
{
    const int Columns = 4, Rows = 4;
    /// <summary>
    /// These numbers index the stations and are also compared by size: below Cowl is bonnet, above
    /// BackBase is boot, and between them lies the cabin. A new station would shift all of them.
    /// </summary>
    const int Nose = 0, Cowl = 3, Header = 4, MidRoof = 5, RoofEnd = 6, BackBase = 7, Quarter = 8, Tail = 9;

    readonly CarDesign design;
    readonly BodyLines lines;
    readonly float[] stations;

    public BodyLattice(CarDesign design, BodyLines lines)
    {
        this.design = design;
        this.lines = lines;
        // Halfway between the tail and the foot of the rear window, or a point 10 cm ahead of the
        // rear axle if that lies further back. With the foot at -1.2, the axle at -1.4 and the
        // tail at -2.2 this is (-1.3 - 2.2) / 2 = -1.75. On a boot shorter than half a metre the
        // axle has no say.
        float quarter = (MathF.Min(design.BackBase, design.RearAxle + 0.1f) + design.Tail) / 2;
        if (design.BackBase - design.Tail < 0.5f) quarter = (design.BackBase + design.Tail) / 2;
        // The third station stays at least 32 cm ahead of the windscreen's foot, even if the front
        // axle lies close to it.
        stations =
        [
            design.Nose, design.FrontAxle + design.FrontOverhang * 0.52f, MathF.Max(design.FrontAxle - 0.05f, design.Cowl + 0.32f),
                design.Cowl,
            design.Header, (design.Header + design.RoofEnd) / 2, design.RoofEnd, design.BackBase, quarter, design.Tail,
        ];
    }

    /// <summary>The roof's edge, the belt and the foot of a screen, as the windows need them.</summary>
    public Vector3 RoofRail(int station) => Top(2, station);
    public Vector3 BeltAt(int station) => Top(3, station);
    public Vector3 MiddleAt(int station) => Top(0, station);

    /// <summary>A point of the upper sheet: bonnet, cabin and boot in one.</summary>
    Vector3 Top(int column, int station)
    {
        // Across is the share of the shoulder's width at which a column lies, ramp the share of
        // the way from the middle's height to the shoulder's. The ramp starts flat and gets
        // steeper, which makes bonnet and boot round.
        ReadOnlySpan<float> across = [0, 0.34f, 0.66f, 0.88f, 1], ramp = [0, 0.07f, 0.26f, 0.56f, 1];
        float z = stations[station], shoulderX = lines.ShoulderWidth(z), shoulderY = lines.Shoulder[z];
        if (station < Cowl || station > BackBase)
        {
            float middle = station < Cowl ? lines.Middle[z]
                : station == Quarter ? (design.DeckHeight + design.TailHeight) / 2 + 0.004f : design.TailHeight + design.Kick;
            // The crest lifts column 3 fully at the three inner stations of bonnet and boot, and
            // by a fifth at nose and tail. The bulge lifts the two middle columns of the bonnet,
            // at the nose by 35 percent.
            float crest = column == 3 ? design.FenderCrest * (station is 1 or 2 or Quarter ? 1 : 0.2f) : 0;
            float bulge = column <= 1 && station < Cowl ? design.Bulge * (station == Nose ? 0.35f : 1) : 0;
            return new(shoulderX * across[column], middle + (shoulderY - middle) * ramp[column] + crest + bulge,
                EndZ(shoulderX * across[column], station));
        }
        // From here on the cabin: columns 3 and 4 follow belt and shoulder, while columns 0 to 2
        // climb to the roof.
        float beltX = shoulderX - design.Shoulder, beltY = lines.Belt[z];
        if (column == 4) return new(shoulderX, shoulderY, z);
        if (column == 3) return new(beltX, beltY, z);
        // At the foot of a screen column 2, elsewhere the roof rail, comes down to 1.8 or 3 cm
        // above the belt. The middle bows outwards, 13 cm ahead in front and 7 cm back behind, so
        // that the glass is curved.
        if (station is Cowl or BackBase)
        {
            bool front = station == Cowl;
            float middle = front ? design.CowlHeight : design.DeckHeight, bow = front ? 0.13f : -0.07f,
                edge = beltX - (front ? 0.055f : 0.10f);
            if (column == 2) return new(edge, beltY + (front ? 0.018f : 0.03f), z);
            return new(edge * 0.54f * column, column == 1 ? middle * 0.8f + (beltY + 0.02f) * 0.2f : middle,
                z + bow * (column == 1 ? 0.75f : 1));
        }
        float roof = design.Height - (station == Header ? design.HeaderDrop : station == RoofEnd ? design.RoofDrop : 0);
        // The rail leans in slightly less at the middle of the roof than at its ends, so seen from
        // above it bows outwards.
        float rail = beltX - design.Tumblehome * (station == MidRoof ? 0.97f : 1.02f),
            roofBow = station == Header ? 0.07f : station == RoofEnd ? -0.05f : 0;
        if (column == 2) return new(rail, roof - 0.062f, z);
        return new(rail * 0.55f * column, roof - (column == 1 ? 0.014f : 0), z + roofBow * (column == 1 ? 0.75f : 1));
    }

    /// <summary>Nose and tail are round, seen from above.</summary>
    float EndZ(float x, int station)
    {
        // x must not be negative, as a broken power of a negative number is NaN; Build therefore
        // mirrors finished points. Halfway out, 0.5 to the power of 2.4 gives 0.19, so the nose
        // falls back by only a fifth of its rounding there, and by all of it at half the car's
        // width.
        float away = MathF.Pow(x / (design.Width / 2), 2.4f),
            share = station switch { Nose or Tail => 1, 1 => 0.35f, Quarter => 0.3f, _ => 0 };
        return stations[station] + away * share * (station < MidRoof ? -design.NoseRound : design.TailRound);
    }

    /// <summary>A point of the flank, nose or tail below the shoulder.</summary>
    Vector3 Below(int column, int row, int station)
    {
        // shoulder, fullest point, hollow of the door, rocker, sill
        ReadOnlySpan<float> down = [0, 0.24f, 0.56f, 0.83f, 1], end = [1, 1.03f, 1.07f, 1.09f, 1.04f];
        var top = Top(column, station);
        // 0 up to 0.8 wheel radii behind the rear axle and 1 a full overhang behind it. The root
        // below lets the sill rise early: after a quarter of this way it has half of the tail's
        // lift.
        float behind = Math.Clamp((design.RearAxle - design.WheelRadius * 0.8f - top.Z) / (design.RearOverhang - design.WheelRadius * 0.8f),
            0, 1);
        float low = design.Clearance + (station == Nose ? design.NoseLift : design.TailLift * MathF.Sqrt(behind));
        float lean = station == Nose ? design.Prow[row] : station == Tail ? -design.Stern[row] : 0;
        // behind a steep cab two stations nearly touch; below the belt they move apart, otherwise the flank would fold
        float part = design.Bed ? station switch { RoofEnd => 0.14f, BackBase => -0.14f, _ => 0 } * MathF.Min(1, row) : 0;
        // Nose and tail widen below the shoulder, by up to 9 percent at the rocker, whereas the
        // flank follows the design's waist.
        return new(top.X * (station is Nose or Tail ? end[row] : design.Waist[row]), top.Y + (low - top.Y) * down[row],
            top.Z + lean + part);
    }

    public Cage Build()
    {
        var cage = new Cage();
        var known = new Dictionary<(int, int, int), int>();
        // Gives each place in the net one index, however many faces meet there. With two points at
        // one place the skin would come apart along that edge. The whole net has 226 points for
        // its 208 faces.
        int At(int column, int row, int station)
        {
            if (known.TryGetValue((column, row, station), out int index)) return index;
            var point = row == 0 ? Top(Math.Abs(column), station) : Below(Math.Abs(column), row, station);
            cage.Points.Add(column < 0 ? point with { X = -point.X } : point);
            return known[(column, row, station)] = cage.Points.Count - 1;
        }
        // A later crease replaces an earlier one on the same edge, so the order below counts: the
        // back wall of a cab overrides the roof's crease and that of the rear window's foot.
        void Crease(int side, (int Column, int Row, int Station) from, (int Column, int Row, int Station) to, float sharpness) =>
            cage.Creases[Cage.Edge(At(from.Column * side, from.Row, from.Station), At(to.Column * side, to.Row, to.Station))] = sharpness;

        // Bands of faces from station to station: eight over the top and four down either flank.
        // Nothing closes the net below row 4, so its lowest edge stays an open rim.
        for (int k = 0; k < Tail; k++)
        {
            for (int i = -Columns; i < Columns; i++) cage.Quads.Add([At(i, 0, k), At(i, 0, k + 1), At(i + 1, 0, k + 1), At(i + 1, 0, k)]);
            for (int j = 0; j < Rows; j++)
            {
                cage.Quads.Add([At(4, j, k), At(4, j, k + 1), At(4, j + 1, k + 1), At(4, j + 1, k)]);
                // The corners run the other way round than on the right; in the same order the
                // mirrored face would look inwards. Nose and tail differ for the same reason.
                cage.Quads.Add([At(-4, j + 1, k), At(-4, j + 1, k + 1), At(-4, j, k + 1), At(-4, j, k)]);
            }
        }
        for (int i = -Columns; i < Columns; i++)
        {
            for (int j = 0; j < Rows; j++)
            {
                cage.Quads.Add([At(i, j, Nose), At(i + 1, j, Nose), At(i + 1, j + 1, Nose), At(i, j + 1, Nose)]);
                cage.Quads.Add([At(i + 1, j, Tail), At(i, j, Tail), At(i, j + 1, Tail), At(i + 1, j + 1, Tail)]);
            }
        }
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            // The shoulder's edge softens on the first and last stretch, where it runs into the
            // round ends.
            for (int k = 0; k < Tail; k++)
                Crease(side, (4, 0, k), (4, 0, k + 1), k is Nose or Quarter ? design.ShoulderCrease * 0.6f : design.ShoulderCrease);
            for (int k = 1; k < Quarter; k++) Crease(side, (4, 3, k), (4, 3, k + 1), 0.9f);
            if (design.Bulge > 0)
                for (int k = 0; k < Cowl; k++) Crease(side, (1, 0, k), (1, 0, k + 1), 1.7f);
            for (int k = Cowl; k < BackBase; k++)
            {
                Crease(side, (3, 0, k), (3, 0, k + 1), 2.2f); // the belt
                Crease(side, (2, 0, k), (2, 0, k + 1), 0.8f); // the roof rail
            }
            for (int i = 0; i < Columns; i++)
            {
                Crease(side, (i, 0, Nose), (i + 1, 0, Nose), design.NoseCrease);
                Crease(side, (i, 0, Tail), (i + 1, 0, Tail), design.TailCrease);
                Crease(side, (i, 2, Nose), (i + 1, 2, Nose), 1.1f);
                Crease(side, (i, 2, Tail), (i + 1, 2, Tail), 1.5f);
            }
            for (int i = 0; i < 2; i++)
            {
                Crease(side, (i, 0, Cowl), (i + 1, 0, Cowl), 2.5f);
                Crease(side, (i, 0, BackBase), (i + 1, 0, BackBase), 1.5f);
            }
            if (design.RoofCrease > 0)
            {
                foreach (int station in (ReadOnlySpan<int>)[Header, RoofEnd])
                    for (int i = 0; i < 3; i++) Crease(side, (i, 0, station), (i + 1, 0, station), design.RoofCrease);
            }
            if (!design.Bed) continue;
            for (int i = 0; i < Columns; i++)
            {
                // a cab with a back wall
                Crease(side, (i, 0, RoofEnd), (i + 1, 0, RoofEnd), 2.2f);
                Crease(side, (i, 0, BackBase), (i + 1, 0, BackBase), 2.2f);
            }
        }
        return cage;
    }
}
