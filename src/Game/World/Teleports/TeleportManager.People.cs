/*
 * Puts a character on foot at a new pose, either directly or after a search for ground and free
 * space. The asynchronous path waits for the destination to load, converts world to local
 * coordinates, casts a ray for the ground, looks for a clear spot and only then sets the pose.
 * Every path ends in the same pose method, which checks authority and raises the event. A shared
 * counter lets a newer asynchronous request cancel those still waiting.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.Characters;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.Vehicles.Sync;

namespace Kestrava.Game.World.Teleports;

// Characters are placed on the ground below the position, or beside the car or person that stands there.
public sealed partial class TeleportManager
{
    const float LeastReach = 2; // metres above and below the position that are searched for ground
    const float StandingLift = 0.05f; // m
    const float ElbowRoom = 0.4f, StepsAside = 5; // metres around a person, and at most from the position

    /// <summary>
    /// Only the asynchronous method raises this, so a direct teleport does not cancel one that is
    /// still loading.
    /// </summary>
    static int walks; // number of the latest teleport on foot, which cancels earlier ones

    public static event Action<CharacterManager>? CharacterTeleported;

    static CharacterManager? LocalCharacter => CharacterManager.LocalInstance;
    static bool IsOnFoot => LocalCharacter is var character && character != null && !character.IsInVehicle;

    public static bool HasCharacterStateAuthority(CharacterManager? character) => character != null && character.HasStateAuthority;

    /// <summary>Returns false if the character is in a car by now, because it moves with the car.</summary>
    public static bool TeleportCharacterToPose(CharacterManager? character, Vector3 localPosition, Quaternion rotation,
        MotionSync.TeleportMotionPolicy motionPolicy, float intangibleSeconds)
    {
        if (!HasCharacterStateAuthority(character) || character!.IsInVehicle) return false;
        character.motionSync.Teleport(WorldOriginManager.WorldFromLocal(localPosition), rotation, motionPolicy);
        character.localCharacterController.SetRotation(Maths.ToEuler(rotation).Y);
        character.characterCameraMode.SetPlayer(character.Transform, character.localCharacterController); // or the character would turn back to the old view
        character.localCharacterController.ResetMovementState();
        if (intangibleSeconds > 0) IntangibilityUtility.RequestPhaseFor(character, intangibleSeconds, GhostGrace);
        // Raised last, so handlers run after the view and movement state have been reset.
        CharacterTeleported?.Invoke(character);
        return true;
    }

    public static bool TeleportCharacterToGroundedPose(CharacterManager? character, Vector3 desiredLocalXZ, Quaternion rotation,
        MotionSync.TeleportMotionPolicy motionPolicy, float intangibleSeconds) =>
        TryComputeGroundedLocalPosition(character, desiredLocalXZ, out var grounded)
        && TeleportCharacterToPose(character, grounded, rotation, motionPolicy, intangibleSeconds);

    /// <summary>
    /// Converts with the origin as it is at the time of the call, so after a wait the local
    /// position fits the current origin.
    /// </summary>
    public static bool TeleportCharacterToGroundedPoseWorld(CharacterManager? character, Vector3 desiredWorldXZ, Quaternion rotation,
        MotionSync.TeleportMotionPolicy motionPolicy, float intangibleSeconds) =>
        TeleportCharacterToGroundedPose(character, WorldOriginManager.LocalFromWorld(desiredWorldXZ), rotation, motionPolicy, intangibleSeconds);

    public static async Task<bool> TeleportCharacterToGroundedPoseWorldAsync(CharacterManager? character, Vector3 desiredWorldXZ,
        Quaternion rotation, MotionSync.TeleportMotionPolicy motionPolicy, float intangibleSeconds)
    {
        if (!HasCharacterStateAuthority(character)) return false;
        int own = ++walks;
        for (int attempt = 0; attempt < Attempts; attempt++)
        {
            // A newer request has raised the counter during the wait, so this one ends without
            // moving anyone.
            if (!await WarmupDestinationAsync(desiredWorldXZ) || own != walks) return false;
            // False also when the character has got into a car or lost authority; the loop then
            // loads and tries once more before giving up.
            if (TeleportCharacterToGroundedPoseWorld(character, desiredWorldXZ, rotation, motionPolicy, intangibleSeconds)) return true;
        }
        return false;
    }

    static bool TryComputeGroundedLocalPosition(CharacterManager? character, Vector3 desired, out Vector3 grounded)
    {
        grounded = desired;
        if (character == null) return false;
        // With a capsule 1.8 m high the reach is 2 m: the ray starts 2 m above the position and
        // ends 2 m below it, so ground 3 m down is not found.
        float reach = MathF.Max(character.capsule.Height, LeastReach);
        if (!PhysicsWorld.Raycast(desired + Vector3.UnitY * reach, -Vector3.UnitY, 2 * reach, out var hit, GroundedPlacementUtility.GroundMask)) return false;
        var below = desired with { Y = hit.Point.Y + StandingLift };
        // Two people each need 0.4 m, hence 0.8 m between their centres.
        bool isClear = GroundedPlacementUtility.TryFindClearPositionNear(below, ElbowRoom, character.capsule.Height, [character.capsule], StepsAside,
            out var clear, includeCenter: true, spot => IsOnSameRoad(below, spot) && !character.IsAnotherPlayerAt(spot, 2 * ElbowRoom));
        // Without a clear spot the character still goes to the ground point itself, so only
        // missing ground or a null character makes this method fail.
        grounded = isClear ? clear : below;
        return true;
    }
}
