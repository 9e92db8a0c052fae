using System.Numerics;
using Kestrava.Engine.Rooms;

namespace Kestrava.Game.World;

/// <summary>Spawns objects of the room at places of the world.</summary>
public static class WorldSpawn
{
    /// <param name="prepare">runs when the object stands at its place, before anybody else sees it</param>
    public static NetworkedObject SpawnWorld(string template, Vector3 worldPosition, Quaternion rotation,
        PlayerRef inputAuthority = default,
        Action<NetworkedObject>? prepare = null) => RoomRunner.Spawn(template, spawned =>
        {
            spawned.Transform.SetPose(WorldOriginManager.LocalFromWorld(worldPosition), rotation);
            prepare?.Invoke(spawned);
        }, inputAuthority);
}
