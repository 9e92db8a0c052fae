using System.Numerics;
using System.Text.Json.Serialization;
using Kestrava.Engine.Drawing;

namespace Kestrava.Game.CarLooks;

/// <summary>A place on a car where parts are attached, and its direction, in the car's local space.</summary>
/// <param name="Room">share of its width that a part can keep here</param>
public readonly record struct CarSocket(string Name, Vector3 Position, Quaternion Rotation, float Room = 1)
{
    [JsonIgnore] public bool IsExhaust => Name.StartsWith("socket_exhaust", StringComparison.Ordinal);
}

/// <summary>A door or lid turns about this line; the angle opens it fully, in degrees.</summary>
public readonly record struct CarHinge(Vector3 Position, Vector3 Axis, float OpenAngle);

public enum CarLightRole { Head, Rear, Stop, LeftSignal, RightSignal }

/// <summary>The meshes that glow while a light is on, and where its beam begins. The dark lamp belongs to the part itself.</summary>
public sealed class CarLight
{
    public CarLightRole Role;
    public Vector3 Position, Direction;
    [JsonIgnore] public Mesh[] Levels = [];
}

/// <summary>
/// One piece of a car that can be taken off: three meshes, from close by to far away, and the places on it where other things are fixed.
/// The sub-meshes are named after <see cref="CarMaterial"/>; a level may be empty.
/// </summary>
public sealed class CarPart
{
    public const int LevelCount = 3;

    public string Name = "";
    public CarHinge? Hinge;
    public CarSocket[] Sockets = [];
    public CarLight[] Lights = [];
    [JsonIgnore] public Mesh[] Levels = [];

    public CarSocket? FindSocket(string name)
    {
        foreach (var socket in Sockets)
            if (socket.Name == name) return socket;
        return null;
    }

    /// <summary>
    /// Its scale at one of several places side by side, so that neighbours do not overlap. It gets slimmer, not shorter, so that its end still sticks out.
    /// </summary>
    public Vector3 SizeAmong(IEnumerable<Vector3> places, Vector3 here)
    {
        float room = places.Where(place => place != here).Select(place => Vector3.Distance(place, here)).DefaultIfEmpty(float.MaxValue).Min();
        float share = MathF.Min(room / Levels[0].Bounds.Size.X, 1);
        return new(share, share, 1);
    }
}
