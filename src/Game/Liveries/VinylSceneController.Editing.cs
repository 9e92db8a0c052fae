using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Liveries;

// Moving, rotating and resizing the selected decal by hand. The rest of its group is transformed with it.
public sealed partial class VinylSceneController
{
    enum Gesture { None, Move, Rotate, Scale }

    const float Smallest = 0.005f, Largest = 10;

    Gesture gesture;
    Vector2 grip;                       // from the decal's middle to the pointer when the gesture began; on the screen, or along the decal's sides
    VinylDecalData[] before = [];       // the selected decals when the gesture began
    VinylRuntimeEntry[] pulled = [];

    public bool IsInteracting => gesture != Gesture.None;

    static Vector2 Pointer => Pointers.Position / Display.Size;

    /// <summary>In viewport coordinates, where 0, 0 is the lower left corner.</summary>
    static Vector2 PointerInView => Pointer with { Y = 1 - Pointer.Y };

    public void OnMoveButtonDown() => Begin(Gesture.Move);
    public void OnRotateButtonDown() => Begin(Gesture.Rotate);
    public void OnScaleButtonDown() => Begin(Gesture.Scale);

    void Begin(Gesture wanted)
    {
        if (!HasSelection || Selected.data is not { } decal) return;
        gesture = wanted;
        pulled = [Selected, .. SelectedEntries.Where(entry => entry != Selected)];
        before = [.. pulled.Select(static entry => entry.data.Clone())];
        grip = wanted switch
        {
            Gesture.Scale => AlongSides(decal),
            _ => FromMiddle(decal),
        };
    }

    public void EndGesture()
    {
        if (!IsInteracting) return;
        gesture = Gesture.None;
        Change();
    }

    static Vector2 Middle(VinylDecalData decal) => new(decal.position.X, decal.position.Y);

    /// <summary>From the decal to the pointer, in pixels on the screen, y up.</summary>
    Vector2 FromMiddle(VinylDecalData decal)
    {
        var camera = Camera.Main;
        if (camera == null || !TryFindPoint(Middle(decal), out var point)) return Vector2.Zero;
        return PointerInView * Display.Size - Seen(camera, point);
    }

    static Vector2 Seen(Camera camera, Vector3 point)
    {
        var seen = camera.WorldToViewport(point);
        return new Vector2(seen.X, seen.Y) * Display.Size;
    }

    /// <summary>From the decal to the pointer along the decal's width and height, in metres on the car.</summary>
    Vector2 AlongSides(VinylDecalData decal)
    {
        const float Step = 0.04f, Edgewise = 1e-3f; // metres; pixels²
        var (finger, camera) = (FromMiddle(decal), Camera.Main);
        var (sin, cos) = MathF.SinCos(decal.rotation / Maths.Degrees);
        if (camera == null || !TryFindPoint(Middle(decal), out var middle) || !TryFindPoint(Middle(decal) + new Vector2(cos, sin) * Step, out var right, middle)
            || !TryFindPoint(Middle(decal) + new Vector2(-sin, cos) * Step, out var above, middle)) return finger;
        Vector2 across = Seen(camera, right) - Seen(camera, middle), up = Seen(camera, above) - Seen(camera, middle);
        float area = across.X * up.Y - across.Y * up.X;
        return MathF.Abs(area) < Edgewise ? finger : new Vector2(finger.X * up.Y - finger.Y * up.X, across.X * finger.Y - across.Y * finger.X) * Step / area;
    }

    protected override void Frame()
    {
        if (!IsInteracting || carManager == null) return;
        if (gesture == Gesture.Move)
        {
            if (HitTestUVPosition(PointerInView - grip / Display.Size, out var place)) Shift(place - Middle(before[0]));
            return;
        }
        if (gesture == Gesture.Scale)
        {
            var reach = Vector2.Abs(AlongSides(before[0]) / grip);
            if (grip.X != 0 && grip.Y != 0) Grow(Eased(reach.X), Eased(reach.Y));
            return;
        }
        var now = FromMiddle(before[0]);
        if (grip.LengthSquared() >= 1 && now.LengthSquared() >= 1) Turn(MathF.Atan2(now.Y, now.X) - MathF.Atan2(grip.Y, grip.X));
    }

    void Shift(Vector2 by)
    {
        for (int i = 0; i < pulled.Length; i++) pulled[i].data.position = before[i].position + new Vector3(by, 0);
        BakeVinyls();
    }

    public void MoveSelectedTo(Vector2 place)
    {
        if (!HasSelection) return;
        var by = new Vector3(place - Middle(Selected.data), 0);
        foreach (var entry in SelectedEntries) entry.data.position += by;
        Change();
    }

    /// <param name="angle">in radians, counterclockwise</param>
    void Turn(float angle)
    {
        var (sin, cos) = MathF.SinCos(angle);
        for (int i = 0; i < pulled.Length; i++)
        {
            var away = Middle(before[i]) - Middle(before[0]);
            var place = Middle(before[0]) + new Vector2(away.X * cos - away.Y * sin, away.X * sin + away.Y * cos);
            pulled[i].data.position = new(place, before[i].position.Z);
            pulled[i].data.rotation = Maths.Repeat(before[i].rotation + angle * Maths.Degrees, 360);
        }
        BakeVinyls();
    }

    /// <summary>Makes the size change more slowly than the pointer moves, so that it can be set precisely.</summary>
    static float Eased(float reach) => MathF.Pow(reach, reach < 1 ? 0.3f : 0.6f);

    /// <summary>Resizes in both directions with the pointer. A drag along the diagonal keeps the proportions.</summary>
    void Grow(float across, float up)
    {
        const float Diagonal = 1.08f;
        if (across < up * Diagonal && up < across * Diagonal) across = up = MathF.Sqrt(across * up);
        var size = before[0].scale;
        var times = new Vector2(Sized(size.X, across), Sized(size.Y, up)) / size;
        for (int i = 0; i < pulled.Length; i++)
        {
            pulled[i].data.scale = before[i].scale * times;
            pulled[i].data.position = new(Middle(before[0]) + (Middle(before[i]) - Middle(before[0])) * times, before[i].position.Z);
        }
        BakeVinyls();

        static float Sized(float scale, float times) => MathF.CopySign(Math.Clamp(MathF.Abs(scale) * times, Smallest, Largest), scale);
    }

    // ---- flipping and layer order

    public void OnFlipHorizontal() => Flip(new(-1, 1));
    public void OnFlipVertical() => Flip(new(1, -1));
    public bool IsFlippedHorizontal => HasSelection && Selected.data.scale.X < 0;
    public bool IsFlippedVertical => HasSelection && Selected.data.scale.Y < 0;

    /// <summary>A single decal is flipped in place. A group becomes its mirror image, rotations included, as needed for the other side of the car.</summary>
    void Flip(Vector2 way)
    {
        if (!HasSelection) return;
        var middle = Middle(Selected.data);
        bool isGroup = selectedGroupIndices.Count > 1;
        foreach (var entry in SelectedEntries)
        {
            entry.data.scale *= way;
            entry.data.position = new(middle + (Middle(entry.data) - middle) * way, entry.data.position.Z);
            if (isGroup) entry.data.rotation = Maths.Repeat(-entry.data.rotation, 360);
        }
        Change();
    }

    public void OnSwapForward() => SwapVinylLayers(selectedVinylIndex, selectedVinylIndex + 1);
    public void OnSwapBackward() => SwapVinylLayers(selectedVinylIndex, selectedVinylIndex - 1);

    void SwapVinylLayers(int from, int to)
    {
        if (!IsValid(from) || !IsValid(to)) return;
        (vinylEntries[from], vinylEntries[to]) = (vinylEntries[to], vinylEntries[from]);
        for (int i = 0; i < selectedGroupIndices.Count; i++)
            selectedGroupIndices[i] = selectedGroupIndices[i] == from ? to : selectedGroupIndices[i] == to ? from : selectedGroupIndices[i];
        selectedVinylIndex = to;
        Change();
    }

    // ---- colour and text

    /// <summary>Changes the data of the selected decal and repaints the livery.</summary>
    public void EditSelected(Action<VinylDecalData> edit)
    {
        if (!HasSelection) return;
        edit(Selected.data);
        BakeVinyls();
    }

    public static string[] GetAvailableFontNames() => VinylPainter.Fonts;
}
