/*
 * Builds a test ground out of boxes and puts a driver on it. Build lays the plain and then calls
 * one method per obstacle with the point where it begins; nearly all of them go through Place,
 * which makes a box with a matching collider. The plain's top is at height 0, and the obstacles'
 * heights are reckoned from that. Cars start at the origin facing Z, so larger Z is further ahead
 * and X picks the lane.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Roadside.Props;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>A wide plain on which cars are tried out: cones to swing round, kerbs, washboard, ramps to jump from, a hill to stand on, and a wall.</summary>
public static class TestTrackScene
{
    public const string Name = "TestTrack";
    const float Side = 1600, Lane = 12; // m
    const float HillSlope = 15; // degrees

    public static void Build()
    {
        new SceneObject("sky").Add<Sky>().TimeOfDay = 16;
        var track = new SceneObject("track");
        // The box is 2 m thick and its middle lies 1 m down, which brings its top to 0.
        Place(track, "plain", new(Side, 2, Side), new(0, -1, 0), Surface.Asphalt);
        PaintLanes(track);
        AddCones(track, new(-30, 0, 60));
        AddProps(track, new(0, 0, 40));
        AddKerbs(track, new(30, 0, 60));
        AddRamps(track, new(90, 0, 60));
        AddHill(track, new(-110, 0, 120));
        Place(track, "wall", new(Lane, 2.5f, 1), new(0, 1.25f, -35), Surface.Concrete);
        new SceneObject("skidmarks").Add<SkidmarkManager>().updateMeshEveryFrame = true;
        GameplayCoreScene.AddDriversView();
        var driver = new SceneObject("driver");
        driver.Add<InputManager>();
        // Comes last: when it starts, TestDriver hands its car to CameraManager.Instance, which
        // has to be there by then.
        driver.Add<TestDriver>();
    }

    /// <summary>
    /// Takes the middle of the box, not its foot, so callers add half the height. A negative pitch
    /// lifts the end that lies further along Z. Paint is not solid, so that wheels don't feel it.
    /// </summary>
    static SceneObject Place(SceneObject track, string name, Vector3 size, Vector3 middle, Surface surface, float pitch = 0, bool isSolid = true)
    {
        var block = new SceneObject(name, track);
        block.Transform.SetLocalPose(middle, Maths.Euler(pitch, 0, 0));
        block.Add<MeshRenderer>().Mesh = Solids.Box(size, surface);
        if (isSolid) block.Add<BoxCollider>().Size = size;
        return block;
    }

    static void PaintLanes(SceneObject track)
    {
        // The half lane puts the lines at the edges, at -6 and 6 for the lane in which the car
        // starts. They are 800 m long and run from Z = -40 to 760.
        for (int i = -6; i <= 6; i++)
            Place(track, "line", new(0.18f, 0.004f, Side / 2), new(i * Lane + Lane / 2, 0.001f, Side / 4 - 40), Surface.Line, isSolid: false);
        for (int i = 0; i < 14; i++)
            Place(track, "distance", new(Lane * 12, 0.004f, 0.3f), new(0, 0.001f, i * 50), Surface.Line, isSolid: false);
    }

    static void AddCones(SceneObject track, Vector3 from)
    {
        for (int i = 0; i < 14; i++)
        {
            // Cones stand 18 m apart. The body makes them fall over when hit; the other blocks
            // have none and stay put.
            var cone = Place(track, "cone", new(0.3f, 0.7f, 0.3f), from + new Vector3(0, 0.35f, i * 18), Surface.SignalGlow);
            cone.Add<Rigidbody>().Mass = 4;
        }
    }

    /// <summary>Everything that stands by the roads of the island, to drive through.</summary>
    static void AddProps(SceneObject track, Vector3 from)
    {
        string[] kinds = [.. PropModel.Names];
        // Three columns 1.6 m apart, a step of 4 m ahead from one to the next. The remainder runs
        // through the kinds, and three times their number are made, so each kind appears three
        // times.
        ThingPlace Prop(int i) => new(i % kinds.Length, from + new Vector3(i % 3 * 1.6f - 1.6f, 0, i * 4), i, 0, Vector3.One, new(0.7f));
        PropField.Show(new(kinds, [.. Enumerable.Range(0, kinds.Length * 3).Select(Prop)]), new SceneObject("props", track));
    }

    static void AddKerbs(SceneObject track, Vector3 from)
    {
        // Middle and thickness grow together so that the underside stays 2 cm in the ground while
        // the top rises: 2 cm for the first kerb, 4 for the second, 12 for the sixth.
        for (int i = 0; i < 6; i++) Place(track, "kerb", new(Lane, 0.04f + 0.02f * i, 0.6f), from + new Vector3(0, 0.01f * i, i * 25), Surface.RaceKerb);
        // The boxes are half sunk, leaving ridges 2.5 cm high every 90 cm.
        for (int i = 0; i < 40; i++) Place(track, "washboard", new(Lane, 0.05f, 0.35f), from + new Vector3(0, 0, 180 + i * 0.9f), Surface.RaceKerb);
    }

    static void AddRamps(SceneObject track, Vector3 from)
    {
        for (int i = 0; i < 3; i++)
        {
            // Slopes of 6, 10 and 14 degrees, with lips at about 1.5, 2.4 and 3.4 m.
            float slope = 6 + 4 * i, length = 14;
            // Half the height that the slope gains. The 0.5 / cosine taken off below is the
            // upright distance from the middle of a tilted box, 1 m thick, to its upper face, so
            // that face meets the plain without a step.
            float rise = MathF.Sin(slope * Maths.Radians) * length / 2;
            Place(track, "ramp", new(Lane, 1, length),
                from + new Vector3(0, rise - 0.5f / MathF.Cos(slope * Maths.Radians), i * 140), Surface.Concrete, -slope);
        }
    }

    /// <summary>Up, a flat top, and down again.</summary>
    static void AddHill(SceneObject track, Vector3 foot)
    {
        const float Length = 60, Width = 24, Top = 20;
        // With 15 degrees and 60 m of slope, the hill is about 15.5 m high and either side covers
        // about 58 m of ground.
        float cosine = MathF.Cos(HillSlope * Maths.Radians), height = MathF.Sin(HillSlope * Maths.Radians) * Length, across = cosine * Length;
        var half = new Vector3(0, height / 2 - 0.5f / cosine, across / 2);
        Place(track, "uphill", new(Width, 1, Length), foot + half, Surface.Asphalt, -HillSlope);
        Place(track, "top", new(Width, 1, Top), foot + new Vector3(0, height - 0.5f, across + Top / 2), Surface.Asphalt);
        // Mirrors the way up: the same height with the opposite pitch, its middle beyond the whole
        // way up, the top and half of the way down.
        Place(track, "downhill", new(Width, 1, Length), foot + half with { Z = across * 1.5f + Top }, Surface.Asphalt, HillSlope);
    }
}
