using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>Binds a socket to a triangle of a car's body, so that it moves along when the body is dented.</summary>
public sealed class SocketSurfaceBinding
{
    public Transform? socket;
    public MeshRenderer? targetMesh;
    public int vertexIndex0, vertexIndex1, vertexIndex2;
    public Vector3 barycentricWeights;
    public float normalOffset; // metres above the triangle
    public bool trackRotation;
    public Quaternion originalLocalRotation = Quaternion.Identity;

    const float LeastArea = 0.0001f; // m², twice the area of a triangle; a smaller one has no reliable normal
    Vector3 beside; // metres in the mesh's space, if the triangle is not directly below the socket

    /// <summary>The socket keeps its distance from the body below it, and its own direction.</summary>
    public static SocketSurfaceBinding ToNearestTriangle(Transform socket, MeshRenderer skin)
    {
        var mesh = skin.Mesh!;
        var (place, best, nearest) = (socket.LocalPosition, 0, float.MaxValue);
        for (int i = 0; i < mesh.Indices.Length; i += 3)
        {
            var middle = (At(i) + At(i + 1) + At(i + 2)) / 3;
            if (Vector3.DistanceSquared(middle, place) is var distance && distance < nearest
                && Vector3.Cross(At(i + 1) - At(i), At(i + 2) - At(i)).Length() > LeastArea) (best, nearest) = (i, distance);
        }
        Vector3 a = At(best), ab = At(best + 1) - a, ac = At(best + 2) - a, normal = Vector3.Cross(ab, ac), to = place - a;
        float area = MathF.Max(normal.LengthSquared(), LeastArea * LeastArea);
        float second = Maths.Clamp01(Vector3.Dot(Vector3.Cross(to, ac), normal) / area);
        float third = Math.Clamp(Vector3.Dot(Vector3.Cross(ab, to), normal) / area, 0, 1 - second);
        var above = place - (a + ab * second + ac * third);
        normal = Maths.SafeNormalize(normal);
        float height = Vector3.Dot(above, normal);
        return new()
        {
            socket = socket, targetMesh = skin,
            vertexIndex0 = (int)mesh.Indices[best], vertexIndex1 = (int)mesh.Indices[best + 1], vertexIndex2 = (int)mesh.Indices[best + 2],
            barycentricWeights = new(1 - second - third, second, third),
            normalOffset = height, beside = above - normal * height, originalLocalRotation = socket.LocalRotation,
        };

        Vector3 At(int index) => mesh.Vertices[mesh.Indices[index]].Position;
    }

    public void UpdateSocket(ReadOnlySpan<Vertex> deformedVertices)
    {
        if (socket == null || targetMesh == null) return;
        if (Math.Max(vertexIndex0, Math.Max(vertexIndex1, vertexIndex2)) >= deformedVertices.Length) return;
        Vector3 a = deformedVertices[vertexIndex0].Position, b = deformedVertices[vertexIndex1].Position, c = deformedVertices[vertexIndex2].Position;
        var skin = targetMesh.Transform;
        var place = skin.TransformPoint(a * barycentricWeights.X + b * barycentricWeights.Y + c * barycentricWeights.Z + beside);
        var normal = Vector3.Cross(b - a, c - a);
        if (normal.Length() <= LeastArea)
        {
            socket.Position = place;
            return;
        }
        normal = Vector3.Normalize(skin.TransformDirection(normal));
        socket.SetPose(place + normal * normalOffset, trackRotation ? Maths.LookRotation(normal) : skin.Rotation * originalLocalRotation);
    }
}
