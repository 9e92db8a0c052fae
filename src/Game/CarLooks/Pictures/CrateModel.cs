/*
 * Builds the crate from code as a small tree of objects: the case, a hinge that carries the lid, a
 * contact shadow and, if the lid is open, a glowing slab with two lamps. Case and lid are each
 * collected in a Blocks and share one paint material, while their steel, rubber and cloth get
 * their colours from vertex tints. The crate's origin is in the middle of the case's floor, with
 * the front towards +Z.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using SkiaSharp;

namespace Kestrava.Game.CarLooks.Pictures;

/// <summary>A transport case as tall as a car. Its colour shows how good it is; the light from inside shows what it contains.</summary>
public static class CrateModel
{
    const float Width = 2.3f, Height = 1.12f, Depth = 1.45f, Lid = 0.26f, Edge = 0.085f; // metres

    static readonly Vector4 steel = new(0.10f, 0.11f, 0.14f, 1), corner = new(0.62f, 0.64f, 0.70f, 1), catches = new(0.55f, 0.57f, 0.60f,
        1),
        white = new(0.86f, 0.88f, 0.92f, 1), rubber = new(0.020f, 0.022f, 0.032f, 1), lining = new(0.30f, 0.30f, 0.34f, 1);

    public static readonly Vector4 Roadside = new(0.07f, 0.37f, 0.17f, 1), Junkyard = new(0.46f, 0.27f, 0.12f, 1), Tuner = new(0.03f, 0.20f, 0.46f, 1),
        Focused = new(0.66f, 0.68f, 0.72f, 1), Exotic = new(0.36f, 0.055f, 0.44f, 1);

    /// <param name="opening">degrees that the lid stands open</param>
    /// <param name="light">the colour that comes out</param>
    public static SceneObject Build(Vector4 paint, float opening = 0, SKColor light = default, float strength = 1)
    {
        var crate = new SceneObject("Crate");
        var coat = Paint(paint);
        var body = new Blocks();
        AddBox(body, new(Width, Height, Depth), new(0, Height / 2, 0), outerEnd: -1);
        // The dashes are centred at x = -0.52, 0 and 0.52; each is 0.34 long, which leaves gaps of
        // 0.18.
        for (int i = 0; i < 3; i++) // a lane line runs round it
            body.Add(new(0.34f, 0.09f, 0.012f), new((i - 1) * 0.52f, Height * 0.505f, Depth / 2 + 0.012f), white, Surface.Painted);
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            float x = side * Width * 0.31f;
            body.Add(new(0.17f, 0.15f, 0.035f), new(x, Height - 0.13f, Depth / 2 + 0.03f), steel * 2.2f, Surface.Steel); // holds a catch
            body.Add(new(0.05f, 0.07f, 0.46f), new(side * (Width / 2 + 0.05f), Height * 0.62f, 0), steel * 1.6f, Surface.Steel); // grip
            // Reaches down to y = -0.07, a little lower than the corner balls at -0.06, so the
            // crate stands on its feet.
            body.Add(new(0.34f, 0.10f, Depth * 0.9f), new(x, -0.02f, 0), rubber, Surface.Rubber); // foot
        }
        body.Build(crate, "Case", coat);

        var hinge = new SceneObject("Lid", crate);
        // The pivot is the upper rear edge of the case. The lid's pieces are therefore shifted
        // forward by half the depth, and turning the hinge lifts their front.
        hinge.Transform.SetLocalPose(new(0, Height + 0.012f, -Depth / 2), Maths.Euler(-opening, 0, 0));
        var lid = new Blocks();
        AddBox(lid, new(Width + 0.04f, Lid, Depth + 0.04f), new(0, Lid / 2, Depth / 2), outerEnd: 1);
        lid.Add(new(Width - 0.16f, 0.02f, Depth - 0.16f), new(0, -0.012f, Depth / 2), lining, Surface.Cloth);
        // At the same x as the holders on the case, and low enough to bridge the seam when closed;
        // as part of the lid, the catches swing up with it.
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            lid.Add(new(0.11f, 0.27f, 0.045f), new(side * Width * 0.31f, 0.03f, Depth + 0.055f), catches, Surface.Steel);
        lid.Build(hinge, "Lid", coat);
        crate.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (Width / 2 + 0.1f, Depth / 2 + 0.1f));
        if (opening > 0) AddLight(crate, opening, light, strength);
        return crate;
    }

    static Material Paint(Vector4 color)
    {
        // A new material for each crate, so that setting its colour leaves other crates alone.
        var paint = new Material(Shader.CarPaint, "Crate");
        paint.SetColor("_BaseColor", color);
        paint.SetFloat("_Metallic", 0.25f);
        paint.SetFloat("_Smoothness", 0.86f);
        paint.SetFloat("_ClearCoatStrength", 0.9f);
        paint.SetFloat("_MicroflakeStrength", 0.2f);
        return paint;
    }

    /// <summary>Painted panels, held by steel edges.</summary>
    static void AddBox(Blocks parts, Vector3 size, Vector3 middle, int outerEnd)
    {
        // White, because the colour comes from the coat that Build puts on this surface.
        parts.Add(size, middle, Vector4.One, Surface.Paint);
        // All three are full extents, halved below. The bars stand out 0.025 beyond the panels:
        // for a width of 2.3, outer is 2.35 and edge 2.265, so a bar's centre is at 1.1325 and its
        // outer face at 1.175.
        Vector3 outer = size + new Vector3(0.05f), edge = outer - new Vector3(Edge), ball = size - new Vector3(0.10f);
        foreach (int a in (ReadOnlySpan<int>)[-1, 1])
            foreach (int b in (ReadOnlySpan<int>)[-1, 1])
            {
                parts.Add(new(outer.X, Edge, Edge), middle + new Vector3(0, a * edge.Y, b * edge.Z) / 2, steel, Surface.Steel);
                parts.Add(new(Edge, outer.Y, Edge), middle + new Vector3(a * edge.X, 0, b * edge.Z) / 2, steel, Surface.Steel);
                parts.Add(new(Edge, Edge, outer.Z), middle + new Vector3(a * edge.X, b * edge.Y, 0) / 2, steel, Surface.Steel);
                // Only at the end given by outerEnd, below for the case and on top for the lid, so
                // that no balls meet at the seam.
                parts.AddBall(0.11f, middle + new Vector3(a * ball.X, outerEnd * ball.Y, b * ball.Z) / 2, corner, Surface.RimMetal);
            }
    }

    static void AddLight(SceneObject crate, float opening, SKColor light, float strength)
    {
        var color = new Vector3(Linear(light.Red), Linear(light.Green), Linear(light.Blue));
        // Scales the brightest channel to 1, so that dark colours shine as strongly as bright
        // ones, then mixes in 12% white: pure red becomes (1, 0.12, 0.12). The floor of 0.05
        // prevents a division by zero for black, which ends as a weak grey of 0.12.
        color = Vector3.Lerp(color / MathF.Max(0.05f, MathF.Max(color.X, MathF.Max(color.Y, color.Z))), Vector3.One, 0.12f);
        var glow = new Blocks();
        // Blocks caps the tint at 1, so for a full colour the slab gets no brighter above a
        // strength of 2; the lamps still do.
        glow.Add(new(Width - 0.2f, 0.02f, Depth - 0.2f), new(0, Height + 0.01f, 0), new(color * 0.5f * strength, 1), Surface.HeadGlow);
        glow.Build(crate, "Glow");
        // Dims the lamp that shines into the lid while the gap is small: 0.8 at 20 degrees, and
        // full from 40 degrees on.
        float reach = MathF.Min(1, 0.6f + opening / 100);
        Shine(new(0, Height + 0.14f, Depth * 0.42f), new(0, -0.35f, 1), 5 * strength, 150);
        Shine(new(0, Height - 0.75f, 0.1f), new(0, 1, -0.2f), 7 * strength * reach, 120); // from the bottom, so that it fills the lid

        void Shine(Vector3 from, Vector3 towards, float bright, float angle)
        {
            var lamp = new SceneObject("Light", crate);
            lamp.Transform.SetLocalPose(from, Maths.LookRotation(towards));
            lamp.Add<Lamp>(beam => (beam.Color, beam.Strength, beam.Range, beam.Angle, beam.Falloff) = (color, bright, 14, angle, 0.12f));
        }
    }

    /// <summary>
    /// Approximates the decoding of sRGB with a plain power: 128 gives about 0.22.
    /// </summary>
    static float Linear(byte channel) => MathF.Pow(channel / 255f, 2.2f);
}
