using System.Numerics;

namespace Kestrava.Baker.Shapes;

/// <summary>A place on a surface and the direction that leads away from it.</summary>
public readonly record struct Spot(Vector3 Position, Vector3 Normal)
{
    public Spot Mirrored => new(Position with { X = -Position.X }, Normal with { X = -Normal.X });

    public Vector3 Above(float height) => Position + Normal * height;

    /// <summary>A frame that stands on the spot: x to the left as seen by a viewer, y up, z away from the surface.</summary>
    public Matrix4x4 Frame(float height = 0)
    {
        var x = Vector3.Normalize(Vector3.Cross(MathF.Abs(Normal.Y) > 0.9f ? Vector3.UnitZ : Vector3.UnitY, Normal));
        var y = Vector3.Cross(Normal, x);
        var at = Above(height);
        return new(x.X, x.Y, x.Z, 0, y.X, y.Y, y.Z, 0, Normal.X, Normal.Y, Normal.Z, 0, at.X, at.Y, at.Z, 1);
    }
}

/// <summary>
/// A flat drawing sheet laid over a piece of skin. What is drawn in two dimensions, a lamp or a chrome strip, finds its place on the curved
/// surface here.
/// </summary>
public sealed class Chart
{
    const float Cell = 0.08f; // metres

    readonly Skin skin;
    readonly Vector2[] flat;
    readonly Vector3 facing;
    readonly Dictionary<(int, int), List<int>> cells = [];

    /// <param name="skin">The surface under the sheet.</param>
    /// <param name="flatten">Where a point of the surface lies on the sheet.</param>
    /// <param name="covers">Whether the sheet reaches a place of the surface.</param>
    /// <param name="facing">Where two places share a point of the sheet, the one further in this direction wins.</param>
    public Chart(Skin skin, Func<Vector3, Vector2> flatten, Func<Vector3, Vector3, bool> covers, Vector3 facing)
    {
        this.skin = skin;
        this.facing = facing;
        flat = [.. skin.Points.Select(flatten)];
        for (int i = 0; i < skin.Corners.Count; i += 3)
        {
            int a = skin.Corners[i], b = skin.Corners[i + 1], c = skin.Corners[i + 2];
            if (!covers(skin.Points[a], skin.Normals[a]) || !covers(skin.Points[b], skin.Normals[b])) continue;
            var low = Vector2.Min(flat[a], Vector2.Min(flat[b], flat[c])) / Cell;
            var high = Vector2.Max(flat[a], Vector2.Max(flat[b], flat[c])) / Cell;
            for (int x = (int)MathF.Floor(low.X); x <= high.X; x++)
            {
                for (int y = (int)MathF.Floor(low.Y); y <= high.Y; y++)
                {
                    if (!cells.TryGetValue((x, y), out var triangles)) cells[(x, y)] = triangles = [];
                    triangles.Add(i);
                }
            }
        }
    }

    /// <summary>The spot under a point of the drawing; beyond the edge of the skin, the nearest corner of it.</summary>
    public Spot At(Vector2 point)
    {
        int cellX = (int)MathF.Floor(point.X / Cell), cellY = (int)MathF.Floor(point.Y / Cell);
        float top = float.MinValue;
        Spot best = default;
        if (cells.TryGetValue((cellX, cellY), out var triangles))
        {
            foreach (int i in triangles)
            {
                if (Under(point, i) is not { } spot) continue;
                float height = Vector3.Dot(spot.Position, facing);
                if (height <= top) continue;
                top = height;
                best = spot;
            }
        }
        return top > float.MinValue ? best : Nearest(point, cellX, cellY);
    }

    Spot? Under(Vector2 point, int triangle)
    {
        const float slack = 0.002f;
        int a = skin.Corners[triangle], b = skin.Corners[triangle + 1], c = skin.Corners[triangle + 2];
        Vector2 toB = flat[b] - flat[a], toC = flat[c] - flat[a], to = point - flat[a];
        float area = toB.X * toC.Y - toB.Y * toC.X;
        if (MathF.Abs(area) < 1e-9f) return null;
        float s = (to.X * toC.Y - to.Y * toC.X) / area, t = (toB.X * to.Y - toB.Y * to.X) / area, rest = 1 - s - t;
        if (s < -slack || t < -slack || rest < -slack) return null;
        return new(skin.Points[a] * rest + skin.Points[b] * s + skin.Points[c] * t,
            Vector3.Normalize(skin.Normals[a] * rest + skin.Normals[b] * s + skin.Normals[c] * t));
    }

    Spot Nearest(Vector2 point, int cellX, int cellY)
    {
        float nearest = float.MaxValue;
        Spot best = default;
        for (int ring = 1; ring < 12 && nearest == float.MaxValue; ring++)
        {
            for (int x = -ring; x <= ring; x++)
            {
                for (int y = -ring; y <= ring; y++)
                {
                    if (!cells.TryGetValue((cellX + x, cellY + y), out var triangles)) continue;
                    foreach (int i in triangles)
                    {
                        for (int e = 0; e < 3; e++)
                        {
                            int corner = skin.Corners[i + e];
                            float distance = Vector2.DistanceSquared(flat[corner], point);
                            if (distance >= nearest) continue;
                            nearest = distance;
                            best = new(skin.Points[corner], skin.Normals[corner]);
                        }
                    }
                }
            }
        }
        return best;
    }
}
