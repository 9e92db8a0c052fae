using System.Numerics;
using System.Runtime.InteropServices;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.World;

/// <summary>A placed copy of a prototype in the <see cref="InstancedPropLibrary"/>, with its pose, scale and colour.</summary>
public record struct ThingPlace(int Kind, Vector3 Position, float Yaw, float Pitch, Vector3 Scale, Vector3 Tint)
{
    public readonly Matrix4x4 Pose => Matrix4x4.CreateScale(Scale) * Matrix4x4.CreateRotationX(Pitch) * Matrix4x4.CreateRotationY(Yaw)
        * Matrix4x4.CreateTranslation(Position);

    /// <summary>The same placement, relative to a corner.</summary>
    public readonly ThingPlace From(Vector2 corner) => this with { Position = Position - new Vector3(corner.X, 0, corner.Y) };

    /// <summary>Draws all placements under a parent object, one batch for each kind.</summary>
    public static InstancedMesh[] Show(IEnumerable<ThingPlace> places, InstancedPropLibrary library, SceneObject parent) =>
        [.. places.GroupBy(place => place.Kind).Select(kind => parent.Add<InstancedMesh>(copies =>
        {
            copies.Levels = library.LevelsOf(kind.Key);
            foreach (var place in kind) copies.Add(new InstancedMesh.Copy(place.Pose, new(place.Tint, 1)));
        }))];
}

/// <summary>A light of the world, such as a street lamp or a tunnel lamp. Packed without padding, so that equal lamps give identical files.</summary>
[StructLayout(LayoutKind.Sequential, Pack = 1)]
public record struct LampPlace(Vector3 Position, Vector3 Direction, Vector3 Color, float Range, float Angle, float Falloff, bool IsAlwaysOn)
{
    public readonly LampPlace From(Vector2 corner) => this with { Position = Position - new Vector3(corner.X, 0, corner.Y) };
}
