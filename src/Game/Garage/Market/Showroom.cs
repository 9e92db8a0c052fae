/*
 * Builds a dim room with a wall behind it and one podium for each offer, carrying a car and its
 * price tag. Build makes the sky, the room and the soft lamps once, then hands each offer to
 * AddPodium, which sets the car down and has AddSpot aim two lamps at it. Step and rim both come
 * from Disc, which makes a new mesh on each call.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes;
using Kestrava.Game.Social;
using Surface = Kestrava.Engine.Drawing.Surface;

namespace Kestrava.Game.Garage.Market;

/// <summary>Three cars on lit podiums, each with its price over it. A tap on the price asks whether to buy.</summary>
public static class Showroom
{
    const float Radius = 3.1f, Height = 0.22f; // metres

    static readonly Vector4 wall = new(0.10f, 0.11f, 0.19f, 1), step = new(0.05f, 0.055f, 0.085f, 1), glow = new(0.030f, 0.038f, 0.085f, 1);

    public static void Build(params (string Car, string Price)[] offers)
    {
        var light = Daylight.At(height: 40, compass: 180) with
        {
            Sun = Vector3.Zero, Zenith = new(0.045f, 0.050f, 0.085f), Horizon = new(0.050f, 0.055f, 0.095f), Glow = Vector3.Zero,
            Ground = new(0.030f, 0.030f, 0.045f), Clouds = 0, Fog = 0, Exposure = 1.15f, Night = 0.4f, Bloom = 0.08f,
        };
        new SceneObject("Light").Add<Sky>(sky => (sky.OwnLight, sky.SeaLevel) = (light, -100));
        var room = new Blocks();
        room.Add(new(60, 0.1f, 40), new(0, -0.05f, 6), new(0.85f, 0, 0, 1), Surface.Asphalt);
        room.Add(new(60, 9, 0.2f), new(0, 4.5f, -9), wall, Surface.Plaster);
        for (float x = -27.6f; x < 30; x += 2.4f) // lines of light along the wall
            room.Add(new(0.05f, 3.4f + 1.4f * MathF.Abs(MathF.Sin(x * 0.21f)), 0.05f), new(x, 2.2f, -8.8f), glow, Surface.HeadGlow);
        room.Build(null, "Room");
        SoftLamps.Build().Get<ReflectionProbe>()!.Intensity = 0.7f;
        // The row is centred on x = 0: three offers stand at -6.1, 0 and 6.1. Steps are 6.2 wide
        // and would overlap at that spacing; moving every other one back by 3.6 puts neighbours
        // about 7.1 apart. Without offers the room stays empty.
        for (int i = 0; i < offers.Length; i++)
            AddPodium(new((i - (offers.Length - 1) / 2f) * 6.1f, 0, i % 2 == 0 ? -3.6f : 0), offers[i].Car, offers[i].Price);
    }

    static void AddPodium(Vector3 place, string id, string price)
    {
        var podium = new SceneObject("Podium");
        podium.Transform.Position = place;
        podium.Add<MeshRenderer>().Mesh = Disc(Radius, Height, step, Surface.Painted);
        var rim = new SceneObject("Rim", podium);
        // Reaches 0.05 past the step and ends below its top, so only a thin ring shows around the
        // foot.
        rim.Transform.LocalPosition = new(0, 0.02f, 0);
        rim.Add<MeshRenderer>().Mesh = Disc(Radius + 0.05f, 0.035f, new(0.32f, 0.36f, 0.62f, 1), Surface.HeadGlow);
        var car = ShowCar.Build(id);
        // The car is no child of the podium, so its pose needs both the place and the step's
        // height.
        car.Transform.SetPose(place + new Vector3(0, Height, 0), Maths.Euler(0, -38, 0));
        WorldTags.AddTag(car, TagKind.Price, price, 1.95f);
        AddSpot(podium, new(-3, 5, 4.5f), new(1, 0.95f, 0.9f), 9);
        AddSpot(podium, new(3.2f, 4.6f, -3), new(0.55f, 0.66f, 1), 7);
    }

    static void AddSpot(SceneObject podium, Vector3 from, Vector3 color, float strength)
    {
        var lamp = new SceneObject("Spot", podium);
        // Both points are relative to the podium. From (-3, 5, 4.5) the beam points along (3,
        // -4.5, -4.5), about 7 long and within the range of 12.
        lamp.Transform.SetLocalPose(from, Maths.LookRotation(new Vector3(0, 0.5f, 0) - from));
        lamp.Add<Lamp>(beam => (beam.Color, beam.Strength, beam.Range, beam.Angle) = (color, strength, 12, 62));
    }

    /// <summary>A flat round step that stands on the ground.</summary>
    static Mesh Disc(float radius, float height, Vector4 color, Surface surface)
    {
        const int Sides = 64;
        var vertices = new List<Vertex>();
        var indices = new List<uint>();
        uint tint = Vertex.Pack(color);
        for (int i = 0; i < Sides; i++)
        {
            // On the last side i + 1 is 64, a full turn, which closes the ring.
            Vector3 a = On(i), b = On(i + 1), up = new(0, height, 0);
            Face(Vector3.Normalize(a + b), a, a + up, b + up, b);
            // Face needs four corners, so the centre is given twice and the second triangle has no
            // area.
            Face(Vector3.UnitY, up, b + up, a + up, up);
        }
        var mesh = new Mesh { Name = "Disc", Vertices = [.. vertices], Indices = [.. indices] };
        mesh.MeasureBounds();
        return mesh.SplitBySurface();

        Vector3 On(int i) => new(MathF.Cos(i * MathF.Tau / Sides) * radius, 0, MathF.Sin(i * MathF.Tau / Sides) * radius);

        void Face(Vector3 normal, params Vector3[] corners)
        {
            uint first = (uint)vertices.Count;
            foreach (var corner in corners)
                vertices.Add(new() { Position = corner, Normal = normal, Uv = new(corner.X, corner.Z), Tint = tint,
                    Surface = (int)surface });
            // Both windings share the corners and their normal, so a face shows from either side.
            uint[] front = [0, 1, 2, 0, 2, 3], back = [0, 2, 1, 0, 3, 2];
            indices.AddRange(front.Concat(back).Select(index => first + index));
        }
    }
}
