/*
 * Runs the physics engine through small scenes and checks where bodies end up, how fast they move
 * and which contact, trigger and cast results they get. The constructor begins a fresh game loop,
 * a test places objects with Ground, Box or PutWalker, and Run advances time in sixtieths of a
 * second. Ear counts the notices given to the object it sits on, while Walker feeds a
 * CharacterBody with one movement per physics step. The engine's state is shared by the whole
 * process, so a test that needs two worlds must begin the loop again and build them one after the
 * other.
 */
using Kestrava.Engine.Physics;

namespace Kestrava.Engine.Tests.Physics;

public class PhysicsTests
{
    sealed class Ear : Component, IContactListener, ITriggerListener
    {
        public int Touches, Leaves, Entered, Stayed, Exited;
        /// <summary>
        /// Keeps the largest length of the whole relative velocity, not just of its part along the
        /// normal, so a grazing touch at 20 m/s also counts as about 20.
        /// </summary>
        public float HardestHit;
        /// <summary>
        /// Taken from the first point of the latest contact. The tests expect it to point away from
        /// the other body towards the listener's own: up for a box on the ground, to -X for a box
        /// left of a wall.
        /// </summary>
        public Vector3 Normal;

        public void ContactEntered(in Contact contact)
        {
            Touches++;
            HardestHit = MathF.Max(HardestHit, contact.RelativeVelocity.Length());
            Normal = contact.Points[0].Normal;
        }

        public void ContactExited(Collider own, Collider other) => Leaves++;
        public void TriggerEntered(Collider own, Collider other) => Entered++;
        public void TriggerStayed(Collider own, Collider other) => Stayed++;
        public void TriggerExited(Collider own, Collider other) => Exited++;
    }

    /// <summary>
    /// xUnit makes a new instance for each test case, including each InlineData row, so this begins
    /// a new world before every one of them.
    /// </summary>
    public PhysicsTests() => GameLoop.Begin();

    static void Run(int steps)
    {
        for (int i = 0; i < steps; i++) GameLoop.Step(1f / 60);
    }

    /// <summary>A slightly hilly square, as triangles.</summary>
    internal static SceneObject Ground(float half = 40, int cells = 40) => Templates.Build(() =>
    {
        var vertices = new List<Vector3>();
        var indices = new List<int>();
        for (int z = 0; z <= cells; z++)
            for (int x = 0; x <= cells; x++)
            {
                // Maps the grid index to -half..half. With the defaults, 80 metres over 40 cells
                // gives triangles with sides of two metres.
                float px = (x / (float)cells * 2 - 1) * half, pz = (z / (float)cells * 2 - 1) * half;
                // The sine limits the height to 0.3 metres either way, and the last factor
                // flattens the ground towards x = 0, so that tests near the middle can treat it as
                // level at height 0.
                vertices.Add(new(px, MathF.Sin(px * 0.1f) * 0.3f * MathF.Min(1, MathF.Abs(px) / 20), pz));
                // The last row and column only close the cells before them. Starting a cell there
                // would index vertices beyond the grid.
                if (x == cells || z == cells) continue;
                // Here b is the vertex one row further in z. The order a, b, a + 1 turns z towards
                // x, which makes the faces point up. Reversed, rays from above would meet the back
                // of the ground, which they pass through.
                int a = z * (cells + 1) + x, b = a + cells + 1;
                indices.AddRange([a, b, a + 1, a + 1, b, b + 1]);
            }
        var ground = new SceneObject("ground");
        ground.Add<MeshCollider>().Mesh = new(vertices.ToArray(), indices.ToArray());
        return ground;
    });

    internal static Rigidbody Box(Vector3 at, float size = 1) => Templates.Build(() =>
    {
        var box = new SceneObject("box");
        box.Transform.Position = at;
        // Many expected numbers rest on this mass: an impulse of 60 gives 6 m/s, and a force of
        // 600 gives 60 m/s².
        box.Add<Rigidbody>().Mass = 10;
        box.Add<BoxCollider>().Size = new(size);
        return box;
    }).Get<Rigidbody>()!;

    /// <summary>
    /// The bottom of the box falls 4.5 metres, which gives √(2 · 9.81 · 4.5) ≈ 9.4 m/s at impact.
    /// The impulse at the end must also wake the sleeping box, or it would not leave the ground.
    /// </summary>
    [Fact]
    public void A_falling_box_lands_reports_its_impact_and_comes_to_rest()
    {
        Ground();
        var box = Box(new(0, 5, 0));
        var ear = box.Object.Add<Ear>();
        Run(30);
        Assert.InRange(box.Velocity.Y, -5.1f, -4.7f); // half a second of falling
        Run(200);
        Assert.InRange(box.Transform.Position.Y, 0.45f, 0.52f);
        Assert.InRange(ear.HardestHit, 8, 10);
        Assert.True(ear.Normal.Y > 0.95f);
        Assert.True(box.IsSleeping);
        box.AddImpulse(new(0, 60, 0));
        Run(10);
        Assert.Equal(1, ear.Leaves);
    }

    sealed class Stumbler : Component, IContactListener, ITriggerListener
    {
        public void ContactEntered(in Contact contact) => throw new InvalidOperationException("on purpose");
        public void ContactExited(Collider own, Collider other) => throw new InvalidOperationException("on purpose");
        public void TriggerEntered(Collider own, Collider other) => throw new InvalidOperationException("on purpose");
        public void TriggerExited(Collider own, Collider other) => throw new InvalidOperationException("on purpose");
    }

    /// <summary>Otherwise such an exception would end the program.</summary>
    [Fact]
    public void An_exception_in_a_contact_listener_does_not_affect_other_listeners()
    {
        Ground();
        // The zone spans heights 2 to 4 and the box starts with its underside at 4.5, so the box
        // enters and leaves it once on the way down.
        new SceneObject("zone").Add<BoxCollider>(zone => (zone.Size, zone.Centre, zone.IsTrigger) = (new(4, 2, 4), new(0, 3, 0), true));
        var box = Box(new(0, 5, 0));
        // It sits on the same object as the Ear and is added first, so the exceptions arise among
        // the very notices the Ear is waiting for.
        box.Object.Add<Stumbler>();
        var ear = box.Object.Add<Ear>();
        Run(200);
        // At 6 m/s the box rises about 0.85 metres in ten steps. Its top stays below 2, so it
        // leaves the ground without entering the zone a second time.
        box.AddImpulse(new(0, 60, 0));
        Run(10);
        Assert.Equal((1, 1, 1), (ear.Leaves, ear.Entered, ear.Exited));
    }

    /// <summary>
    /// The gap to the wall is 1.5 metres. At 8 degrees the box closes it at only 20 · sin 8° ≈ 2.8
    /// m/s, in about 33 of the 90 steps, yet the reported hit must be the full speed. Falling
    /// meanwhile adds a little, to about 20.7, hence the upper limit of 21.
    /// </summary>
    [Theory]
    [InlineData(8), InlineData(20), InlineData(35), InlineData(60), InlineData(90)]
    public void A_wall_contact_is_reported_at_any_impact_angle(float degrees)
    {
        new SceneObject("wall").Add<BoxCollider>(wall => wall.Size = new(2, 10, 400));
        var box = Box(new(-3, 0, 0));
        var ear = box.Object.Add<Ear>();
        float angle = degrees * MathF.PI / 180;
        box.Velocity = new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)) * 20;
        Run(90);
        Assert.InRange(ear.HardestHit, 19, 21);
        Assert.True(ear.Normal.X < -0.9f, $"{ear.Normal}");
    }

    /// <summary>Also on the seams between triangles, which lie two metres apart.</summary>
    [Theory]
    [InlineData(0, 0), InlineData(300, 90), InlineData(-70, 33)]
    public void Raycasts_and_sphere_casts_hit_the_ground_everywhere(float away, float turned)
    {
        var ground = Ground().Transform;
        ground.SetPose(new(away, 5, 0), Quaternion.CreateFromAxisAngle(Vector3.UnitY, turned * MathF.PI / 180));
        Run(1);
        // Half-metre steps over two-metre cells put many of the rays exactly on edges and corners
        // of the triangles.
        for (float x = -19; x <= 19; x += 0.5f)
            for (float z = -19; z <= 19; z += 0.5f)
            {
                var above = ground.TransformPoint(new(x, 3, z));
                Assert.True(PhysicsWorld.Raycast(above, -Vector3.UnitY, 10, out var hit), $"A hole at {x}, {z}");
                // The ground lies at height 5 and its hills reach 0.3 up or down. The rest is
                // tolerance.
                Assert.InRange(hit.Point.Y, 4.69f, 5.31f);
                Assert.True(PhysicsWorld.SphereCast(above, 0.3f, -Vector3.UnitY, 10, out var touched));
                // On level ground a sphere of radius 0.3 stops 0.3 before the ray does. On a slope
                // its side touches first, so it may stop a little earlier.
                Assert.InRange(touched.Distance, hit.Distance - 0.35f, hit.Distance - 0.29f);
            }
        Assert.False(PhysicsWorld.Raycast(ground.TransformPoint(new(0, -3, 0)), Vector3.UnitY, 10, out _)); // its back is no ground
    }

    /// <summary>
    /// Compares the four-ray cast with the single one over 500 random bundles from a fixed seed.
    /// The rays of a bundle share a direction but have their own start and length, and every other
    /// bundle leaves out one box. The single casts must repeat the same lengths and exclusion, or
    /// the comparison means nothing.
    /// </summary>
    [Fact]
    public void RaycastFour_gives_the_same_hits_as_single_raycasts()
    {
        Ground().Transform.SetPose(new(30, 5, 0), Quaternion.CreateFromAxisAngle(Vector3.UnitY, 0.6f));
        var near = Box(new(30.5f, 6, 0));
        Box(new(32, 6, 1));
        Run(1);
        var random = new Random(3);
        // Spreads x and z over the given size around zero, but y over one metre only. The starts
        // therefore lie between heights 6.5 and 7.5, above the boxes, whose tops are at 6.5.
        Vector3 Somewhere(float size) => new((random.NextSingle() - 0.5f) * size, random.NextSingle() - 0.5f, (random.NextSingle() - 0.5f) * size);
        var (from, hits) = (new Vector3[4], new CastHit[4]);
        for (int i = 0; i < 500; i++)
        {
            for (int ray = 0; ray < 4; ray++) from[ray] = new Vector3(31, 7, 0) + Somewhere(6);
            var down = Vector3.Normalize(Somewhere(1) - 2 * Vector3.UnitY);
            PhysicsWorld.RaycastFour(from, down, [3, 3, 1.5f, 0.2f], hits, except: i % 2 == 0 ? near : null);
            for (int ray = 0; ray < 4; ray++)
            {
                PhysicsWorld.Raycast(from[ray], down, ray < 2 ? 3 : ray == 2 ? 1.5f : 0.2f, out var alone, except: i % 2 == 0 ? near : null);
                // Two misses also count as the same, since both colliders are then null. There is
                // no point or normal to compare in that case.
                Assert.Same(alone.Collider, hits[ray].Collider);
                if (alone.Collider == null) continue;
                float off = Vector3.Distance(alone.Point, hits[ray].Point) + Vector3.Distance(alone.Normal, hits[ray].Normal);
                Assert.InRange(off, 0, 0.01f);
            }
        }
    }

    [Fact]
    public void A_sliding_box_does_not_catch_on_triangle_edges()
    {
        var corners = new List<Vector3>();
        // A flat grid of 31 by 31 corners one metre apart, with x from -2 to 28 and z from -15 to
        // 15. The whole-number division i / 31 yields the row.
        for (int i = 0; i < 31 * 31; i++) corners.Add(new(i % 31 - 2, 0, i / 31 - 15));
        var triangles = new List<int>();
        for (int i = 0; i < 30 * 31; i++)
            if (i % 31 < 30) triangles.AddRange([i, i + 31, i + 1, i + 1, i + 31, i + 32]);
        new SceneObject("floor").Add<MeshCollider>(floor => floor.Mesh = new(corners.ToArray(), triangles.ToArray()));
        var box = Box(new(0, 0.5f, 0.3f));
        Run(30);
        // The small speed along z takes the box over the diagonals at a slant as well as over the
        // edges between cells.
        box.Velocity = new(15, 0, 1);
        Run(60);
        Assert.InRange(box.Position.X, 12.3f, 12.8f); // friction alone takes 2.5 metres
        Assert.InRange(box.Position.Y, 0.47f, 0.52f);
        Assert.True(box.Up.Y > 0.999f, $"It stumbled: {box.Up}");
    }

    [Fact]
    public void Forces_take_effect_in_the_same_physics_step()
    {
        var box = Box(Vector3.Zero);
        box.UsesGravity = false;
        box.AddForce(new(600, 0, 0)); // 60 m/s² for a sixtieth of a second
        Run(1);
        Assert.Equal(1, box.Velocity.X, 1e-3f);
        // The body moves a full 1/60 metre in that first step, so the new velocity must be applied
        // before the position is advanced.
        Assert.Equal(1f / 60, box.Position.X, 1e-4f);
        // An upward force one metre along X from the centre of mass turns the box about +Z, by the
        // right-hand rule.
        box.AddForceAt(new(0, 600, 0), box.WorldCentreOfMass + Vector3.UnitX);
        Run(1);
        Assert.True(box.AngularVelocity.Z > 1);
    }

    /// <summary>
    /// The force just cancels gravity. If it were lost in the waking step, or came a step late, the
    /// box would drop about 9.81 / 3600 ≈ 0.0027 metres, far more than the tolerance.
    /// </summary>
    [Fact]
    public void A_force_on_a_sleeping_body_acts_in_the_step_that_wakes_it()
    {
        var box = Box(Vector3.Zero);
        Run(1);
        box.Sleep();
        float height = box.Position.Y;
        for (int i = 0; i < 3; i++)
        {
            box.AddForce(new(0, box.Mass * 9.81f, 0)); // its weight
            Run(1);
        }
        Assert.False(box.IsSleeping);
        Assert.Equal(height, box.Position.Y, 1e-5f);
    }

    [Fact]
    public void Shifting_the_origin_does_not_affect_the_simulation()
    {
        var distance = new Vector3(256, 0, -512);
        // Each call begins its own world, so the order matters: the raycast below runs in the
        // shifted one, which was built last.
        var (still, stillNotices) = Settle(Vector3.Zero);
        var (shifted, notices) = Settle(distance);
        for (int i = 0; i < still.Count; i++) Objects.LifeTests.AssertNear(still[i] - distance, shifted[i], 0.001f);
        Assert.Equal(stillNotices, notices);
        Assert.True(PhysicsWorld.Raycast(new Vector3(10, 5, 0) - distance, -Vector3.UnitY, 10, out var hit));
        Assert.InRange(hit.Point.Y, -0.5f, 0.5f);

        static (List<Vector3> Places, string Notices) Settle(Vector3 distance)
        {
            GameLoop.Begin();
            var ground = Ground();
            var boxes = Enumerable.Range(0, 40).Select(i => Box(new(i % 5 * 1.5f, 1 + i / 5 * 1.2f, i % 3 * 0.4f))).ToList();
            var ears = boxes.ConvertAll(box => box.Object.Add<Ear>());
            var zone = new SceneObject("zone");
            // At 100 metres across, the zone holds all the boxes throughout. A shift that made
            // bodies leave and enter again would show up in the counts.
            zone.Add<BoxCollider>(box => (box.Size, box.IsTrigger) = (new(100), true));
            Run(150); // some still tumble
            if (distance != Vector3.Zero)
                PhysicsWorld.Shift(distance, () =>
                {
                    // The callback has to move every object of the scene by the same amount. One
                    // left behind would end up hundreds of metres from the rest.
                    foreach (var thing in boxes.Select(box => box.Object).Append(ground).Append(zone)) thing.Transform.Position -= distance;
                });
            Run(150);
            // The counts of each ear are part of the result, so an additional or missing notice
            // fails the test even when the positions agree.
            return (boxes.ConvertAll(box => box.Transform.Position),
                string.Join(" ", ears.Select(ear => $"{ear.Touches}/{ear.Leaves}/{ear.Entered}/{ear.Stayed}/{ear.Exited}")));
        }
    }

    /// <summary>
    /// At 60 m/s the body covers one metre per step. The half step and the later quarter step
    /// together do not fill a physics step, so the last quarter of a metre can only come from
    /// interpolation. Moving the transform within the shift must neither break that nor change the
    /// velocity.
    /// </summary>
    [Fact]
    public void A_moving_body_stays_interpolated_when_the_origin_shifts()
    {
        var box = Box(Vector3.Zero);
        box.UsesGravity = false;
        box.Velocity = new(60, 0, 0);
        Run(3);
        GameLoop.Step(0.5f / 60);
        float before = box.Transform.Position.X;
        var distance = new Vector3(256, 0, 0);
        PhysicsWorld.Shift(distance, () => box.Transform.Position -= distance);
        Assert.Equal(before - 256, box.Transform.Position.X, 1e-3f);
        GameLoop.Step(0.25f / 60);
        Assert.Equal(before + 0.25f - 256, box.Transform.Position.X, 2e-3f);
        Assert.Equal(60, box.Velocity.X, 1e-3f);
    }

    [Fact]
    public void The_simulation_is_deterministic()
    {
        string Rest()
        {
            GameLoop.Begin();
            Ground();
            var boxes = Enumerable.Range(0, 60).Select(i => Box(new(i % 4 * 0.9f, 2 + i * 0.7f, i % 7 * 0.3f))).ToList();
            Run(500);
            // The format R writes each float so that it can be read back exactly, so even a
            // difference in the last bit makes the strings unequal.
            return string.Join(" ", boxes.Select(box => box.Transform.Position.ToString("R")));
        }
        Assert.Equal(Rest(), Rest());
    }

    /// <summary>
    /// A sleeping body must still yield one stay notice per step, hence exactly ten more after ten
    /// steps. Here the Ear sits on the zone, in other tests on the body inside it, so both sides
    /// have to be told.
    /// </summary>
    [Fact]
    public void Triggers_report_sleeping_bodies_in_every_step_and_notice_a_moved_zone()
    {
        Ground();
        var parked = Box(new(0, 0.5f, 0));
        var zone = new SceneObject("zone");
        var ear = zone.Add<Ear>();
        zone.Add<BoxCollider>(box => (box.Size, box.IsTrigger) = (new(4), true));
        Run(200);
        Assert.True(parked.IsSleeping);
        int stayed = ear.Stayed;
        Run(10);
        Assert.Equal((1, stayed + 10, 0), (ear.Entered, ear.Stayed, ear.Exited));
        zone.Transform.Position = new(20, 0, 0);
        Run(1);
        Assert.Equal(1, ear.Exited);
    }

    /// <summary>
    /// Half a metre per step of 1/60 second makes 30 m/s. The jump of 500 metres must count as a
    /// teleport and give exactly zero instead of 30000 m/s.
    /// </summary>
    [Fact]
    public void A_kinematic_body_reports_the_velocity_of_its_poses_but_not_of_a_teleport()
    {
        var mover = Box(Vector3.Zero);
        mover.IsKinematic = true;
        for (int i = 0; i < 3; i++)
        {
            mover.Transform.Position += new Vector3(0.5f, 0, 0);
            Run(1);
        }
        Assert.Equal(30, mover.Velocity.X, 1e-2f);
        mover.Transform.Position += new Vector3(500, 0, 0);
        Run(1);
        Assert.Equal(0, mover.Velocity.X);
    }

    [Fact]
    public void A_collision_with_a_kinematic_body_is_reported_to_both_bodies()
    {
        var (wall, runner) = (Box(Vector3.Zero), Box(new(3, 0, 0)));
        (wall.IsKinematic, runner.UsesGravity, runner.Velocity) = (true, false, new(-12, 0, 0));
        var (met, ran) = (wall.Object.Add<Ear>(), runner.Object.Add<Ear>());
        Run(30);
        Assert.Equal((1, 1), (met.Touches, ran.Touches));
        Assert.InRange(ran.HardestHit, 11, 12.1f);
    }

    /// <summary>
    /// The near face of the other box is at 5.5. A leap of 4.9 brings the mover's front to 5.4,
    /// just short of it, and 5.5 puts it half a metre inside. Taken as velocity, such a leap would
    /// be about 300 m/s, so the tests set FastestPush and check that the other box stays below 8
    /// m/s.
    /// </summary>
    [Theory]
    [InlineData(4.9f)] // up to the other one
    [InlineData(5.5f)] // and into it
    public void A_position_jump_of_a_kinematic_body_does_not_fling_others_away(float leap)
    {
        var (mover, other) = (Box(Vector3.Zero), Box(new(6, 0, 0)));
        (mover.IsKinematic, mover.FastestPush, other.UsesGravity) = (true, 3, false);
        Run(1);
        mover.Transform.Position += new Vector3(leap, 0, 0);
        float fastest = 0;
        for (int step = 0; step < 30; step++)
        {
            Run(1);
            fastest = MathF.Max(fastest, other.Velocity.Length());
        }
        Assert.True(fastest < 8, $"{fastest} m/s");
    }

    /// <summary>
    /// If the two collided, the car would stop or push at x = 2. Unhindered it reaches about 10 in
    /// the second.
    /// </summary>
    [Fact]
    public void Cars_pass_through_props_without_pushing_them()
    {
        var car = Box(Vector3.Zero);
        var prop = Box(new(3, 0, 0));
        (car.Object.Layer, prop.Object.Layer) = (Layers.Car, Layers.Prop);
        car.UsesGravity = prop.UsesGravity = false;
        car.Velocity = new(10, 0, 0);
        Run(60);
        Assert.Equal(Vector3.Zero, prop.Velocity);
        Assert.True(car.Position.X > 9);
    }

    [Fact]
    public void Casts_return_hits_in_order_and_skip_excluded_bodies()
    {
        var near = Box(new(0, 0, 3));
        var far = Box(new(0, 0, 8));
        var zone = new SceneObject("zone") { Layer = Layers.Paint };
        zone.Transform.Position = new(0, 0, 5);
        zone.Add<SphereCollider>().IsTrigger = true;
        // With zero no step is run, so the casts have to find bodies that have only just been
        // created.
        Run(0);
        Span<CastHit> hits = new CastHit[8];
        // The trigger at z = 5 lies between the boxes and must not be counted. The faces at 2.5
        // and 7.5, less the radius of 0.1, give the distances below.
        Assert.Equal(2, PhysicsWorld.SphereCastAll(Vector3.Zero, 0.1f, Vector3.UnitZ, 20, hits));
        Assert.Equal([2.4f, 7.4f], hits[..2].ToArray().Select(hit => MathF.Round(hit.Distance, 3)));
        Assert.True(PhysicsWorld.Raycast(Vector3.Zero, Vector3.UnitZ, 20, out var hit, except: near));
        Assert.Same(far, hit.Body);
        Assert.False(PhysicsWorld.Raycast(near.Position, Vector3.UnitZ, 1, out _)); // begins inside
        // The sphere's centre passes 0.2 metres beside the box, where a ray would miss it, but the
        // radius of 0.5 reaches it.
        Assert.True(PhysicsWorld.SphereCast(new(0.7f, 0, 0), 0.5f, Vector3.UnitZ, 20, out hit));
        Assert.Same(near, hit.Body);
        // Unlike a ray, a sphere that starts inside a body does report it, with distance 0.
        Assert.Equal(2, PhysicsWorld.SphereCastAll(new(0, 0, 3), 0.2f, Vector3.UnitZ, 20, hits));
        Assert.Equal(0, hits[0].Distance);
        Span<Collider> colliders = new Collider[8];
        Assert.Equal(1, PhysicsWorld.OverlapBox(new(0, 0, 3), new(1), Quaternion.Identity, colliders));
        Assert.Equal(2, PhysicsWorld.OverlapCapsule(new(0, 0, 3), new(0, 0, 8), 0.1f, colliders));
    }

    sealed class Walker : Component
    {
        [Needed] public CharacterBody Body = null!;
        public float Speed, Sideways;
        float fall;

        protected override void PhysicsStep()
        {
            // On the ground a steady 1 m/s downwards keeps the character pressed to it. In the air
            // the speed grows with gravity, starting from that value.
            fall = Body.IsGrounded ? -1 : fall - 9.81f * Clock.FixedStep;
            // Move takes a distance and not a velocity, hence the factor of the step's length.
            Body.Move(new Vector3(Sideways, fall, Speed) * Clock.FixedStep);
        }
    }

    static SceneObject PutWalker(Vector3 at, float speed) => Templates.Build(() =>
    {
        var person = new SceneObject("person") { Layer = Layers.Character };
        person.Transform.Position = at;
        // With its centre at half its height the capsule stands on the object's origin, so the
        // tests can read Position.Y as the height of the feet.
        var capsule = person.Add<CapsuleCollider>();
        (capsule.Radius, capsule.Height, capsule.Centre) = (0.3f, 1.8f, new(0, 0.9f, 0));
        var body = person.Add<CharacterBody>();
        body.Capsule = capsule;
        person.Add<Walker>(walker => (walker.Body, walker.Speed) = (body, speed));
        return person;
    });

    /// <summary>A jolt of a third of a metre in one step would look like a blow.</summary>
    [Theory]
    [InlineData(56)]
    [InlineData(65)]
    [InlineData(75)]
    public void A_character_slides_down_a_steep_bank_and_cannot_walk_back_up(float degrees)
    {
        Ground();
        const float height = 1.5f;
        // The foot lies further out the gentler the bank is: at 56 degrees 1.5 / tan 56° ≈ 1.01
        // metres beyond the edge, at 75 degrees only 0.4.
        float edge = 2, foot = edge + height / MathF.Tan(degrees * MathF.PI / 180);
        Vector3[] corners = [new(-9, height, -9), new(9, height, -9), new(-9, height, edge), new(9, height, edge), new(-9, 0, foot), new(9, 0, foot)];
        new SceneObject("bank").Add<MeshCollider>(bank => bank.Mesh = new(corners, [0, 2, 1, 1, 2, 3, 2, 4, 3, 3, 4, 5]));
        var walker = PutWalker(new(0, height + 0.1f, 0), speed: 5);
        float fastest = 0;
        for (int i = 0; i < 120; i++)
        {
            var before = walker.Transform.Position;
            Run(1);
            fastest = MathF.Max(fastest, Vector3.Distance(walker.Transform.Position, before) / Clock.FixedStep);
        }
        // Dropping 1.5 metres while walking at 5 m/s gives about 7.5 m/s, so 9 leaves room for an
        // ordinary descent but not for a jolt.
        Assert.True(fastest < 9 && walker.Transform.Position is { Y: < 0.1f, Z: > 5 }, $"{fastest} m/s, {walker.Transform.Position}");
        walker.Get<Walker>()!.Speed = -5;
        Run(240);
        Assert.True(walker.Transform.Position is { Y: < 0.5f, Z: < 5 }, $"{walker.Transform.Position}");
        int hangs = 0;
        for (int i = 0; i < 60; i++)
        {
            Run(1);
            if (!walker.Get<CharacterBody>()!.IsGrounded) hangs++;
        }
        Assert.Equal(0, hangs); // the character would be shown falling all the time
    }

    /// <summary>As on the bonnet of a car, and beside its flank after a jump.</summary>
    [Theory]
    [InlineData(0.05f, 0.8f)]
    [InlineData(0.28f, 0)]
    public void A_character_stands_on_an_edge_only_with_the_middle_of_the_foot(float beyond, float height)
    {
        Ground();
        new SceneObject("block").Add<BoxCollider>(box => (box.Centre, box.Size) = (new(0, 0.4f, 0), new(2, 0.8f, 4)));
        // The block ends at x = 1 and the capsule has a radius of 0.3. With 0.05 beyond, the
        // middle of the foot is close to the edge and must hold. With 0.28 only the rim overlaps,
        // by two centimetres, and the character must sink to the ground.
        var walker = PutWalker(new(1 + beyond, 1.5f, 0), speed: 0);
        Run(120);
        Assert.InRange(walker.Transform.Position.Y, height - 0.05f, height + 0.1f);
    }

    /// <summary>
    /// The capsule's radius is 0.3, so the first two rows start clear of the wall, the third 3
    /// millimetres inside it and the last 2 centimetres. The sideways speed presses the character
    /// on against it.
    /// </summary>
    [Theory]
    [InlineData(0.4f, 0.02f)]
    [InlineData(0.4f, 2)]
    [InlineData(0.297f, 0.35f)]
    [InlineData(0.28f, 0)]
    public void A_character_walking_against_a_wall_slides_along_it_and_not_up(float away, float sideways)
    {
        Ground();
        Vector3[] corners = [new(3, -1, -20), new(3, -1, 40), new(3, 10, -20), new(3, 10, 40)];
        // This winding makes the wall face -X, the side the character comes from.
        new SceneObject("wall").Add<MeshCollider>(wall => wall.Mesh = new(corners, [0, 1, 3, 0, 3, 2]));
        var walker = PutWalker(new(3 - away, 0.1f, 0), speed: 5);
        walker.Get<Walker>()!.Sideways = sideways;
        float highest = 0;
        for (int i = 0; i < 300; i++)
        {
            Run(1);
            highest = MathF.Max(highest, walker.Transform.Position.Y);
        }
        Assert.True(highest < 0.15f, $"{highest} {walker.Transform.Position}");
        // Five seconds at 5 m/s make 25 metres, so the wall may cost three at most.
        Assert.True(walker.Transform.Position.Z > 22, $"{highest} {walker.Transform.Position}");
    }

    [Fact]
    public void A_character_climbs_a_step_stops_at_a_wall_and_passes_through_triggers()
    {
        Ground();
        void Block(float z, float height, bool trigger = false) => new SceneObject("block").Add<BoxCollider>(box =>
            (box.Centre, box.Size, box.IsTrigger) = (new(0, height / 2, z), new(4, height, 1), trigger));
        Block(2, 0.25f);
        Block(5, 3);
        var zone = new SceneObject("zone");
        var ear = zone.Add<Ear>();
        zone.Add<BoxCollider>(box => (box.Centre, box.Size, box.IsTrigger) = (new(0, 1, 2), new(2, 2, 2), true));
        var walker = PutWalker(new(0, 0.5f, 0), speed: 2);
        // After one second at 2 m/s the character is at z = 2, the middle of the low block, which
        // spans 1.5 to 2.5.
        Run(60);
        Assert.InRange(walker.Transform.Position.Y, 0.2f, 0.35f); // on the step
        Run(140);
        // The tall block begins at 4.5. Less the capsule's radius of 0.3, the character comes to a
        // halt at 4.2.
        Assert.InRange(walker.Transform.Position.Z, 4.1f, 4.25f); // in front of the wall
        Assert.InRange(walker.Transform.Position.Y, -0.05f, 0.1f);
        Assert.Equal((1, 1), (ear.Entered, ear.Exited));
    }
}
