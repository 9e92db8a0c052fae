using System.Numerics;
using Kestrava.Engine.Rooms;

namespace Kestrava.Game.World;

/// <summary>Spawns networked objects at world positions.</summary>
public static class WorldSpawn
{
    /// <param name="prepare">runs when the object is at its position, before other players see it</param>
    public static NetworkedObject SpawnWorld(string template, Vector3 worldPosition, Quaternion rotation,
        PlayerRef inputAuthority = default,
        Action<NetworkedObject>? prepare = null) => RoomRunner.Spawn(template, spawned =>
        {
            spawned.Transform.SetPose(WorldOriginManager.LocalFromWorld(worldPosition), rotation);
            prepare?.Invoke(spawned);
        }, inputAuthority);
}
