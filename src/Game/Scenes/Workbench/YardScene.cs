/*
 * Builds a physics test scene in code: Build makes one root object, and each Add method hangs its
 * own part below it. Everything has to be a child of that root, because RestlessOrigin moves the
 * whole yard by moving the root alone. The parts hold no references to one another: the walker
 * sets off the gates only because Patrol leads it along the line on which they stand. Gate reacts
 * to trigger calls, Patrol runs in the physics step and RestlessOrigin in a routine.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>A yard for trying out physics: boxes fall on hilly ground, a character walks through gates, and the origin moves every two seconds.</summary>
public static class YardScene
{
    public const string Name = "Yard";
    const int Boxes = 300;

    public static void Build()
    {
        var yard = new SceneObject("yard");
        yard.Add<RestlessOrigin>();
        AddGround(yard);
        AddGates(yard);
        AddBoxes(yard);
        AddWalker(yard);
        AddLight(yard);
        AddCamera(yard);
    }

    /// <summary>
    /// Sine and cosine stay within 1, so the ground lies between -0.8 and 0.8, below the lowest box
    /// at 3.
    /// </summary>
    static float Height(float x, float z) => MathF.Sin(x * 0.16f) * MathF.Cos(z * 0.13f) * 0.8f;

    static void AddGround(SceneObject yard)
    {
        var ground = new SceneObject("ground", yard);
        var mesh = Solids.Terrain(120, 60, Height, Surface.Concrete);
        ground.Add<MeshRenderer>().Mesh = mesh;
        // Made from the vertices and indices of the visible mesh, so that things rest on the
        // ground that is seen.
        ground.Add<MeshCollider>().Mesh = new([.. mesh.Vertices.Select(vertex => vertex.Position)], [.. mesh.Indices.Select(index => (int)index)]);
    }

    static void AddBoxes(SceneObject yard)
    {
        var mesh = Solids.Box(Vector3.One, Surface.Painted);
        for (int i = 0; i < Boxes; i++)
        {
            var box = new SceneObject("box", yard);
            // Layers of 10 by 10, centred by the 4.5; the integer divisions pick row and layer.
            // Box 237 is in column 7, row 3, layer 2: x = 2.5 * 1.3 = 3.25, y = 3 + 8 + 6 * 0.3 =
            // 12.8, z = -1.5 * 1.3 = -1.95.
            box.Transform.LocalPosition = new((i % 10 - 4.5f) * 1.3f, 3 + i / 100 * 4 + i % 7 * 0.3f, (i / 10 % 10 - 4.5f) * 1.3f);
            box.Transform.LocalRotation = Maths.Euler(i * 13, i * 29, i * 7);
            var looks = box.Add<MeshRenderer>();
            looks.Mesh = mesh;
            looks.Tint = new(0.3f + i % 3 * 0.3f, 0.35f + i % 5 * 0.1f, 0.8f - i % 4 * 0.2f, 1);
            box.Add<Rigidbody>().Mass = 20;
            box.Add<BoxCollider>();
        }
    }

    static void AddGates(SceneObject yard)
    {
        for (int i = 0; i < 4; i++)
        {
            var gate = new SceneObject("gate", yard);
            gate.Transform.LocalPosition = new(-14 + i * 9, 1, -10);
            gate.Add<BoxCollider>(zone => (zone.Size, zone.IsTrigger) = (new(1, 3, 4), true));
            // C# evaluates the left side first, so the Gate is added before its Lamp is set.
            // Created uses Lamp and must not run before this assignment.
            gate.Add<Gate>().Lamp = gate.Add<MeshRenderer>(lamp => lamp.Mesh = Solids.Box(new(0.3f, 2.5f, 0.3f), Surface.Painted));
        }
    }

    static void AddWalker(SceneObject yard)
    {
        var walker = new SceneObject("walker", yard) { Layer = Layers.Character };
        walker.Transform.LocalPosition = new(-20, 1, -10);
        var capsule = walker.Add<CapsuleCollider>();
        (capsule.Radius, capsule.Height, capsule.Centre) = (0.3f, 1.8f, new(0, 0.9f, 0));
        var body = walker.Add<CharacterBody>();
        body.Capsule = capsule;
        walker.Add<Patrol>().Body = body;
        var looks = new SceneObject("looks", walker);
        // Half the height of 1.8, like the capsule's centre, so the walker's own position is at
        // its feet.
        looks.Transform.LocalPosition = new(0, 0.9f, 0);
        looks.Add<MeshRenderer>().Mesh = Solids.Box(new(0.5f, 1.8f, 0.35f), Surface.Cloth);
    }

    static void AddLight(SceneObject yard) => new SceneObject("sky", yard).Add<Sky>().TimeOfDay = 10;

    static void AddCamera(SceneObject yard)
    {
        var camera = new SceneObject("camera", yard);
        // Position plus direction gives (0, 1, 0), so the camera looks at the middle of the yard.
        camera.Transform.SetLocalPose(new(4, 9, -26), Maths.LookRotation(new(-4, -8, 26)));
        camera.Add<Camera>();
    }

    /// <summary>Glows while something is inside.</summary>
    sealed class Gate : Component, ITriggerListener
    {
        [Needed] public MeshRenderer Lamp = null!;

        protected override void Created() => Lamp.Tint = new(0.25f, 0.25f, 0.3f, 1);
        public void TriggerEntered(Collider own, Collider other) => Lamp.Tint = new(1, 0.45f, 0.1f, 1);
        public void TriggerExited(Collider own, Collider other) => Lamp.Tint = new(0.25f, 0.25f, 0.3f, 1);
    }

    /// <summary>Walks to and fro.</summary>
    sealed class Patrol : Component
    {
        [Needed] public CharacterBody Body = null!;
        float fall, walked;
        int direction = 1;

        protected override void PhysicsStep()
        {
            // On the ground the speed is held at -1, which presses the body down and keeps an
            // earlier fall from adding to the next one.
            fall = Body.IsGrounded ? -1 : fall - PhysicsWorld.Gravity * Clock.FixedStep;
            walked += 2 * Clock.FixedStep;
            // Counts the way intended, not the way made, so a blocked walker turns too. At 2 per
            // second a leg takes 19 seconds, from x = -20 to 18, past the gates at -14, -5, 4 and
            // 13.
            if (walked > 38) (walked, direction) = (0, -direction);
            Body.Move(new Vector3(2 * direction, fall, 0) * Clock.FixedStep);
        }
    }

    /// <summary>Moves the origin to and fro, which nothing in the yard may notice.</summary>
    sealed class RestlessOrigin : Component
    {
        protected override void Created() => StartRoutine(Roam());

        IEnumerator<Wait> Roam()
        {
            for (float side = 256; ; side = -side)
            {
                yield return Wait.Seconds(2);
                var distance = new Vector3(side, 0, 0);
                // The sign of side changes each round, so every second shift brings the origin
                // back to where it was.
                PhysicsWorld.Shift(distance, () => Object.Transform.Position -= distance);
            }
        }
    }
}
