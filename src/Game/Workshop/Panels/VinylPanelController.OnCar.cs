using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Liveries;
using Kestrava.Game.Workshop.Decals;

namespace Kestrava.Game.Workshop.Panels;

// Taps on the car itself, and the frames around the selected decals.
public sealed partial class VinylPanelController
{
    static readonly Vector2 fromCorner = new(VinylPainter.HalfSide); // decal positions are relative to the middle of the livery, sheets to its corner

    Vector2? pressedAt; // where the press began; null if that was on a panel, or if it has become a drag
    bool wasDown;

    protected override void Frame()
    {
        const int MostFrames = 6; // larger groups get one frame around all decals on this side
        FollowTaps();
        if (Focus.Reaches(Object) && !Devices.IsTyping && Devices.Typed.Any(IsUndo)) scene.Undo();
        handles.Awaited = source.Chosen == 0 && scene.AwaitedPlace is { } place && scene.TryFindPoint(place, out var point) ? point : null;
        int[] chosen = [.. scene.SelectedIndices];
        handles.Edge = chosen.Length > MostFrames ? FrameOfSide(chosen) : chosen.Length > 0 ? FrameOf(scene.selectedVinylIndex) : [];
        handles.Others = chosen.Length is > 1 and <= MostFrames ? [.. chosen.Where(index => index != scene.selectedVinylIndex).Select(FrameOf)] : [];
    }

    static bool IsUndo(Keystroke stroke) => stroke.WithCtrl && Keycaps.ByLetter(stroke.Key) == Key.Z;

    void FollowTaps()
    {
        const float Still = 8; // pixels; a longer movement is a drag, which turns the view
        bool isDown = Devices.IsHeld(MouseButton.Left) || Devices.Touches.Count > 0;
        var pointer = Devices.Touches.Count > 0 ? Devices.Touches[0].Position : Devices.MousePosition;
        if (isDown && !wasDown) pressedAt = Canvases.IsOver(pointer) || !Focus.IsOnTop(Object) ? null : pointer; // not while a panel or dialog covers the car
        if (pressedAt is { } from && isDown && Vector2.Distance(from, pointer) > Still) pressedAt = null;
        if (!isDown && wasDown && pressedAt is { } at) Tap(new(at.X / Display.Size.X, 1 - at.Y / Display.Size.Y));
        wasDown = isDown;
    }

    /// <summary>Moves an unpaid decal to the tapped place, or selects the decal there. A tap on bare paint marks the place for the next decal.</summary>
    void Tap(Vector2 viewport)
    {
        if (!scene.HitTestUVPosition(viewport, out var place)) return;
        if (scene.HasSelection && !scene.IsAnySelectedVinylCommitted) scene.MoveSelectedTo(place);
        else if (scene.FindVinylAt(place, isFrameEnough: true) is >= 0 and var index) OnUsedVinylSelected(index);
        else if (!isGroupModeActive && !isPlate && !IsInWork) // a decal that is being edited stays selected
        {
            if (scene.HasSelection) Deselect();
            scene.AwaitedPlace = place;
        }
    }

    Vector3[] FrameOf(int index)
    {
        var decal = scene.GetVinylDataAtIndex(index)!;
        return FrameOf(MiddleOf(decal), VinylPainter.HalfSizeOf(decal), decal.rotation);
    }

    /// <summary>One frame around all grouped decals on the same side of the car as the selected one.</summary>
    Vector3[] FrameOfSide(int[] chosen)
    {
        var side = scene.SideOf(MiddleOf(scene.GetVinylDataAtIndex(scene.selectedVinylIndex)!));
        Vector2 low = new(float.MaxValue), high = new(float.MinValue);
        foreach (int index in chosen)
        {
            var decal = scene.GetVinylDataAtIndex(index)!;
            var middle = MiddleOf(decal);
            if (scene.SideOf(middle) != side) continue;
            var half = Vector2.Abs(decal.scale) / 2;
            (low, high) = (Vector2.Min(low, middle - half), Vector2.Max(high, middle + half));
        }
        return FrameOf((low + high) / 2, (high - low) / 2, 0);
    }

    static Vector2 MiddleOf(VinylDecalData decal) => new(decal.position.X, decal.position.Y);

    Vector3[] FrameOf(Vector2 middle, Vector2 half, float rotation)
    {
        const float Margin = 0.03f, Inside = 0.01f; // metres
        half += new Vector2(Margin);
        var (sin, cos) = MathF.SinCos(rotation * MathF.PI / 180);
        var (low, high) = scene.target == VinylTarget.CarBody ? PaintSheets.Frame(scene.SideOf(middle)) : (new(float.MinValue), new(float.MaxValue));
        (low, high) = (low - fromCorner + new Vector2(Inside), high - fromCorner - new Vector2(Inside));
        scene.TryFindPoint(middle, out var point);
        Vector3? first = null; // keeps the frame from jumping between a spoiler and the body below
        return DecalHandles.FrameOf(at =>
        {
            at *= half;
            var place = middle + new Vector2(at.X * cos - at.Y * sin, at.X * sin + at.Y * cos);
            if (!scene.TryFindPoint(Vector2.Clamp(place, low, high), out var found, first)) return null;
            first ??= found;
            return found;
        }, point);
    }
}
