/*
 * Moves a socket to a point on one triangle of a deformed mesh, given by three vertex indices and
 * their weights. UpdateSocket has to be called with the dented vertices, in mesh space, whenever
 * they change; nothing here does it by itself.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks;

/// <summary>Fixes something to a triangle of a car's skin, so that it goes along when the skin is dented.</summary>
public sealed class SocketSurfaceBinding
{
    public Transform? socket;
    public MeshRenderer? targetMesh;
    public int vertexIndex0, vertexIndex1, vertexIndex2;
    public Vector3 barycentricWeights;
    public float normalOffset; // metres above the triangle
    public bool trackRotation;
    public Quaternion originalLocalRotation = Quaternion.Identity;

    public void UpdateSocket(ReadOnlySpan<Vertex> deformedVertices)
    {
        if (socket == null || targetMesh == null) return;
        if (Math.Max(vertexIndex0, Math.Max(vertexIndex1, vertexIndex2)) >= deformedVertices.Length) return;
        Vector3 a = deformedVertices[vertexIndex0].Position, b = deformedVertices[vertexIndex1].Position, c = deformedVertices[vertexIndex2].Position;
        var skin = targetMesh.Transform;
        var place = skin.TransformPoint(a * barycentricWeights.X + b * barycentricWeights.Y + c * barycentricWeights.Z);
        var normal = Vector3.Cross(b - a, c - a);
        // The length of the cross product is twice the triangle's area. A triangle squashed to
        // almost nothing has no usable direction, so the socket follows in position, without the
        // offset, and keeps its rotation.
        if (normal.Length() <= 0.0001f)
        {
            socket.Position = place;
            return;
        }
        normal = Vector3.Normalize(skin.TransformDirection(normal));
        socket.SetPose(place + normal * normalOffset, trackRotation ? Maths.LookRotation(normal) : skin.Rotation * originalLocalRotation);
    }
}
