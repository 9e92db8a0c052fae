/*
 * Fixes the memory layout of the values that shaders read through the uniform block, so the order
 * and size of the fields must match frame.glsl. All fields consist of whole 16-byte vectors, which
 * leaves no padding between them.
 */
using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>The uniform block "Frame" of frame.glsl, field by field.</summary>
[StructLayout(LayoutKind.Sequential)]
struct FrameBlock
{
    /// <summary>
    /// Also part of the layout: each array of cars takes 32 × 16 = 512 bytes, and another number
    /// would move BehindRight and what follows it.
    /// </summary>
    public const int MostCars = 32;

    [InlineArray(6)]
    public struct Six { Vector4 first; }

    [InlineArray(4)]
    public struct FourMatrices { Matrix4x4 first; }

    [InlineArray(MostCars)]
    public struct Cars { Vector4 first; }

    public Matrix4x4 ViewProjection, OldViewProjection;
    public Vector4 EyeAndTime, ForwardAndNight, SunAndRain, SunColorAndFog, ZenithAndSea, HorizonAndWarmth, GlowAndClouds, GroundAndRoad;
    public Six Skylight;
    public FourMatrices Cascades;
    public Vector4 CascadeEnds, CascadeTexels, Tiling, Origin, Picture;
    public Cars CarAt, CarSize;
    public Vector4 BehindRight, BehindUp, BehindForward, Sight;
}
