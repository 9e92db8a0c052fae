using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Designs;

enum Overfender { None, Lip, Bolted }

/// <summary>
/// Body kits for any car: one for the street and one for the track, or for the trail if the car is tall. A kit replaces only what lies wholly on the
/// bumpers, not lamps and grille, so its parts can be combined with those of another kit.
/// </summary>
static class Kits
{
    public static CarDesign[] Of(CarDesign car) => [Street(car), car.Cladding ? Trail(car) : Track(car)];

    static CarDesign Street(CarDesign car)
    {
        var front = new Space(car, Sheet.Front);
        var rear = new Space(car, Sheet.Rear);
        float jaw = front.Top(0, 58, 19), cheek = front.Top(72, 98, 26);
        return car with
        {
            Drawings =
            [
                new Mouth(Sheet.Front, $"-10,{front.Low} 52,{front.Low} 60,{(front.Low + jaw) / 2} 55,{jaw} -10,{jaw}", Fill.Honeycomb),
                new Mouth(Sheet.Front, $"72,{front.Low + 1} 95,{front.Low + 4} 98,{cheek} 90,{cheek} 76,{(front.Low + cheek) / 2}",
                    Fill.Bars, 0.055f) { Pitch = 0.055f, Bold = 0.005f },
                Diffuser(car, rear, 66, 13, 0.16f, 0.004f),
                .. front.Kept, .. rear.Kept,
            ],
            Splitter = car.Splitter + 0.022f, Skirt = car.Skirt + 0.022f, Overfender = Overfender.Lip,
            Pipes = Pairs(car, (52.5f, 0, 0.2f), (43.5f, 0, 0.2f)), PlateFront = Lowered(car, 0.02f),
        };
    }

    static CarDesign Track(CarDesign car)
    {
        var front = new Space(car, Sheet.Front);
        var rear = new Space(car, Sheet.Rear);
        float jaw = front.Top(0, 80, 24), canard = front.Low + 9;
        return car with
        {
            Drawings =
            [
                new Mouth(Sheet.Front, $"-10,{front.Low} 72,{front.Low} 80,{front.Low + 4} 68,{jaw} -10,{jaw}", Fill.Slats,
                    0.07f) { Pitch = 0.16f, Bold = 0.004f, Round = 0.016f },
                new Strip(Sheet.Front, $"90,{canard} 112,{canard + 5};92,{canard + 10} 112,{canard + 15}", Surface.Lens, 0.0025f,
                    0.055f) { Part = PartName.FrontBumper, Tone = 0.25f },
                Diffuser(car, rear, 78, 17, 0.13f, 0.030f),
                .. front.Kept, .. rear.Kept,
            ],
            Splitter = car.Splitter + 0.050f, Skirt = car.Skirt + 0.045f, Overfender = Overfender.Bolted,
            Pipes = Pairs(car, (13, 3, 0.8f)), PlateFront = Lowered(car, 0.045f),
        };
    }

    static CarDesign Trail(CarDesign car)
    {
        var front = new Space(car, Sheet.Front);
        var rear = new Space(car, Sheet.Rear);
        float low = front.Low + 6;
        return car with
        {
            Drawings =
            [
                new Patch(Sheet.Front, $"-10,{front.Low} 60,{front.Low + 1} 66,{low + 5} -10,{low + 5}", Surface.Steel,
                    1) { Part = PartName.FrontBumper, Lift = 0.014f },
                new Strip(Sheet.Front, $"0,{low + 9} 88,{low + 9}", Surface.Plastic, 0.030f, 0.060f) { Part = PartName.FrontBumper },
                new Light(Sheet.Front, $"o 44,{low + 10},5") { Behind = true, Part = PartName.FrontBumper,
                    Eyes = $"44,{low + 10},5.5 62,{low + 10},5.5", Depth = -0.16f },
                new Strip(Sheet.Front, $"28,{low + 1} 34,{low + 1}", Surface.Indicator, 0.016f, 0.035f) { Part = PartName.FrontBumper },
                new Patch(Sheet.Rear, $"-10,{rear.Low} 60,{rear.Low + 1} 66,{rear.Low + 10} -10,{rear.Low + 10}", Surface.Steel,
                    1) { Part = PartName.RearBumper, Lift = 0.014f },
                .. front.Kept, .. rear.Kept,
            ],
            Skirt = car.Skirt + 0.05f, Overfender = Overfender.Bolted,
            Pipes = Pairs(car, (58, 4, 0.2f)), PlateFront = MathF.Min(car.PlateFront, (low - 2.5f) / 100), // all of it below the bar
        };
    }

    /// <summary>
    /// Exhaust tips between the fins of the diffuser, by how far each pair lies from the middle, above those of the factory, and how much wider it is;
    /// centimetres.
    /// </summary>
    static string Pairs(CarDesign car, params (float Across, float Above, float Wider)[] pairs)
    {
        if (car.Pipes.Length == 0 || car.MidEngine || car.Bed) return car.Pipes; // these keep the exhausts of the factory
        var own = Outline.Numbers(car.Pipes.Split(' ')[0]); // metres
        return string.Join(' ', pairs.Select(pair =>
            FormattableString.Invariant($"{pair.Across:0.#},{own[1] * 100 + pair.Above:0.#},{own[2] * 100 + pair.Wider:0.#}")));
    }

    /// <summary>Moves the front plate down, below the wider mouth. Cars without one (0) stay without.</summary>
    static float Lowered(CarDesign car, float by) => car.PlateFront > 0 ? car.PlateFront - by : 0;

    /// <summary>The diffuser; its fins leave room for a low number plate.</summary>
    static Mouth Diffuser(CarDesign car, Space rear, int halfWidth, int tall, float pitch, float stands)
    {
        float top = rear.Low + tall, belowPlate = MathF.Round(car.PlateRear * 100 - 8);
        string upperEdge = car.PlateRear > 0 && belowPlate < top + 1 ? $"33,{top} 29,{belowPlate} -10,{belowPlate}" : $"-10,{top + 1}";
        return new(Sheet.Rear, $"-10,{rear.Low} {halfWidth},{rear.Low} {halfWidth + 6},{top} {upperEdge}", Fill.Fins, 0.06f)
        {
            Part = PartName.RearBumper, Pitch = pitch, Bold = 0.0045f, Round = 0.018f, Stands = stands,
        };
    }

    /// <summary>Where a bumper has room for new drawings; centimetres on its sheet.</summary>
    sealed class Space
    {
        readonly (Drawn Drawn, Outline Outline)[] others;
        readonly float edge;

        public Drawn[] Kept { get; }
        public float Low { get; }

        public Space(CarDesign car, Sheet sheet)
        {
            bool front = sheet == Sheet.Front;
            string part = front ? PartName.FrontBumper : PartName.RearBumper;
            edge = (front ? car.BumperFront : car.BumperRear) * 100 - 3;
            Low = MathF.Round((car.Clearance + (front ? car.NoseLift : car.TailLift) + car.Valance) * 100 + 1.5f);
            Kept = [.. car.Drawings.Where(drawn => drawn.Sheet == sheet && !(PartOf(drawn) == part && Highest(drawn) < edge))];
            others = [.. Kept.Where(drawn => drawn is Mouth or Light)
                .Select(drawn => (drawn, new Outline(Outline.Points(drawn.Shape))))];
        }

        /// <summary>The upper edge of something new between two places across the car.</summary>
        public float Top(float from, float to, float tall)
        {
            float top = MathF.Min(edge, Low + tall);
            foreach (var (_, outline) in others)
                if (outline.High.X * 100 > from && outline.Low.X * 100 < to) top = MathF.Min(top, outline.Low.Y * 100 - 2.5f);
            return MathF.Round(MathF.Max(top, Low + 4));
        }

        static float Highest(Drawn drawn) => drawn.Shape.Split(';').Max(line => new Outline(Outline.Points(line)).High.Y) * 100;

        static string PartOf(Drawn drawn) => drawn switch { Mouth mouth => mouth.Part, Light light => light.Part, Patch patch => patch.Part,
            Strip strip => strip.Part, _ => "" };
    }
}
