using System.Numerics;

namespace Kestrava.Engine.Drawing;

/// <summary>All copies of one part of a mesh that show the same material in the present view: one draw call.</summary>
sealed class Batch(Mesh mesh, int part, Material? material, bool dissolves)
{
    public const int Whole = -1; // for shadows, which need no materials

    public readonly Mesh Mesh = mesh;
    public readonly int Part = part;
    public readonly Material? Material = material;
    public readonly bool Dissolves = dissolves; // on the way to another level of detail

    public Instance[] Instances = new Instance[4];
    public int Count, First;
    public float Nearest;

    public void Add(in Instance instance, float distance)
    {
        if (Count == Instances.Length) Array.Resize(ref Instances, Count * 2);
        Instances[Count++] = instance;
        if (Count == 1 || distance < Nearest) Nearest = distance;
    }
}
