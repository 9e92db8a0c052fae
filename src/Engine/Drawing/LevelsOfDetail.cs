using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>One level of detail: a mesh with its materials, and the distance up to which it is drawn. Nothing is drawn beyond the last level.</summary>
public readonly record struct MeshLevel(Mesh Mesh, Material?[] Materials, float Reach);

/// <summary>Shows the drawables of one level, depending on the distance to the camera, and dissolves each level into the next.</summary>
public sealed class LevelsOfDetail : Component
{
    public readonly record struct Level(float Reach, params Drawable[] Drawables);

    internal static readonly List<LevelsOfDetail> All = [];

    /// <summary>From near to far. A drawable may belong to several levels.</summary>
    public Level[] Levels = [];

    /// <summary>For things that the player looks at all the time, see <see cref="View.NearReachFactor"/>.</summary>
    public bool KeepsNearest;

    /// <summary>The joined object it belongs to, which fades as a whole when it hides the player's car.</summary>
    internal JoinedRenderer? Whole;

    /// <summary>Fraction of a level's reach over which it dissolves.</summary>
    internal const float Soft = 0.08f;

    protected internal override void Enabled() => All.Add(this);

    protected internal override void Disabled()
    {
        All.Remove(this);
        foreach (var level in Levels)
            foreach (var drawable in level.Drawables) drawable.Share = 1;
    }

    internal void Choose(View view)
    {
        float distance = Vector3.Distance(view.Eye, Transform.Position), from = 0, seen = Whole != null ? Whole.ShareIn(view) : 1;
        foreach (var level in Levels)
            foreach (var drawable in level.Drawables) drawable.Share = 0;
        foreach (var level in Levels)
        {
            float reach = level.Reach * (KeepsNearest && from == 0 ? view.NearReachFactor : view.ReachFactor), share = ShareAt(distance, from, reach);
            foreach (var drawable in level.Drawables)
                if (share != 0) drawable.Share = drawable.Share == 0 ? share * seen : seen;
            from = reach;
        }
    }

    /// <summary>
    /// The visible share of a level between two distances: 1 inside, 0 outside. Near the far end it falls to 0 while that of the next level grows as a
    /// negative number; the signs say which half of the pixels each level takes.
    /// </summary>
    internal static float ShareAt(float distance, float from, float to)
    {
        if (distance >= to || distance < from * (1 - Soft)) return 0;
        if (distance < from) return -(distance - from * (1 - Soft)) / (from * Soft);
        float left = (to - distance) / (to * Soft);
        return left >= 1 ? 1 : left;
    }
}
