using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// Base class of everything that cameras draw. It is visible while it is enabled, its object is active, and <see cref="ForceOff"/> is not set.
/// </summary>
public abstract class Drawable : Component
{
    internal static readonly List<Drawable> Shown = [];
    int slot = -1;

    /// <summary>One for each sub-mesh, in their order; a sub-mesh without material is not drawn. The array may be changed in place or replaced.</summary>
    public Material?[] Materials = [];

    /// <summary>Hides it without touching <see cref="Component.IsEnabled"/>, for code that does not control that switch.</summary>
    public bool ForceOff;

    public bool CastsShadows = true;

    /// <summary>Only visible in reflections on paint and chrome, such as the soft lamps of a studio, which would spoil the picture itself.</summary>
    public bool OnlyMirrored;

    /// <summary>Multiplies the colour of surfaces that take one, such as plaster and paint. Linear; alpha is free for the shader.</summary>
    public Vector4 Tint = Vector4.One;

    /// <summary>
    /// How much of it is visible during a transition between levels of detail: 1 all, 0 nothing. Two drawables with s and s − 1 share the pixels. Set by
    /// <see cref="LevelsOfDetail"/>, or by code that chooses levels itself.
    /// </summary>
    public float Share = 1;

    /// <summary>Free for the shader. For people, X closes the eyes, and Y and Z turn them.</summary>
    public Vector3 Numbers;

    public Material? Material
    {
        get => Materials.Length > 0 ? Materials[0] : null;
        set
        {
            if (Materials.Length == 0) Materials = new Material?[1];
            Materials[0] = value;
        }
    }

    /// <summary>The bounding box in the world.</summary>
    public abstract Box Bounds { get; }

    public bool IsShown => slot >= 0 && !ForceOff;

    protected internal override void Enabled()
    {
        if (slot >= 0) return;
        slot = Shown.Count;
        Shown.Add(this);
    }

    protected internal override void Disabled()
    {
        if (slot < 0) return;
        var last = Shown[^1];
        Shown[slot] = last;
        last.slot = slot;
        Shown.RemoveAt(Shown.Count - 1);
        slot = -1;
    }

    internal static void Reset()
    {
        foreach (var drawable in Shown) drawable.slot = -1;
        Shown.Clear();
    }

    /// <summary>Adds to the view what it must draw.</summary>
    internal abstract void Collect(View view);
}
