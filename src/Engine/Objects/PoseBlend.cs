using System.Numerics;

namespace Kestrava.Engine.Objects;

/// <summary>
/// The last two poses that physics steps gave a transform. Steps see the newer one; everything else sees the blend, one fraction for all.
/// It ends when a whole step passes without a new pose.
/// </summary>
sealed class PoseBlend
{
    static readonly List<PoseBlend> moving = [];
    static readonly Stack<PoseBlend> spare = new(256); // a street full of cars comes to rest at once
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

    /// <summary>A pose written outside: it replaces both, except that the move of the whole world moves both.</summary>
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
        transform = null!; // or it would keep its whole scene in memory
        spare.Push(this);
    }

    /// <summary>Before the steps of a frame: everything stands where it truly is.</summary>
    public static void ShowTrue()
    {
        foreach (var blend in moving) blend.transform.Show(blend.newPosition, blend.newRotation);
    }

    public static void NextStep() => step++;

    /// <summary>After the steps of a frame, also when none was due: the fraction of a step that has passed since the last one.</summary>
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

    /// <summary>While the origin moves, a pose that moves by just that distance keeps its blend.</summary>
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
