/*
 * Owns one mesh and one copy of the material template. Created allocates the mesh at a fixed size,
 * SetPoints rewrites its vertices in place, and PushFocus moves the car along the line through the
 * material alone. Only SetPoints turns the mesh renderer on, so after Clear a call of Show has no
 * visible effect until new points arrive.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Navigation.RoadLines;

/// <summary>Draws a line on the road. Its owner decides when the mesh changes; in between only the car's position on it changes.</summary>
public sealed class RoadLineRenderer : Component
{
    /// <summary>
    /// Compared with the values last written, not those of the last frame, so slow movement adds
    /// up: at 0.04 metres a frame, the third frame is written with 0.12.
    /// </summary>
    const float FocusTolerance = 0.1f, SpeedTolerance = 0.25f; // metres, metres per second

    [Needed] public Material _materialTemplate = null!;
    public int _maximumPointCapacity = 64;
    public float _surfaceOffset = 0.05f; // metres above the road

    MeshRenderer _meshRenderer = null!;
    RoadLineMaterial _material = null!;
    Mesh _mesh = null!;

    public float TailMeters => _material.TailMeters;
    public float VisibleEndMeters => _material.VisibleEndMeters;

    protected override void Created()
    {
        // Each point has two vertices and each gap two triangles, so 64 points take 128 vertices
        // and 378 indices. With fewer than two points there would be no gap.
        int capacity = Math.Max(_maximumPointCapacity, 2);
        _mesh = new()
        {
            Name = "Road Line", IsRewritten = true, KeepsTriangles = true, Vertices = new Vertex[2 * capacity], Indices = new uint[6 * (capacity - 1)],
        };
        RoadLineMeshBuilder.FillIndices(_mesh.Indices);
        _material = new(_materialTemplate);
        _meshRenderer = Object.Add<MeshRenderer>(line => (line.Materials, line.Mesh, line.CastsShadows) = ([_material.Instance], _mesh, false));
        _meshRenderer.IsEnabled = false;
    }

    protected override void Destroyed() => _material.Destroy();

    public void SetPoints(RoadLinePoint[] points, int count)
    {
        int used = RoadLineMeshBuilder.Build(points, count, RoadLineMeshBuilder.DefaultWidth, _surfaceOffset, _mesh.Vertices, out var bounds);
        _meshRenderer.IsEnabled = used >= 2;
        if (used < 2) return;
        // The indices are filled only once and cover the full capacity, so vertices left from a
        // longer line would still be drawn.
        _mesh.Vertices.AsSpan(2 * used).Fill(_mesh.Vertices[2 * used - 1]); // the unused triangles get no size
        (_mesh.BoundsMin, _mesh.BoundsMax) = (bounds.Min, bounds.Max);
        _mesh.Touch();
    }

    public void PushFocus(float metres, float metresPerSecond) => _material.TrySetFocusAnchor(metres, metresPerSecond, FocusTolerance, SpeedTolerance);
    public void InvalidateFocus() => _material.InvalidateAnchor();

    public void ApplyStyle(Vector4 window, float tilesPerMetre)
    {
        _material.SetWindow(window);
        _material.SetTilesPerMetre(tilesPerMetre);
    }

    public void Show(float seconds) => _material.Show(seconds);
    public void Hide(float seconds) => _material.Hide(seconds);

    public void Clear()
    {
        _material.InvalidateAnchor();
        _meshRenderer.IsEnabled = false;
    }
}
