using System.Numerics;
using Kestrava.Engine.Objects;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>All interface trees: their layout, drawing and input.</summary>
public static class Canvases
{
    static readonly List<Canvas> all = [];
    static Pen? pen; // reused in every frame

    /// <summary>In drawing order.</summary>
    internal static IReadOnlyList<Canvas> All => all;

    /// <summary>For pictures of the world without the interface.</summary>
    public static bool AreHidden { get; set; }

    /// <summary>Increases with every layout, so that each size is measured only once in it.</summary>
    internal static long LayoutPass { get; private set; }

    internal static void Add(Canvas canvas)
    {
        int at = all.FindIndex(other => other.Order > canvas.Order);
        all.Insert(at < 0 ? all.Count : at, canvas);
    }

    internal static void Remove(Canvas canvas) => all.Remove(canvas);

    /// <summary>Whether a place on the screen, in pixels, belongs to a button, a panel or anything else that catches the pointer.</summary>
    public static bool IsOver(Vector2 position) => Pointers.Find(position) != null;

    /// <summary>The element that a pointer would meet at a place on the screen, in pixels.</summary>
    public static SceneObject? Under(Vector2 position) => Pointers.Find(position);

    internal static void RaisePointerEvents()
    {
        Pointers.Update();
        try
        {
            Focus.Update();
        }
        catch (Exception fault) // from a button; Pointers catches its own
        {
            Log.Fault(null, fault);
        }
    }

    /// <summary>Updates all positions and sizes. It runs before each drawing; code that needs the result earlier calls it.</summary>
    public static void Layout()
    {
        LayoutPass++;
        foreach (var canvas in all) canvas.Layout();
        WorldCanvas.LayoutAll();
    }

    /// <summary>Draws everything as it was last laid out. The target can also be a picture.</summary>
    public static void Draw(SKCanvas target, Backdrop? backdrop = null)
    {
        if (pen is null || !ReferenceEquals(pen.Canvas, target) || pen.Scale != Display.Scale || pen.Backdrop != backdrop)
            pen = new(target, Display.Scale, backdrop);
        var screen = new SKRect(0, 0, Display.Size.X, Display.Size.Y);
        if (!AreHidden)
            foreach (var canvas in all) Draw(canvas.Area, pen, screen, 1);
        target.ResetMatrix();
    }

    /// <summary>Reports every text on the screen, without its tags, and the pixel in its middle.</summary>
    public static void Read(Action<string, Vector2> reader)
    {
        using var nowhere = new SKNoDrawCanvas((int)Display.Size.X, (int)Display.Size.Y);
        var blind = new Pen(nowhere, Display.Scale, null) { Reader = reader };
        foreach (var canvas in all) Draw(canvas.Area, blind, SKRect.Create(Display.Size.X, Display.Size.Y), 1);
    }

    internal static void Draw(Area top, SKCanvas target, float scale, SKSize size) => Draw(top, new(target, scale, null), SKRect.Create(size), 1);

    static void Draw(Area area, Pen pen, SKRect visible, float opacity)
    {
        Clip? clip = null;
        Group? group = null;
        bool hasGraphics = false;
        var components = area.Object.Components;
        foreach (var component in components)
        {
            if (!component.IsEnabled) continue;
            if (component is Group foundGroup) group = foundGroup;
            else if (component is Clip foundClip) clip = foundClip;
            else if (component is Graphic) hasGraphics = true;
        }
        if (group != null) opacity = group.IgnoresGroupsAbove ? group.Alpha : opacity * group.Alpha;
        if (opacity <= 0.002f) return;

        if (clip != null)
        {
            visible = SKRect.Intersect(visible, area.BoundsOnScreen);
            if (visible.IsEmpty) return;
            pen.MoveTo(area, opacity);
            pen.BeginClip(clip.Radius);
        }
        if (hasGraphics && area.BoundsOnScreen.IntersectsWith(visible))
        {
            pen.MoveTo(area, opacity);
            for (int i = 0; i < components.Count; i++)
                if (components[i] is Graphic { IsEnabled: true } graphic) graphic.DrawSafely(pen);
        }

        foreach (var element in area.Object.ChildList)
            if (element.IsActiveSelf && element.Get<Area>() is Area child && !child.IsFarAside) Draw(child, pen, visible, opacity);
        if (clip != null) pen.EndClip();
    }

    internal static void Reset()
    {
        AreHidden = false;
        all.Clear();
        WorldCanvas.All.Clear();
        LayoutPass = 0;
        Display.Reset();
        Pointers.Reset();
        Focus.Reset();
    }
}

/// <summary>The world behind the interface, blurred, for glass to show. It covers the whole screen.</summary>
public sealed record Backdrop(SKImage Soft, SKImage Softer);
