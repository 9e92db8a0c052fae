using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Liveries;

// Placing decals, and selecting them: one, or a group that is edited together.
public sealed partial class VinylSceneController
{
    public const float PlateLetters = 3.6f; // units; a plate is 5.5 high
    const float PlateShape = 3.4f; // units

    /// <summary>Where to look for a place for a new decal, as fractions of the screen's width, in order of preference.</summary>
    static readonly float[] across = [0.6f, 0.52f, 0.68f];

    readonly List<int> selectedGroupIndices = [];

    /// <summary>The decal whose handles are shown; −1 for none.</summary>
    public int selectedVinylIndex { get; private set; } = -1;

    public bool HasSelection => IsValid(selectedVinylIndex);
    public IReadOnlyList<int> GetGroupSelectionIndices() => selectedGroupIndices;
    VinylRuntimeEntry Selected => vinylEntries[selectedVinylIndex];

    /// <summary>The selected group, or the one selected decal.</summary>
    public IEnumerable<int> SelectedIndices => selectedGroupIndices.Count > 1 ? selectedGroupIndices : HasSelection ? [selectedVinylIndex] : [];
    IEnumerable<VinylRuntimeEntry> SelectedEntries => SelectedIndices.Select(index => vinylEntries[index]);

    public bool IsAnySelectedVinylCommitted => SelectedEntries.Any(static entry => entry.isCommitted);
    public bool AreAllSelectedVinylsCommitted => HasSelection && SelectedEntries.All(static entry => entry.isCommitted);
    public bool HasMixedCommittedSelection => IsAnySelectedVinylCommitted && !AreAllSelectedVinylsCommitted;

    // ---- placing

    /// <summary>The place on bare paint that the player has tapped; the next decal is put there.</summary>
    public Vector2? AwaitedPlace;

    public Vector2? FindNextPlace() => AwaitedPlace ?? FindDefaultPlacementPosition();

    /// <summary>Adds a decal or replaces the selected one. Returns true if it has replaced one.</summary>
    public bool PlaceVinyl(VinylInfo info, VinylDecalData looks)
    {
        if (HasSelection && (target != VinylTarget.LicensePlate || Selected.data.isText == info.isText)) // on a plate, a shape never replaces text
        {
            ReplaceSelectedVinyl(info, looks);
            return true;
        }
        bool isOnPlate = target == VinylTarget.LicensePlate;
        var decal = looks.Clone();
        (decal.netId, decal.isText) = (info.netId, info.isText);
        decal.scale = new(!isOnPlate ? info.defaultScale : info.isText ? PlateLetters : PlateShape);
        if (AwaitedPlace is { } awaited) decal.position = new(awaited, 0);
        else if (FindDefaultPlacementPosition() is { } place) decal.position = new(place + FindWayOntoSkin(place, VinylPainter.HalfSizeOf(decal)), 0);
        int layer = FindLayer(info.isText);
        vinylEntries.Insert(layer, new(decal, isCommitted: false));
        SelectVinylAtIndex(layer);
        return false;
    }

    /// <summary>New decals go on top, but on a plate shapes go below the text.</summary>
    int FindLayer(bool isText)
    {
        int number = target == VinylTarget.LicensePlate && !isText ? vinylEntries.FindIndex(static entry => entry.data.isText) : -1;
        return number >= 0 ? number : vinylEntries.Count;
    }

    void ReplaceSelectedVinyl(VinylInfo info, VinylDecalData looks)
    {
        var entry = Selected;
        if (entry.data.netId != info.netId)
        {
            if (entry.isCommitted) entry.committedReplaceSnapshot = entry.data.Clone();
            entry.isCommitted = info.netId == entry.committedReplaceSnapshot?.netId; // the paid decal was chosen again
            if (entry.isCommitted) entry.committedReplaceSnapshot = null;
        }
        var (old, decal) = (entry.data, looks.Clone());
        (decal.netId, decal.isText, decal.position, decal.rotation) = (info.netId, info.isText, old.position, old.rotation);
        decal.scale = old.isText == info.isText ? old.scale : new(info.defaultScale);
        entry.data = decal;
        Change();
    }

    /// <summary>Adds copies of a saved group's decals, as unpaid, and selects them. They can be moved a little aside.</summary>
    /// <param name="bringsWords">text of the group replaces the text that is on the plate</param>
    public void PlaceGroup(IEnumerable<VinylDecalData> decals, Vector2 aside = default, bool bringsWords = false)
    {
        var words = new Queue<VinylRuntimeEntry>(bringsWords ? vinylEntries.Where(static entry => entry.data.isText) : []);
        VinylDecalData[] copies = [.. decals.Where(static decal => References.VinylDatabase?.GetVinylByNetId(decal.netId) is not null)
            .Select(static decal => decal.Clone())];
        int first = FindLayer(copies.Any(static copy => copy.isText)), next = first;
        foreach (var copy in copies)
        {
            copy.position += new Vector3(aside, 0);
            VinylRuntimeEntry entry = new(copy, isCommitted: false);
            if (copy.isText && words.TryDequeue(out var replaced))
            {
                entry.committedReplaceSnapshot = replaced.isCommitted ? replaced.data : replaced.committedReplaceSnapshot;
                vinylEntries.Remove(replaced);
                (first, next) = (first - 1, next - 1);
            }
            vinylEntries.Insert(next++, entry);
        }
        TakeInHand(Enumerable.Range(first, next - first));
    }

    /// <summary>
    /// The shortest offset that moves decals onto the paint of this car, as they may have been made for a car with its windows elsewhere. Zero for groups
    /// that span several sides. On the window layer, a group that would miss all windows moves to the one that the player sees.
    /// </summary>
    public Vector2 FindWayOntoSkin(IReadOnlyList<VinylDecalData> decals)
    {
        if (target == VinylTarget.LicensePlate || decals.Count == 0) return default;
        var (middle, quarter) = FrameOf(decals);
        quarter /= 4;
        if (target == VinylTarget.Window)
            return decals.Any(decal => skin?.Covers(Middle(decal)) == true) || FindNextPlace() is not { } pane ? default : pane - middle;
        var side = SideOf(middle);
        bool isThere = IsMostlySkin(middle, quarter) || decals.All(decal => IsMostlySkin(Middle(decal), VinylPainter.HalfSizeOf(decal) / 2)); // around a wheel
        return isThere || decals.Any(decal => SideOf(Middle(decal)) != side) ? default : FindWayOntoSkin(middle, quarter);
    }

    /// <summary>Adapts a saved group to this car. If it spans several sides, the decals of each side are moved onto the paint separately.</summary>
    public IReadOnlyList<VinylDecalData> FitOntoSkin(IReadOnlyList<VinylDecalData> decals)
    {
        var ways = decals.GroupBy(PartOf).ToDictionary(static part => part.Key, part => FindWayOntoSkin([.. part]));
        return [.. decals.Select(decal =>
        {
            var fitting = decal.Clone();
            fitting.position += new Vector3(ways[PartOf(decal)], 0);
            return fitting;
        })];

        PaintSheet PartOf(VinylDecalData decal) => target == VinylTarget.CarBody ? SideOf(Middle(decal)) : default; // windows are not divided into sheets
    }

    /// <summary>Enlarges a group from a car's body to the size of a shape on a plate, where it would be tiny.</summary>
    public static IReadOnlyList<VinylDecalData> FitOntoPlate(IReadOnlyList<VinylDecalData> decals)
    {
        const float Longest = PlateShape * VinylPainter.PlateAspect;
        var (middle, size) = FrameOf(decals);
        float times = MathF.Min(PlateShape / size.Y, Longest / size.X);
        if (!(times > 1)) return decals; // from a plate, saved by an older version that did not mark such groups
        return [.. decals.Select(decal =>
        {
            var fitting = decal.Clone();
            (fitting.position, fitting.scale) = (new((Middle(decal) - middle) * times, decal.position.Z), decal.scale * times);
            return fitting;
        })];
    }

    static (Vector2 Middle, Vector2 Size) FrameOf(IReadOnlyList<VinylDecalData> decals)
    {
        Vector2 low = new(float.MaxValue), high = new(float.MinValue);
        foreach (var decal in decals)
        {
            var half = VinylPainter.HalfSizeOf(decal);
            (low, high) = (Vector2.Min(low, Middle(decal) - half), Vector2.Max(high, Middle(decal) + half));
        }
        return ((low + high) / 2, high - low);
    }

    /// <summary>The shortest offset that puts a middle and the corners around it onto the paint of one side. Zero if that is too far away.</summary>
    Vector2 FindWayOntoSkin(Vector2 middle, Vector2 corner)
    {
        const float Step = 0.05f; // metres
        const int Farthest = 14;  // steps
        if (target != VinylTarget.CarBody) return default;
        var (side, corners) = (SideOf(middle), CornersOf(corner));
        var ways = from x in Enumerable.Range(-Farthest, 2 * Farthest + 1)
                   from y in Enumerable.Range(-Farthest, 2 * Farthest + 1)
                   orderby x * x + y * y
                   select new Vector2(x, y) * Step;
        return ways.FirstOrDefault(way => corners.All(at => IsSkin(side, middle + way + at)));
    }

    static Vector2[] CornersOf(Vector2 half) => [Vector2.Zero, half, -half, half * new Vector2(1, -1), half * new Vector2(-1, 1)];

    bool IsMostlySkin(Vector2 middle, Vector2 corner) => CornersOf(corner).Count(at => IsSkin(SideOf(middle), middle + at)) > 2;
    bool IsSkin(PaintSheet side, Vector2 place) => SideOf(place) == side && skin?.Covers(place) == true;

    /// <summary>
    /// The middle of the longest stretch of paint or glass that is visible between the panels, so that a new decal does not reach over an edge.
    /// </summary>
    Vector2? FindDefaultPlacementPosition()
    {
        const float Step = 0.02f, Left = 0.28f, Right = 0.78f, Low = 0.3f, High = 0.9f; // of the picture
        var longest = (Middle: Vector2.Zero, Steps: -1);
        if (target == VinylTarget.Window)
            for (float y = Low; y < High; y += Step * 2) Follow(new(Left, y), new(Step / 2, 0)); // small steps, because pillars are thin
        else
            foreach (float x in across)
                if (longest.Steps < 0) Follow(new(x, Low), new(0, Step));
        return HitTestUVPosition(longest.Middle, out var place) ? place : null;

        void Follow(Vector2 at, Vector2 step)
        {
            PaintSheet? side = null;
            for (int steps = 0; at.X < Right && at.Y < High; at += step, steps++)
            {
                PaintSheet? here = HitTestUVPosition(at, out var found) ? SideOf(found) : null;
                if (here != side) (side, steps) = (here, 0);
                if (side is not null && steps > longest.Steps) longest = (at - step * (steps / 2), steps);
            }
        }
    }

    /// <summary>The side of the car on which a place of the livery lies. A plate has only one.</summary>
    public PaintSheet SideOf(Vector2 place) => target == VinylTarget.LicensePlate ? default : PaintSheets.At(place + new Vector2(VinylPainter.HalfSide));

    /// <param name="viewport">0, 0 is the lower left corner of the picture</param>
    public bool HitTestUVPosition(Vector2 viewport, out Vector2 place)
    {
        place = default;
        var camera = Camera.Main;
        if (camera == null || carManager == null) return false;
        var (origin, direction) = camera.ViewportToRay(viewport);
        if (target == VinylTarget.LicensePlate) return TryHitPlate(origin, direction, out place);
        if (skin is null) return false;
        var car = carManager.Transform;
        return skin.TryHit(car.InverseTransformPoint(origin), Vector3.Transform(direction, Quaternion.Conjugate(car.Rotation)), out place, out _, out _);
    }

    /// <summary>Intersects the ray with the plane of the plate, which three of its corners define.</summary>
    bool TryHitPlate(Vector3 origin, Vector3 direction, out Vector2 place)
    {
        place = default;
        if (!carManager!.carLicensePlateManager.TryGetAnyPlate(out var plate) || !plate.TryGetWorldPointFromNormalizedUV(Vector2.Zero, out var corner)
            || !plate.TryGetWorldPointFromNormalizedUV(Vector2.UnitX, out var right)
            || !plate.TryGetWorldPointFromNormalizedUV(Vector2.UnitY, out var top)) return false;
        Vector3 across = right - corner, upwards = top - corner, normal = Vector3.Cross(across, upwards);
        float slope = Vector3.Dot(direction, normal);
        if (MathF.Abs(slope) < 1e-7f) return false;
        var point = origin + direction * (Vector3.Dot(corner - origin, normal) / slope) - corner;
        var part = new Vector2(Vector3.Dot(point, across) / across.LengthSquared(), Vector3.Dot(point, upwards) / upwards.LengthSquared());
        place = VinylPainter.PlaceOnPlate(part);
        return part is { X: >= 0 and <= 1, Y: >= 0 and <= 1 };
    }

    /// <summary>Converts a position in the livery to a point in the world.</summary>
    /// <param name="other">another point of the same decal, if one is known</param>
    public bool TryFindPoint(Vector2 place, out Vector3 point, Vector3? other = null)
    {
        point = default;
        if (carManager == null) return false;
        if (target == VinylTarget.LicensePlate)
        {
            Vector2 part = new(0.5f + place.X / (2 * VinylPainter.HalfSide * VinylPainter.PlateAspect), 0.5f + place.Y / (2 * VinylPainter.HalfSide));
            return carManager.carLicensePlateManager.TryGetAnyPlate(out var plate) && plate.TryGetWorldPointFromNormalizedUV(part, out point);
        }
        var car = carManager.Transform;
        if (skin is null || !skin.TryFind(place, out var own, other is { } known ? car.InverseTransformPoint(known).Y : null)) return false;
        point = car.TransformPoint(own);
        return true;
    }

    /// <summary>The topmost decal that covers a place; −1 for none.</summary>
    /// <param name="isFrameEnough">if no decal covers the place, takes one whose bounds contain it</param>
    public int FindVinylAt(Vector2 place, bool isFrameEnough)
    {
        int framed = -1;
        for (int i = vinylEntries.Count - 1; i >= 0; i--)
        {
            var decal = vinylEntries[i].data;
            if (References.VinylDatabase?.GetVinylByNetId(decal.netId) is not { } info) continue;
            using var outline = VinylPainter.OutlineOf(decal, info);
            if (!outline.Bounds.Contains(place.X, place.Y)) continue;
            if (decal.isText || outline.Contains(place.X, place.Y)) return i; // letters are too thin to hit, so their bounds are enough
            if (isFrameEnough && framed < 0) framed = i;
        }
        return framed;
    }

    // ---- selecting

    public void SelectVinylAtIndex(int index)
    {
        if (!IsValid(index)) return;
        selectedVinylIndex = index;
        selectedGroupIndices.Clear();
        AwaitedPlace = null;
        Change();
    }

    public void ToggleGroupSelection(int index)
    {
        if (!IsValid(index)) return;
        if (selectedGroupIndices.Count == 0 && HasSelection && selectedVinylIndex != index) selectedGroupIndices.Add(selectedVinylIndex);
        if (!selectedGroupIndices.Remove(index)) selectedGroupIndices.Add(index);
        if (!selectedGroupIndices.Contains(selectedVinylIndex)) selectedVinylIndex = selectedGroupIndices.Count > 0 ? selectedGroupIndices[0] : -1;
        Change();
    }

    /// <summary>Selects all unpaid decals, so that they can be bought together.</summary>
    public void SelectUnpaid() => TakeInHand(Enumerable.Range(0, vinylEntries.Count).Where(index => !vinylEntries[index].isCommitted));

    void TakeInHand(IEnumerable<int> indices)
    {
        ClearSelection();
        selectedGroupIndices.AddRange(indices);
        selectedVinylIndex = selectedGroupIndices.Count > 0 ? selectedGroupIndices[0] : -1;
        Change();
    }

    public void ClearSelection()
    {
        gesture = Gesture.None;
        AwaitedPlace = null;
        selectedVinylIndex = -1;
        selectedGroupIndices.Clear();
    }

    // ---- removing

    /// <summary>Removes the selected decals. A paid decal that a preview had replaced comes back.</summary>
    public void CancelVinyl()
    {
        foreach (int index in SelectedIndices.OrderDescending().ToArray()) TakeBack(index);
        ClearSelection();
        Change();
    }

    /// <summary>Removes one decal and keeps the others selected, so that the rest of an unpaid design can still be bought together.</summary>
    public void RemoveVinylAtIndex(int index)
    {
        if (!IsValid(index)) return;
        var others = SelectedEntries.Where(entry => entry != vinylEntries[index]).ToArray();
        TakeBack(index);
        TakeInHand(others.Select(entry => vinylEntries.IndexOf(entry)));
    }

    void TakeBack(int index)
    {
        if (vinylEntries[index].committedReplaceSnapshot is { } before) vinylEntries[index] = new(before, isCommitted: true);
        else vinylEntries.RemoveAt(index);
    }

    /// <summary>Copies of the selected decals in layer order, moved a little aside.</summary>
    public VinylDecalData[] CopySelection()
    {
        float aside = target == VinylTarget.LicensePlate ? 0.6f : 0.06f; // units of a plate; metres
        VinylDecalData[] copies = [.. SelectedIndices.Order().Select(index => vinylEntries[index].data.Clone())];
        foreach (var copy in copies) copy.position += new Vector3(aside, -aside, 0);
        return copies;
    }
}
