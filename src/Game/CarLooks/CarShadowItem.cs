using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.CarLooks;

/// <summary>A thin mesh that lies on the ground: each of its vertices is projected onto whatever is below.</summary>
public sealed class CarShadowItem
{
    const float Unmoved = 1e-7f; // metres²

    readonly MeshRenderer meshRenderer;
    readonly Mesh runtimeMesh;
    readonly Vector3[] defaultVertexPositions, onGround;
    Matrix4x4 fallenFrom; // the matrix with which the vertices were projected last
    float currentOffsetY;

    public CarShadowItem(MeshRenderer renderer, float minOffsetY)
    {
        (meshRenderer, runtimeMesh, currentOffsetY) = (renderer, renderer.Mesh!.Copy(), minOffsetY);
        runtimeMesh.IsRewritten = true;
        renderer.Mesh = runtimeMesh;
        defaultVertexPositions = [.. runtimeMesh.Vertices.Select(static vertex => vertex.Position)];
        onGround = new Vector3[defaultVertexPositions.Length];
    }

    public void SetVisible(bool isVisible) => meshRenderer.IsEnabled = isVisible;

    /// <summary>Projects the mesh onto the ground. Rough ground raises it, so that no bump sticks out.</summary>
    /// <param name="cast">from the mesh to the world, aligned with the ground under the car</param>
    /// <param name="nonPlanarityDivider">metres off a plane at which it is lifted most</param>
    /// <param name="blend">share of the remaining way to the new height that this call covers</param>
    public void Update(in Matrix4x4 cast, float minOffsetY, float maxOffsetY, int mask, float maxDistance, float nonPlanarityDivider, float blend)
    {
        if (cast != fallenFrom && !TryFall(cast, mask, maxDistance))
        {
            SetVisible(false);
            return;
        }
        float rough = Maths.Clamp01(Unevenness() / nonPlanarityDivider);
        currentOffsetY += (Maths.Lerp(minOffsetY, maxOffsetY, rough) - currentOffsetY) * blend;
        Place(currentOffsetY);
    }

    /// <summary>Casts more than a hundred rays, but only once for a car at rest.</summary>
    bool TryFall(in Matrix4x4 cast, int mask, float maxDistance)
    {
        fallenFrom = default;
        for (int i = 0; i < onGround.Length; i++)
        {
            var place = Vector3.Transform(defaultVertexPositions[i], cast);
            if (!PhysicsWorld.Raycast(place + Vector3.UnitY * maxDistance, -Vector3.UnitY, maxDistance * 2, out var hit, mask)) return false;
            onGround[i] = place with { Y = hit.Point.Y };
        }
        fallenFrom = cast;
        return true;
    }

    /// <summary>For a level floor.</summary>
    public void LieFlat(in Matrix4x4 cast, float height)
    {
        for (int i = 0; i < onGround.Length; i++) onGround[i] = Vector3.Transform(defaultVertexPositions[i], cast) with { Y = height };
        Place(0);
    }

    /// <summary>The greatest distance of the ground from the plane that fits it best.</summary>
    float Unevenness()
    {
        const float Degenerate = 1e-6f;
        var middle = Vector3.Zero;
        foreach (var point in onGround) middle += point;
        middle /= onGround.Length;
        float xx = 0, zz = 0, xz = 0, xy = 0, zy = 0;
        foreach (var point in onGround)
        {
            var away = point - middle;
            (xx, zz, xz, xy, zy) = (xx + away.X * away.X, zz + away.Z * away.Z, xz + away.X * away.Z, xy + away.X * away.Y, zy + away.Z * away.Y);
        }
        float area = xx * zz - xz * xz, right = 0, ahead = 0;
        if (MathF.Abs(area) > Degenerate) (right, ahead) = ((xy * zz - zy * xz) / area, (zy * xx - xy * xz) / area);
        float most = 0;
        foreach (var point in onGround) most = MathF.Max(most, MathF.Abs(point.Y - middle.Y - right * (point.X - middle.X) - ahead * (point.Z - middle.Z)));
        return most;
    }

    void Place(float above)
    {
        Matrix4x4.Invert(meshRenderer.Transform.LocalToWorld, out var toMesh);
        bool hasMoved = false;
        for (int i = 0; i < onGround.Length; i++)
        {
            var place = Vector3.Transform(onGround[i] + new Vector3(0, above, 0), toMesh);
            ref var position = ref runtimeMesh.Vertices[i].Position;
            if (Vector3.DistanceSquared(place, position) <= Unmoved) continue;
            (position, hasMoved) = (place, true);
        }
        if (hasMoved)
        {
            runtimeMesh.MeasureBounds();
            runtimeMesh.Touch();
        }
        SetVisible(true);
    }
}
