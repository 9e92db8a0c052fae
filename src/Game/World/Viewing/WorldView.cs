/*
 * Holds a named camera pose and saves lists of them in binary form, with WriteAll and ReadAll
 * agreeing on order and types.
 */
using System.Numerics;

namespace Kestrava.Game.World.Viewing;

/// <summary>A scenic viewpoint in the world.</summary>
/// <param name="Yaw">degrees; 0 looks north</param>
public record struct WorldView(string Name, Vector3 Position, float Yaw, float Pitch)
{
    public static void WriteAll(BinaryWriter file, IReadOnlyCollection<WorldView> views)
    {
        // Goes first, since ReadAll sizes its array by it.
        file.Write(views.Count);
        foreach (var view in views)
        {
            file.Write(view.Name);
            file.Write(view.Position.X);
            file.Write(view.Position.Y);
            file.Write(view.Position.Z);
            file.Write(view.Yaw);
            file.Write(view.Pitch);
        }
    }

    public static WorldView[] ReadAll(BinaryReader file)
    {
        var views = new WorldView[file.ReadInt32()];
        // Arguments are evaluated from left to right, so the reads keep the order of WriteAll.
        for (int i = 0; i < views.Length; i++)
            views[i] = new(file.ReadString(), new(file.ReadSingle(), file.ReadSingle(), file.ReadSingle()), file.ReadSingle(),
                file.ReadSingle());
        return views;
    }
}
