/*
 * Fills a holder object with copies of a prefab laid along a spline. Generate empties the holder
 * and then either steps by a fixed distance or leaves the work to GenerateChained, which advances
 * by the distance between two sockets of the piece. Both take their turn from RotationAt and
 * create copies with SpawnInstance, which relies on EnsureGeneratedRoot having set generatedRoot.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.World.Splines;

namespace Kestrava.Game.Spare;

/// <summary>Places copies of an object along a path, at equal distances or joined end to end.</summary>
public sealed class SplineObjectRepeater : Component
{
    public enum PlacementMode { Spacing, ChainBySockets }

    const string Holder = "GeneratedObjects";
    const float PathEnd = 0.9999f; // fraction of the path after which no further piece may begin

    public SplineContainer? splineContainer; // if null, the one on the same object
    public Func<SceneObject>? prefab;
    public PlacementMode placementMode = PlacementMode.ChainBySockets;
    public float spacing = 2; // m
    public Vector3 positionOffset, rotationOffset; // m; degrees
    public bool alignToSpline = true;
    public string startSocketName = "Start", endSocketName = "End";
    public int maxInstances = 512;
    public Transform? generatedRoot;

    protected override void Created()
    {
        if (splineContainer == null) splineContainer = Object.Get<SplineContainer>();
    }

    /// <summary>Removes the previous copies and creates new ones.</summary>
    public void Generate()
    {
        // A spacing of 0 would never bring the loop below to its end; the negated comparison also
        // rejects NaN.
        if (splineContainer == null || prefab is null || placementMode == PlacementMode.Spacing && !(spacing > 0)) return;
        var holder = EnsureGeneratedRoot();
        while (holder.Children.Count > 0) holder.Children[^1].Destroy();
        // The old copies are already gone here, so a path with fewer than two knots leaves the
        // holder empty.
        if (splineContainer.Knots.Count < 2) return;
        var path = new SplinePath(splineContainer);
        if (path.Length <= 0) return;
        if (placementMode == PlacementMode.ChainBySockets) GenerateChained(path);
        else
            for (int i = 0; i * spacing <= path.Length + 0.001f; i++)
            {
                // A path of 10 m with a spacing of 2 gets six copies, at shares 0, 0.2 and so on
                // up to 1. The loop's small tolerance keeps the last one despite rounding, and the
                // minimum keeps its share on the path.
                float share = MathF.Min(i * spacing / path.Length, 1);
                var turn = RotationAt(path, share, Vector3.UnitZ);
                SpawnInstance(splineContainer.Transform.TransformPoint(path.PositionAt(share)) + Vector3.Transform(positionOffset, turn), turn);
            }
    }

    SceneObject EnsureGeneratedRoot()
    {
        // A root that is gone or belongs to another object is not used. An existing child with the
        // holder's name is taken over before a new one is made, so its old copies are cleared too.
        if (generatedRoot is null || !generatedRoot.IsThere || generatedRoot.Object.Parent != Object)
        {
            var known = Object.FindChild(Holder);
            generatedRoot = (known != null ? known : new(Holder, Object)).Transform;
        }
        return generatedRoot.Object;
    }

    SceneObject SpawnInstance(Vector3 position, Quaternion rotation)
    {
        var made = prefab!();
        made.SetParent(generatedRoot!.Object);
        made.Transform.SetPose(position, rotation);
        return made;
    }

    /// <param name="axis">the axis of the piece that must point along the path</param>
    Quaternion RotationAt(SplinePath path, float share, Vector3 axis)
    {
        var along = Quaternion.Identity;
        if (alignToSpline)
        {
            // The conjugate turns the piece's axis to forward, and the look rotation then turns
            // forward to the path's direction.
            var toForward = axis == Vector3.Zero ? Quaternion.Identity : Quaternion.Conjugate(Maths.LookRotation(axis));
            along = Maths.LookRotation(path.TangentAt(share)) * toForward;
        }
        // The right-hand factor acts first, so the rotation offset turns the piece about its own
        // axes before it is aligned.
        return splineContainer!.Transform.Rotation * along * Maths.Euler(rotationOffset.X, rotationOffset.Y, rotationOffset.Z);
    }

    void GenerateChained(SplinePath path)
    {
        // This copy only serves to read the socket positions and is destroyed before any piece is
        // placed.
        var sample = prefab!();
        Vector3? start = PlaceOf(sample, startSocketName), end = PlaceOf(sample, endSocketName);
        string name = sample.Name;
        sample.Destroy();
        if (start is null || end is null)
        {
            GameLog.Warn($"SplineObjectRepeater: ChainBySockets requires '{startSocketName}' and '{endSocketName}' child transforms "
                + $"on prefab '{name}'. Falling back to Spacing mode.");
            // The mode must change before the call, or Generate would come back here without end.
            // The change stays in the field afterwards.
            placementMode = PlacementMode.Spacing;
            Generate();
            return;
        }
        var reach = end.Value - start.Value;
        // Sockets less than 1 mm apart give no usable direction and would not move the cursor on.
        if (reach.LengthSquared() < 0.000001f) return;
        var space = splineContainer!.Transform;
        var cursor = space.TransformPoint(splineContainer.Knots[0]);
        float before = -1;
        for (int i = 0; i < maxInstances; i++)
        {
            float at = path.FindNearest(space.InverseTransformPoint(cursor));
            // On a closed path a fall of more than half, such as from 0.98 to 0.02, means that the
            // round is complete. An open path ends near its last point or when the nearest point
            // moves backwards.
            if (splineContainer.IsClosed ? before >= 0 && before - at > 0.5f : at >= PathEnd || before >= 0 && at < before - 0.0001f) return;
            var turn = RotationAt(path, at, Vector3.Normalize(reach));
            // Straight pieces leave a curved path, so each later piece starts from the path again
            // and the deviations do not add up.
            if (i > 0) cursor = space.TransformPoint(path.PositionAt(at));
            var aside = Vector3.Transform(positionOffset, turn);
            SpawnInstance(cursor - aside - Vector3.Transform(start.Value, turn), turn);
            cursor += Vector3.Transform(reach, turn);
            before = at;
        }

        static Vector3? PlaceOf(SceneObject piece, string socket) =>
            piece.FindChild(socket) is var found && found != null ? found.Transform.LocalPosition : null;
    }
}
