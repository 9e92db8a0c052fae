using System.Numerics;

namespace Kestrava.Engine.Objects;

/// <summary>
/// Interpolates between the last two poses that a transform got in physics steps. Physics steps see the newer one; everything else sees the interpolated one,
/// with the same fraction for all. It ends when a whole step passes without a new pose.
/// </summary>
sealed class PoseBlend
{
    static readonly List<PoseBlend> moving = [];
    static readonly Stack<PoseBlend> spare = new(256); // a whole street of cars may come to rest at once
    static long step;
    static Vector3 shift;

    Transform transform = null!;
    Vector3 oldPosition, newPosition;
    Quaternion oldRotation, newRotation;
    long lastStep;

    public static PoseBlend Take(Transform transform)
    {
        if (!spare.TryPop(out var blend)) blend = new();
        blend.transform = transform;
        blend.newPosition = transform.LocalPosition;
        blend.newRotation = transform.LocalRotation;
        blend.lastStep = -1;
        moving.Add(blend);
        return blend;
    }

    /// <summary>A pose written in a physics step.</summary>
    public void Step(Vector3 position, Quaternion rotation)
    {
        if (lastStep != step) (oldPosition, oldRotation, lastStep) = (newPosition, newRotation, step);
        (newPosition, newRotation) = (position, rotation);
    }

    /// <summary>A pose written outside physics steps replaces both, except when the whole world is shifted: then both are moved.</summary>
    public void Replace(Vector3 position, Quaternion rotation, bool moves, bool turns, Vector3 shown)
    {
        if (moves)
        {
            var move = position - shown;
            if (shift != Vector3.Zero && Math.Abs(move.Length() - shift.Length()) < 0.001f)
                (oldPosition, newPosition) = (oldPosition + move, newPosition + move);
            else
                oldPosition = newPosition = position;
        }
        if (turns && rotation != transform.LocalRotation) oldRotation = newRotation = rotation;
    }

    public void Drop()
    {
        moving.Remove(this);
        transform = null!; // otherwise it would keep its whole scene in memory
        spare.Push(this);
    }

    /// <summary>Called before the physics steps of a frame: shows the newest poses instead of the interpolated ones.</summary>
    public static void ShowTrue()
    {
        foreach (var blend in moving) blend.transform.Show(blend.newPosition, blend.newRotation);
    }

    public static void NextStep() => step++;

    /// <summary>Called after the physics steps of a frame, even if there were none, with the fraction of a step that has passed since the last one.</summary>
    public static void ShowBlended(float fraction)
    {
        int kept = 0;
        for (int i = 0; i < moving.Count; i++)
        {
            var blend = moving[i];
            if (blend.lastStep == step)
            {
                blend.transform.Show(
                    Vector3.Lerp(blend.oldPosition, blend.newPosition, fraction), Quaternion.Slerp(blend.oldRotation, blend.newRotation, fraction));
                moving[kept++] = blend;
                continue;
            }
            blend.transform.Show(blend.newPosition, blend.newRotation);
            blend.transform.BlendEnded();
            blend.transform = null!;
            spare.Push(blend);
        }
        moving.RemoveRange(kept, moving.Count - kept);
    }

    /// <summary>While the world's origin is shifted, a pose that moves by exactly that distance keeps its interpolation.</summary>
    public static void BeginShift(Vector3 distance) => shift = distance;
    public static void EndShift() => shift = Vector3.Zero;

    public static void Reset()
    {
        foreach (var blend in moving) blend.transform.BlendEnded();
        moving.Clear();
        step = 0;
        shift = Vector3.Zero;
    }
}
