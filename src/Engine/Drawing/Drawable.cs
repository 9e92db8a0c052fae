using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>Something that cameras see. It shows while it is enabled, its object is active, and nobody forces it off.</summary>
public abstract class Drawable : Component
{
    internal static readonly List<Drawable> Shown = [];
    int slot = -1;

    /// <summary>
    /// One for each sub-mesh, in their order; where one is missing, nothing is drawn. Change the list in place or replace it.
    /// </summary>
    public Material?[] Materials = [];

    /// <summary>Hides it without touching <see cref="Component.IsEnabled"/>, for whoever does not own that switch.</summary>
    public bool ForceOff;

    public bool CastsShadows = true;

    /// <summary>Only paint and chrome see it: the soft lamps of a studio, which would spoil the picture itself.</summary>
    public bool OnlyMirrored;

    /// <summary>Multiplies the colour of surfaces that take one, such as plaster and paint. Linear; alpha is free for the shader.</summary>
    public Vector4 Tint = Vector4.One;

    /// <summary>
    /// How much of it shows while one level of detail gives way to another: 1 all, 0 nothing. Two drawables with s and s − 1 share the pixels.
    /// <see cref="LevelsOfDetail"/> sets it, or whoever chooses levels by rules of his own.
    /// </summary>
    public float Share = 1;

    /// <summary>Free for the shader. People close their eyes with the first and look with the others.</summary>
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

    /// <summary>The box around it in the world.</summary>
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

    /// <summary>Hands over what the view must draw.</summary>
    internal abstract void Collect(View view);
}
