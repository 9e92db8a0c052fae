using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Driving.Dents;

/// <summary>One mesh of a car's body. All cars of a model share it; a car gets its own copy with its first dent.</summary>
sealed class DeformableMeshState(MeshRenderer looks)
{
    const float LeastMoveSquared = 1e-7f; // m²
    const float ScrapedThrough = 0.1f;    // m; dents this deep destroy paint and lamps

    readonly Mesh sourceMesh = looks.Mesh!;
    Mesh? runtimeMesh;

    public MeshRenderer Looks => looks;
    public ReadOnlySpan<Vertex> Vertices => (runtimeMesh ?? sourceMesh).Vertices;

    /// <summary>Game time in seconds of the last update of the normals.</summary>
    public double lastNormalsRecalcTime = -999;
    public bool NormalsAreOld { get; private set; }

    /// <summary>Pushes in the vertices near the impact. True if any of them moved.</summary>
    public bool Dent(in Blow blow)
    {
        var place = looks.Transform;
        var push = place.InverseTransformDirection(blow.Push);
        float tall = float.Lerp(blow.VerticalSpread, 1, MathF.Min(MathF.Abs(push.Y), 1)); // taller, so that a hit above a low bumper still dents it
        var reach = new Vector3(blow.Radius, blow.Radius * tall, blow.Radius);
        Span<Vector3> centres = stackalloc Vector3[blow.Centres.Length];
        Vector3 low = new(float.MaxValue), high = new(float.MinValue);
        for (int i = 0; i < centres.Length; i++)
        {
            centres[i] = place.InverseTransformPoint(blow.Centres[i]);
            (low, high) = (Vector3.Min(low, centres[i] - reach), Vector3.Max(high, centres[i] + reach));
        }

        bool gaveWay = false;
        for (int i = 0; i < sourceMesh.Vertices.Length; i++)
        {
            var position = Vertices[i].Position;
            if (Vector3.Clamp(position, low, high) != position) continue;
            float depth = 0;
            for (int j = 0; j < centres.Length; j++)
            {
                float distance = ((position - centres[j]) / reach).LengthSquared();
                if (distance > 1) continue;
                float near = 1 - MathF.Sqrt(distance);
                depth += Maths.SmoothStep(near) * blow.Weights[j] * blow.Depth;
            }
            if (depth == 0) continue;
            var undented = sourceMesh.Vertices[i].Position;
            var moved = position + push * MathF.Min(depth, blow.MostAtOnce) - undented;
            moved -= push * MathF.Min(Vector3.Dot(push, moved), 0); // never dent outwards
            if (moved.Length() > blow.MostInAll) moved *= blow.MostInAll / moved.Length();
            moved.Z = Math.Clamp(moved.Z, -Room(undented, undented.Z - blow.FirmTo), Room(undented, blow.FirmFrom - undented.Z));
            if (Vector3.DistanceSquared(undented + moved, position) <= LeastMoveSquared) continue;
            TakeOwn();
            runtimeMesh!.Vertices[i].Position = undented + moved;
            runtimeMesh.Vertices[i].Tint = Worn(sourceMesh.Vertices[i], moved.Length());
            gaveWay = true;
        }
        if (!gaveWay) return false;
        runtimeMesh!.MeasureBounds();
        runtimeMesh.Touch();
        return NormalsAreOld = true;
    }

    /// <summary>Metres that a vertex may move towards the wall of a wheel well: it stops in folds before the wall. Behind the wall there is no limit.</summary>
    static float Room(Vector3 at, float toWall)
    {
        if (toWall <= 0) return float.PositiveInfinity;
        float fold = MathF.Sin(at.X * 13 + at.Y * 7) * MathF.Sin(at.Y * 17 - at.X * 5);
        return toWall * (0.65f + 0.3f * fold);
    }

    /// <summary>Paint gets scraped, which its shader recognises by the reduced green; the glass of lamps goes dark.</summary>
    static uint Worn(in Vertex whole, float depth)
    {
        float worn = Maths.Clamp01(depth / ScrapedThrough);
        var tint = Vertex.Unpack(whole.Tint);
        return (Surface)(int)whole.Surface switch
        {
            Surface.Paint => Vertex.Pack(tint with { Y = tint.X * (1 - worn / 2) }),
            Surface.HeadGlow or Surface.TailGlow or Surface.SignalGlow or Surface.Indicator => Vertex.Pack(new(tint.AsVector3() * (1 - worn), tint.W)),
            _ => whole.Tint,
        };
    }

    void TakeOwn()
    {
        if (runtimeMesh is not null) return;
        runtimeMesh = sourceMesh.Copy();
        runtimeMesh.IsRewritten = true;
        looks.Mesh = runtimeMesh;
    }

    /// <summary>Rotates each normal by as much as the faces around it have turned, so that smooth surfaces stay smooth.</summary>
    public void TurnNormals()
    {
        NormalsAreOld = false;
        if (runtimeMesh is null) return;
        var before = new Vector3[runtimeMesh.Vertices.Length];
        var after = new Vector3[runtimeMesh.Vertices.Length];
        for (int i = 0; i < runtimeMesh.Indices.Length; i += 3)
        {
            uint a = runtimeMesh.Indices[i], b = runtimeMesh.Indices[i + 1], c = runtimeMesh.Indices[i + 2];
            if (!HasMoved(a) && !HasMoved(b) && !HasMoved(c)) continue;
            Vector3 old = FaceOf(sourceMesh, a, b, c), now = FaceOf(runtimeMesh, a, b, c);
            before[a] += old;
            before[b] += old;
            before[c] += old;
            after[a] += now;
            after[b] += now;
            after[c] += now;
        }
        for (int i = 0; i < before.Length; i++)
        {
            if (before[i] == Vector3.Zero || after[i] == Vector3.Zero) continue;
            var turn = TurnBetween(Vector3.Normalize(before[i]), Vector3.Normalize(after[i]));
            runtimeMesh.Vertices[i].Normal = Vector3.Transform(sourceMesh.Vertices[i].Normal, turn);
        }
        runtimeMesh.Touch();
    }

    bool HasMoved(uint vertex) => runtimeMesh!.Vertices[vertex].Position != sourceMesh.Vertices[vertex].Position;

    static Vector3 FaceOf(Mesh mesh, uint a, uint b, uint c) =>
        Vector3.Cross(mesh.Vertices[b].Position - mesh.Vertices[a].Position, mesh.Vertices[c].Position - mesh.Vertices[a].Position);

    static Quaternion TurnBetween(Vector3 from, Vector3 to)
    {
        float cosine = Vector3.Dot(from, to);
        return cosine < -0.999f ? Quaternion.Identity : Quaternion.Normalize(new(Vector3.Cross(from, to), 1 + cosine));
    }

    /// <summary>How far the dented mesh sticks out in front of a place, in metres, within a rectangle around it.</summary>
    public float HighestFold(Transform place, Vector2 half)
    {
        const int Steps = 6; // along each edge of a triangle
        if (runtimeMesh is null || !Matrix4x4.Invert(place.LocalToWorld, out var toPlace)) return 0;
        toPlace = looks.Transform.LocalToWorld * toPlace;
        float highest = 0;
        for (int i = 0; i < runtimeMesh.Indices.Length; i += 3)
        {
            Vector3 a = At(i), b = At(i + 1), c = At(i + 2), low = Vector3.Min(a, Vector3.Min(b, c)), high = Vector3.Max(a, Vector3.Max(b, c));
            if (high.Z <= highest || low.X > half.X || high.X < -half.X || low.Y > half.Y || high.Y < -half.Y) continue;
            for (int j = 0; j <= Steps; j++)
            {
                for (int k = 0; j + k <= Steps; k++)
                {
                    var point = a + ((b - a) * j + (c - a) * k) / Steps;
                    if (MathF.Abs(point.X) <= half.X && MathF.Abs(point.Y) <= half.Y) highest = MathF.Max(highest, point.Z);
                }
            }
        }
        return highest;

        Vector3 At(int index) => Vector3.Transform(runtimeMesh.Vertices[runtimeMesh.Indices[index]].Position, toPlace);
    }

    public bool IsDented(float epsilon)
    {
        if (runtimeMesh is null) return false;
        for (int i = 0; i < runtimeMesh.Vertices.Length; i++)
            if (Vector3.DistanceSquared(runtimeMesh.Vertices[i].Position, sourceMesh.Vertices[i].Position) > epsilon * epsilon) return true;
        return false;
    }

    /// <summary>Shows the shared mesh without dents again.</summary>
    public void Repair()
    {
        if (runtimeMesh is null) return;
        runtimeMesh = null;
        NormalsAreOld = false;
        if (looks != null) looks.Mesh = sourceMesh;
    }
}

/// <summary>An impact in world space: its centres, the weight of each, and the direction of the push.</summary>
readonly ref struct Blow
{
    public required ReadOnlySpan<Vector3> Centres { get; init; }
    public required ReadOnlySpan<float> Weights { get; init; }
    public required Vector3 Push { get; init; } // unit length
    public required float Radius { get; init; }
    public required float Depth { get; init; }
    public required float VerticalSpread { get; init; }
    public required float MostAtOnce { get; init; }
    public required float MostInAll { get; init; }
    public required float FirmFrom { get; init; }
    public required float FirmTo { get; init; }
}
