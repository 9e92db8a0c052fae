/*
 * Puts people and cars on a street of the island and measures what they cost in frame time. Build
 * adds the world and a camera carrying Street, whose routine Fill moves the world's origin to the
 * start of a tour, waits for the ground there, places the company on it and then starts Measure.
 * Measure switches the company on and off in turns and logs the middle frame time of both states.
 * Stroller moves the people who walk. Fill's order matters, because heights come from rays that
 * need the ground's colliders.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>Forty people and every car on the palm road: for seeing them in the island's light, and what they cost there.</summary>
public static class StreetScene
{
    const string Tour = "Grand Tour"; // begins in that street

    /// <summary>
    /// The baked world's loader goes along with the scene because Fill looks up the tour in
    /// BakedWorld.Placements.
    /// </summary>
    public static void Register() => SceneLoader.Register("Street", Build, BakedWorld.Load);

    static void Build()
    {
        IslandWorldScene.AddWorld();
        var eye = new SceneObject("camera");
        eye.Add<Camera>().FieldOfView = 50;
        eye.Add<Street>();
    }

    /// <summary>
    /// Sits on the camera's object, so its Transform is the camera. It is also the walker that the
    /// world follows, and it reports no velocity because it is set in place and does not travel.
    /// </summary>
    sealed class Street : Component, IWorldWalker
    {
        const int People = 40;
        const float Length = 62, Widest = 14; // metres ahead of the camera, and from the middle of the road to the houses
        /// <summary>
        /// Twelve rounds for each state with seven frames each, of which the first two are dropped:
        /// 12 * 5 = 60 values per state.
        /// </summary>
        const int Rounds = 12, Frames = 7;     // of the measurement

        /// <summary>
        /// Holds people and cars alike. The log line gets the number of cars by subtracting People,
        /// so whatever else is added here would be counted as a car.
        /// </summary>
        readonly List<SceneObject> company = [];
        Vector3 start, ahead, right;

        public Vector3 Position => Transform.Position;
        public Vector3 Velocity => Vector3.Zero;

        protected override void Started() => StartRoutine(Fill());

        IEnumerator<Wait> Fill()
        {
            WorldTrackedTargetResolver.LocalWalker = this;
            var place = BakedWorld.Placements.Tours.First(static tour => tour.Name == Tour).Start;
            // The origin has to be set before LocalFromWorld is asked, as the local position
            // depends on it. All later placing starts from start, ahead and right.
            WorldOriginManager.Instance!.InitializeOrigin(place.Position);
            start = WorldOriginManager.LocalFromWorld(place.Position);
            (ahead, right) = (Vector3.Transform(Vector3.UnitZ, place.Rotation), Vector3.Transform(Vector3.UnitX, place.Rotation));
            Transform.SetPose(start + new Vector3(0, 3, 0), place.Rotation);
            var ground = References.WorldStartupCoordinator!.WarmupAtPositionAsync(place.Position, timeout: 0);
            // People and cars are set down by rays. Without this wait the rays could find no
            // ground, and Ground would return the height it was given.
            yield return Wait.Until(() => ground.IsCompleted);
            for (int i = 0; i < People; i++) AddPerson(i);
            var cars = new GameContent().Cars.Cars;
            // The lane alternates between -1 and 1 and the distance grows by 4 m: car 0 stands at
            // 8 m in lane -1, car 1 at 12 m in lane 1. Neighbours in a lane are thus 8 m apart.
            for (int i = 0; i < cars.Count; i++) AddCar(cars[i]!.carId, lane: i % 2 * 2 - 1, along: 8 + i * 4);
            LookFrom(i: 0);
            yield return Wait.RealSeconds(2);
            StartRoutine(Measure());
        }

        void LookFrom(int i)
        {
            // The eye stands on the pavement 1.3 m beyond the kerb at 1.6 m height, and looks
            // along the street, turned a little towards the road and down.
            float across = Pavement(1, 4) + 1.3f;
            var from = Ground(start + right * across + ahead * (i * 8)) + new Vector3(0, 1.6f, 0);
            Transform.SetPose(from, Maths.LookRotation(ahead * 10 - right * 2.4f - new Vector3(0, 0.5f, 0)));
        }

        /// <summary>
        /// The ray starts 6 m above the place and is 20 m long, so it finds ground down to 14 m
        /// below. With no hit the place comes back unchanged.
        /// </summary>
        Vector3 Ground(Vector3 place) => PhysicsWorld.Raycast(place + new Vector3(0, 6, 0), -Vector3.UnitY, 20, out var hit,
            GroundedPlacementUtility.GroundMask)
            ? hit.Point : place;

        /// <summary>Metres from the middle of the road to the far side of the kerb, which is a hand higher.</summary>
        float Pavement(int side, float along)
        {
            float road = Ground(start + ahead * along).Y;
            // Steps outwards by 25 cm until the ground lies more than 7 cm above the middle of the
            // road. With a kerb from 5.1 m on, 5 m fails and 5.25 is returned. If nothing rises
            // before 14 m, half of that serves as a guess.
            for (float across = 2; across < Widest; across += 0.25f)
                if (Ground(start + ahead * along + right * (side * across)).Y > road + 0.07f) return across;
            return Widest / 2;
        }

        void AddCar(string id, int lane, float along)
        {
            var car = ShowCar.Build(id);
            // Lane is both side and direction: 1.9 m to that side of the middle, facing ahead for
            // 1 and back for -1.
            car.Transform.SetPose(Ground(start + ahead * along + right * (lane * 1.9f)), Maths.LookRotation(ahead * lane));
            company.Add(car);
        }

        void AddPerson(int i)
        {
            // The seed depends on i alone, so a person comes out the same on each run and the
            // measurements stay comparable. A draw added in between shifts the ones after it.
            var chance = new Random(i * 7919 + 5);
            // People are spread evenly: number 20 stands at 3 + 62 * 20 / 40 = 34 m. Three in ten
            // or so stand still, the rest walk at 1.05 to 1.6 m a second.
            float along = 3 + Length * i / People, speed = chance.NextSingle() < 0.3f ? 0 : 1.05f + chance.NextSingle() * 0.55f;
            int side = i % 3 == 0 ? -1 : 1, way = chance.Next(2) * 2 - 1;
            var place = Ground(start + ahead * along + right * (side * (Pavement(side, along) + 0.7f + chance.NextSingle() * 2.2f)));
            var person = CharacterTemplate.Build(i % CharacterContent.Count + 1);
            // Atan2 takes X before Z because a yaw of zero looks along Z.
            float yaw = MathF.Atan2(ahead.X, ahead.Z) * Maths.Degrees;
            person.Transform.SetPose(place, Maths.Euler(0, speed == 0 ? chance.Next(360) : way > 0 ? yaw : yaw + 180, 0));
            // The first round through the bodies keeps its own colours; from then on a body
            // appears again and is recoloured to look like someone else.
            if (i >= CharacterContent.Count) Recolor(person, chance);
            if (speed > 0) person.Object.Add<Stroller>(stroller => (stroller.Speed, stroller.Reach) = (speed, Length / 2));
            else if (chance.Next(4) == 0) person.EmoteIndex = chance.Next(7);
            company.Add(person.Object);
        }

        /// <summary>There are only twelve bodies, so the clothes get other colours.</summary>
        static void Recolor(Animator person, Random chance)
        {
            var colors = person.Model.Colors.ToArray();
            // Regions 0 to 2 stay as they are. Each later one takes the colour of the same region
            // from a person drawn anew, numbered from 1 up to and including Count.
            for (int region = 3; region < colors.Length; region++) colors[region] = CharacterContent.Person(chance.Next(1,
                CharacterContent.Count + 1)).Colors[region];
            person.Get<CharacterPaintManager>()!.ApplyRegionColors([.. colors.Select(color => color.ToColor())]);
        }

        /// <summary>With and without company in turns, because a busy machine changes its speed from second to second.</summary>
        IEnumerator<Wait> Measure()
        {
            // Index 0 collects frames with the company, index 1 without, matching round % 2.
            var times = new List<double>[] { [], [] };
            for (int round = 0; round < Rounds * 2; round++)
            {
                foreach (var one in company) one.SetActive(round % 2 == 0);
                for (int frame = 0; frame < Frames; frame++)
                {
                    double before = Clock.SinceStart;
                    yield return Wait.NextFrame;
                    // The first two frames after a switch are left out, so the work of switching
                    // does not count as the cost of showing.
                    if (frame > 1) times[round % 2].Add((Clock.SinceStart - before) * 1000);
                }
            }
            foreach (var one in company) one.SetActive(true);
            double with = Middle(times[0]), without = Middle(times[1]);
            Log.Info($"{People} people and {company.Count - People} cars: {with:0.0} ms a frame, the empty street: {without:0.0} ms");

            // The middle value is hardly moved by a few slow frames, as a mean would be. Of 60
            // sorted values it takes index 30.
            static double Middle(List<double> values) => values.Order().ElementAt(values.Count / 2);
        }
    }

    /// <summary>Walks to and fro along a straight line.</summary>
    sealed class Stroller : Component
    {
        public float Speed, Reach; // metres a second, metres
        float walked, turns;       // metres; degrees still to turn

        protected override void Frame()
        {
            // Walking goes on during a turn, so the stroller draws a half circle and comes back
            // beside its old line. At 200 degrees a second, 180 degrees take 0.9 seconds. Min cuts
            // the last step so that the turn ends exactly there.
            float step = Speed * Clock.FrameTime;
            walked += step;
            if (walked > Reach) (walked, turns) = (0, 180);
            float turn = MathF.Min(turns, 200 * Clock.FrameTime);
            turns -= turn;
            var place = Transform.Position + Transform.Forward * step;
            // Looks from 1 m above to 1 m below the new place, enough for kerbs; without a hit the
            // height stays.
            if (PhysicsWorld.Raycast(place + Vector3.UnitY, -Vector3.UnitY, 2, out var hit, GroundedPlacementUtility.GroundMask))
                place.Y = hit.Point.Y;
            Transform.SetPose(place, Transform.Rotation * Maths.Euler(0, turn, 0));
        }
    }
}
