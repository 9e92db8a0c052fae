namespace Kestrava.Engine.Drawing;

/// <summary>All copies of a sub-mesh with the same material in the current view, which take one draw call.</summary>
sealed class Batch(Mesh mesh, int part, int parts, Material? material, bool dissolves)
{
    public readonly Mesh Mesh = mesh;
    public readonly int Part = part, Parts = parts;       // shadows draw several parts at once
    public readonly Material? Material = material;        // null for the shadows of solid parts
    public readonly bool Dissolves = dissolves; // fading into another level of detail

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
