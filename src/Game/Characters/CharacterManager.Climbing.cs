using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.World;

namespace Kestrava.Game.Characters;

// Shows how the character gets into a seat and out again, and finds the place where it stands afterwards.
public sealed partial class CharacterManager
{
    const float BesideDoor = 0.62f, BehindHips = 0.12f; // metres outside the door and behind the hips at which a character stands to get in
    const float Ducks = 0.30f, Slides = 0.75f, Shuts = 0.25f; // seconds
    const float AtDoor = 2.2f; // metres from the seat within which getting in is animated
    const float Halts = 0.4f;  // metres a second; in a faster car, getting in and out is not animated
    const float Stands = 0.7f; // cosine of the car's tilt; not animated on its side or roof either, where the character would climb head down
    const float ExitProbeRadius = 0.35f, ExitProbeHeight = 1.8f, ExitSearchRadius = 2.5f, ExitFallbackSearchRadius = 5; // metres
    const float BehindCar = 3.8f; // metres from its middle
    const float HighestStep = 0.6f; // metres above the seat; a hillside is lower, a railing higher
    static readonly Vector3 Chest = new(0, 0.9f, 0); // over the feet
    const float GhostAfterExit = 0.5f, GhostGrace = 0.15f; // seconds

    Routine? climbing;

    // ---- in

    void BindCharacterToVehicleSeat(VehicleManager car, int seat)
    {
        if (!car.TryGetSeatIkHandler(seat, out var place)) return;
        bool comesFromSeat = IsInVehicle;
        bool satBefore = !IsStarted || !car.IsStarted; // one of the two has only just spawned here, with the seat already taken
        bool climbs = !comesFromSeat && !satBefore && CanClimb(car) && Vector3.Distance(Transform.Position, place.root.Position) < AtDoor;
        StopClimbing();
        (currentVehicle, seatIndex, lostDriver) = (car, seat, default);
        IntangibilityUtility.ClearIntangibility(this);
        localCharacterController.IsEnabled = capsule.IsEnabled = motionSync.IsEnabled = false;
        Object.SetParent(place.root.Object);
        ApplyCharacterShadowSettings();
        characterAnimator.seatHeight = place.ikHandler.body?.LocalPosition.Y;
        characterAnimator.SetSeated(true);
        ClearVehicleActionPending();
        if (climbs) climbing = StartRoutine(ClimbIn(place));
        else
        {
            if (!comesFromSeat && characterAnimator.animator is var body && body != null) body.Rebind(); // no blending through the roof
            FinishSeatBind(place, comesFromSeat);
        }
        OnVehicleStateChanged?.Invoke(true);
    }

    IEnumerator<Wait> ClimbIn(VehicleSeat place)
    {
        try
        {
            OpenDoor(place, true);
            var (from, turn) = (Transform.LocalPosition, Transform.LocalRotation);
            for (float time = 0; time < Ducks + Slides; time += Clock.FrameTime)
            {
                float share = Ease((time - Ducks) / Slides); // the head goes down before the body goes in
                Transform.SetLocalPose(Vector3.Lerp(from, Vector3.Zero, share), Maths.Slerp(turn, Quaternion.Identity, Ease(time / (Ducks + Slides))));
                yield return Wait.NextFrame;
            }
            FinishSeatBind(place);
            yield return Wait.Seconds(Shuts);
        }
        finally
        {
            OpenDoor(place, false);
        }
    }

    /// <param name="comesFromSeat">true when changing seats: a driver then keeps the current camera, a passenger does not</param>
    void FinishSeatBind(VehicleSeat place, bool comesFromSeat = false)
    {
        Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
        characterIKManager.SetIK(place.ikHandler);
        if (!HasStateAuthority) return;
        if (currentVehicle!.carManager.carContentLoader is var looks && looks != null) looks.RequestOccupantInterior();
        References.SetCurrentVehicle(currentVehicle);
        CameraManager.Instance?.SetCurrentVehicle(currentVehicle!, isDriver, preserveCameraIndex: comesFromSeat && isDriver);
        playerVehicleStateManager.EnterVehicle(currentVehicle!, isDriver);
    }

    // ---- out

    void BeginVehicleExitTransition()
    {
        StopClimbing();
        var car = currentVehicle!;
        bool climbs = CanClimb(car), hasSeat = car.TryGetSeatIkHandler(seatIndex, out var place);
        seatIndex = -1;
        if (HasStateAuthority && car.carManager.carContentLoader is var looks && looks != null) looks.ReleaseOccupantInterior();
        if (hasSeat) climbing = StartRoutine(ClimbOut(place, climbs));
        else StandUp();
    }

    IEnumerator<Wait> ClimbOut(VehicleSeat place, bool takesTime)
    {
        if (HasStateAuthority) LeaveSeatView();
        characterIKManager.ClearIK();
        var outside = place.root.InverseTransformPoint(ResolveVehicleExitPose(place));
        if (!takesTime)
        {
            Transform.SetLocalPose(outside, Quaternion.Identity);
            StandUp();
            yield break;
        }
        try
        {
            OpenDoor(place, true);
            yield return Wait.Seconds(Shuts);
            float side = MathF.Sign(outside.X);
            bool stands = false;
            for (float time = 0; time < Slides + Ducks; time += Clock.FrameTime)
            {
                Transform.SetLocalPose(Vector3.Lerp(Vector3.Zero, outside, Ease(time / Slides)), Maths.Euler(0, side * 75 * Ease(time / Slides), 0));
                if (!stands && time > Ducks) characterAnimator.SetSeated(!(stands = true));
                yield return Wait.NextFrame;
            }
            StandUp();
            yield return Wait.Seconds(Shuts);
        }
        finally
        {
            OpenDoor(place, false);
        }
    }

    /// <summary>Gives camera and controls back to the local player's character.</summary>
    void LeaveSeatView()
    {
        playerVehicleStateManager.ExitVehicle();
        CameraManager.Instance?.ExitVehicle();
    }

    void StandUp()
    {
        (currentVehicle, seatIndex) = (null, -1);
        if (Object.Parent != null) Object.SetParent(null);
        characterIKManager.ClearIK();
        characterAnimator.SetSeated(false);
        ApplyCharacterShadowSettings();
        Transform.Rotation = Maths.Euler(0, Maths.ToEuler(Transform.Rotation).Y, 0);
        motionSync.IsEnabled = true;
        if (HasStateAuthority)
        {
            capsule.IsEnabled = localCharacterController.IsEnabled = true;
            localCharacterController.ResetMovementState();
            motionSync.Jump();
            WalkOutOfOthers();
            References.SetCurrentVehicle(null);
        }
        JoinEmoteUnderway(); // the player may have started an emote: on their own peer, the character stood up earlier
        OnVehicleStateChanged?.Invoke(false);
    }

    /// <summary>If the character stands inside a solid car or another character, lets it walk out instead of being flung out.</summary>
    internal void WalkOutOfOthers()
    {
        if (IntangibilityUtility.HasActorOverlap(this)) IntangibilityUtility.RequestPhaseFor(this, GhostAfterExit, GhostGrace);
    }

    bool CanClimb(VehicleManager car) => CharacterVisible && car.vehicleRigidbody.Velocity.Length() < Halts && car.Transform.Up.Y > Stands;

    void StopClimbing() => StopRoutine(climbing);

    // ---- doors and places

    /// <summary>
    /// Finds room beside the seat's own door, else on the other side, else behind the car. With walls all round, the character stays where it is.
    /// </summary>
    Vector3 ResolveVehicleExitPose(VehicleSeat seat)
    {
        var car = currentVehicle!.Transform;
        var beside = BesideSeat(seat);
        var inCar = car.InverseTransformPoint(beside);
        var behind = car.TransformPoint(new(0, 0, -BehindCar));
        if (FindRoom(beside, ExitSearchRadius, out var clear) || FindRoom(car.TransformPoint(inCar with { X = -inCar.X }), ExitSearchRadius, out clear)
            || FindRoom(behind, ExitSearchRadius, out clear) || FindRoom(behind, ExitFallbackSearchRadius, out clear)) return clear;
        // around remote players, the ground may not be loaded here
        if (HasStateAuthority) GameLog.Warn($"[CharacterManager] Could not find a clear exit point for '{Name}'.");
        return Transform.Position;

        bool FindRoom(Vector3 place, float radius, out Vector3 clear) => GroundedPlacementUtility.TryFindClearPositionNear(
            place, ExitProbeRadius, ExitProbeHeight, null, radius, out clear, includeCenter: true, IsOpenWay);

        // neither behind nor on a wall beside the car, nor under a bridge
        bool IsOpenWay(Vector3 spot)
        {
            var way = spot - seat.root.Position;
            return way.Y < HighestStep && !PhysicsWorld.Raycast(seat.root.Position + Chest, way, way.Length(), out _, GroundedPlacementUtility.GroundMask);
        }
    }

    static void OpenDoor(VehicleSeat seat, bool isOpen)
    {
        if (seat.door != null) seat.door.IsOpen = isOpen;
    }

    static float Ease(float share) => Maths.SmoothStep(share);

    internal static Vector3 BesideSeat(VehicleSeat seat)
    {
        var body = seat.root.Object.Parent!.Transform;
        var place = seat.root.LocalPosition;
        float side = MathF.Sign(place.X), flank = seat.door != null ? MathF.Abs(seat.door.Hinge.Position.X) : 0.85f;
        return body.TransformPoint(new(side * (flank + BesideDoor), place.Y, place.Z - BehindHips));
    }

    void Face(Vector3 way)
    {
        float wanted = MathF.Atan2(way.X, way.Z) * Maths.Degrees, yaw = Maths.ToEuler(Transform.Rotation).Y;
        localCharacterController.SetRotation(yaw + Maths.DeltaAngle(yaw, wanted) * MathF.Min(1, 9 * Clock.FrameTime));
    }
}
