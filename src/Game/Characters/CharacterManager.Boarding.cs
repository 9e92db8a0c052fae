using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.World;
using Kestrava.Realtime;

namespace Kestrava.Game.Characters;

/// <summary>
/// Getting in and out. The seats of the cars say who sits where; every peer shows his copy of a person after them, whatever arrives first. Only the
/// local player asks for a seat.
/// </summary>
public sealed partial class CharacterManager
{
    const float BesideDoor = 0.62f, BehindHips = 0.12f; // metres from the seat's side of the body, where one stands to get in
    const float Approach = 2.2f, MostApproach = 2.5f;   // metres a second; seconds
    const float Reach = 6;                              // metres to the middle of the car; one that has driven off meanwhile is gone
    const float Ducks = 0.30f, Slides = 0.75f, Shuts = 0.25f; // seconds
    const float AtDoor = 2.2f;                          // metres from the seat, from which one is seen to climb in
    const float Halts = 0.4f;                           // metres a second; a faster car is boarded and left at once
    const float ExitProbeRadius = 0.35f, ExitProbeHeight = 1.8f, ExitSearchRadius = 2.5f, ExitFallbackSearchRadius = 5; // metres
    const float BehindCar = 3.8f; // metres from its middle
    const float GhostAfterExit = 0.5f, GhostGrace = 0.15f; // seconds
    const double PendingEnterTimeout = 2.5;             // real seconds

    int seatIndex = -1;
    VehicleManager? pendingVehicle, leftVehicle; // asked for a seat; left, though its seats don't know it yet
    Routine? climbing;

    /// <summary>The car in which he sits, on every peer.</summary>
    public VehicleManager? currentVehicle { get; private set; }
    public bool IsInVehicle => currentVehicle != null;
    public bool isDriver => IsInVehicle && seatIndex == VehicleManager.DriverSeatIndex;
    public int GetCurrentSeatIndex() => seatIndex;

    public NetworkedObject? CurrentVehicleNetworkObject => IsInVehicle ? currentVehicle!.NetworkedObject : null;

    /// <summary>He is on his way into a car or out of it.</summary>
    public bool IsVehicleActionPending { get; private set; }

    public event Action<bool>? OnVehicleStateChanged; // whether he sits in a car

    public bool IsPendingEnterFor(VehicleManager car) => IsVehicleActionPending && pendingVehicle == car;
    public bool HasAppliedVehicleSeatPresentation(VehicleManager car, int seat) => currentVehicle == car && seatIndex == seat && Object.Parent != null;

    // ---- what the local player wants

    /// <summary>Walks to the door of a seat and gets in by it.</summary>
    public void EnterByDoor(VehicleManager car, int seat)
    {
        if (!IsVehicleActionPending && !IsInVehicle && car.TryGetSeat(seat, out var place)) StartRoutine(WalkUp(car, seat, place));
    }

    IEnumerator<Wait> WalkUp(VehicleManager car, int seat, VehicleSeat place)
    {
        IsVehicleActionPending = true;
        for (float time = 0; time < MostApproach && car != null && car.CanEnter(this, seat); time += Clock.FrameTime)
        {
            var way = (BesideSeat(place) - Transform.Position) with { Y = 0 };
            if (way.Length() < 0.12f) break;
            localCharacterController.Guided = Vector3.Normalize(way) * MathF.Min(Approach, way.Length() * 4 + 0.4f);
            Face(way.Length() > 0.5f ? way : place.root.Position - Transform.Position);
            yield return Wait.NextFrame;
        }
        localCharacterController.Guided = Vector3.Zero;
        IsVehicleActionPending = false;
        if (car != null && Vector3.Distance(Transform.Position, car.Transform.Position) < Reach) EnterVehicle(car, seat);
    }

    /// <summary>Sits down at once if this peer simulates the car; else asks the one that does, for no longer than he would wait. −1: any seat.</summary>
    public bool EnterVehicle(VehicleManager car, int preferredSeatIndex)
    {
        if (IsVehicleActionPending) return false;
        if (leftVehicle == car) leftVehicle = null;
        (IsVehicleActionPending, pendingVehicle) = (true, car);
        if (!car.GetOnVehicle(this, preferredSeatIndex))
        {
            GameLog.Warn($"[CharacterManager] Could not get on '{car.Name}'.");
            ClearVehicleActionPending();
            return false;
        }
        if (pendingVehicle != null) StartRoutine(GiveUpWaiting(car));
        return true;
    }

    IEnumerator<Wait> GiveUpWaiting(VehicleManager car)
    {
        for (double start = Clock.UnscaledTime; Clock.UnscaledTime - start < PendingEnterTimeout;)
        {
            yield return Wait.NextFrame;
            if (!IsPendingEnterFor(car)) yield break;
        }
        GameLog.Info($"[CharacterManager] Enter timed out. car='{car.Name}'");
        ClearVehicleActionPending();
        if (car != null) car.GetOffVehicle(this);
    }

    /// <summary>The answer is here, or there will be none.</summary>
    public void ClearVehicleActionPending() => (IsVehicleActionPending, pendingVehicle) = (false, null);

    public void ExitVehicle()
    {
        if (seatIndex < 0 || !HasStateAuthority) return;
        var car = leftVehicle = currentVehicle!;
        car.GetOffVehicle(this);
        if (seatIndex >= 0) BeginVehicleExitTransition(); // the car's seats are written elsewhere
    }

    /// <summary>At the wheel of a car that this peer has just brought along.</summary>
    public void Sit(VehicleManager car, int seat = VehicleManager.DriverSeatIndex)
    {
        EnterVehicle(car, seat);
        SetCharacterVisibleState(true);
    }

    public bool SwitchToSeat(int target) => IsInVehicle && currentVehicle!.MovePassengerToSeat(this, target);

    /// <summary>Only he himself and whoever simulates the car put him out of it.</summary>
    [RemoteCall(Senders.Anyone, Receivers.InputAuthority, Key = 3232230251)]
    void ForceExitVehicle(NetworkedObject? car, NetworkedObject? alternateCar, CallInfo call)
    {
        var current = CurrentVehicleNetworkObject;
        if (current == null || current != car && current != alternateCar) return;
        if (call.Sender == RoomRunner.LocalPlayer || call.Sender == current.StateAuthority) ExitVehicle();
    }

    // ---- what the seats say

    void HandleVehicleSeatMembershipChanged(VehicleManager? changed)
    {
        if (!HasSpawned || changed != null && changed != currentVehicle && changed.GetSeatIndex(this) < 0 && changed != leftVehicle) return;
        if (!VehicleManager.TryFindSeatedVehicle(this, out var car, out int seat))
        {
            leftVehicle = null;
            if (seatIndex >= 0) BeginVehicleExitTransition();
        }
        else if (car != leftVehicle && (car != currentVehicle || seat != seatIndex)) BindCharacterToVehicleSeat(car, seat);
    }

    void BindCharacterToVehicleSeat(VehicleManager car, int seat)
    {
        if (!car.TryGetSeat(seat, out var place)) return;
        bool climbs = !IsInVehicle && CharacterVisible && car.vehicleRigidbody.Velocity.Length() < Halts
            && Vector3.Distance(Transform.Position, place.root.Position) < AtDoor;
        StopClimbing();
        (currentVehicle, seatIndex) = (car, seat);
        IntangibilityUtility.ClearIntangibility(this);
        localCharacterController.IsEnabled = capsule.IsEnabled = motionSync.IsEnabled = false;
        Object.SetParent(place.root.Object);
        ApplyCharacterShadowSettings();
        characterAnimator.SetSeated(true);
        ClearVehicleActionPending();
        if (climbs) climbing = StartRoutine(ClimbIn(place));
        else FinishSeatBind(place);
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

    void FinishSeatBind(VehicleSeat place)
    {
        Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
        characterIKManager.SetIK(place.ikHandler);
        if (!HasStateAuthority) return;
        if (currentVehicle!.carManager.carContentLoader is var looks && looks != null) looks.RequestOccupantInterior();
        References.SetCurrentVehicle(currentVehicle);
        if (CameraManager.Instance != null) CameraManager.Instance.SetCurrentVehicle(currentVehicle!, isDriver);
        playerVehicleStateManager.EnterVehicle(currentVehicle!, isDriver);
    }

    // ---- getting up

    void BeginVehicleExitTransition()
    {
        StopClimbing();
        var car = currentVehicle!;
        bool climbs = CharacterVisible && car.vehicleRigidbody.Velocity.Length() < Halts, hasSeat = car.TryGetSeat(seatIndex, out var place);
        seatIndex = -1;
        if (HasStateAuthority && car.carManager.carContentLoader is var looks && looks != null) looks.ReleaseOccupantInterior();
        if (hasSeat) climbing = StartRoutine(ClimbOut(place, climbs));
        else StandUp();
    }

    IEnumerator<Wait> ClimbOut(VehicleSeat place, bool takesTime)
    {
        if (HasStateAuthority)
        {
            playerVehicleStateManager.ExitVehicle();
            if (CameraManager.Instance != null) CameraManager.Instance.ExitVehicle();
        }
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
            if (IntangibilityUtility.HasActorOverlap(this)) IntangibilityUtility.RequestPhaseFor(this, GhostAfterExit, GhostGrace);
            References.SetCurrentVehicle(null);
        }
        OnVehicleStateChanged?.Invoke(false);
    }

    /// <summary>The car goes: whoever is in it stands where it was, before it takes him along.</summary>
    internal static void OnSeatedVehicleDespawned(VehicleManager car)
    {
        foreach (var person in live.ToArray())
        {
            if (person.pendingVehicle == car) person.ClearVehicleActionPending();
            if (person.currentVehicle != car) continue;
            person.StopClimbing();
            bool hasSeat = car.TryGetSeat(person.seatIndex, out var place);
            if (hasSeat) person.Transform.Position = person.ResolveVehicleExitPose(place);
            if (person.HasStateAuthority)
            {
                person.playerVehicleStateManager.ExitVehicle();
                if (CameraManager.Instance != null) CameraManager.Instance.ExitVehicle();
            }
            person.StandUp();
        }
    }

    void StopClimbing() => StopRoutine(climbing);

    // ---- doors and places

    /// <summary>Beside his own door if there is room, else on the other side, else behind the car.</summary>
    Vector3 ResolveVehicleExitPose(VehicleSeat seat)
    {
        var car = currentVehicle!.Transform;
        var beside = BesideSeat(seat);
        var inCar = car.InverseTransformPoint(beside);
        var behind = car.TransformPoint(new(0, 0, -BehindCar));
        if (FindRoom(beside, ExitSearchRadius, out var clear) || FindRoom(car.TransformPoint(inCar with { X = -inCar.X }), ExitSearchRadius, out clear)
            || FindRoom(behind, ExitSearchRadius, out clear) || FindRoom(behind, ExitFallbackSearchRadius, out clear)) return clear;
        GameLog.Warn($"[CharacterManager] Could not find a clear exit point for '{Name}'.");
        return beside;
    }

    static bool FindRoom(Vector3 place, float radius, out Vector3 clear) =>
        GroundedPlacementUtility.TryFindClearPositionNear(place, ExitProbeRadius, ExitProbeHeight, null, radius, out clear, true);

    static void OpenDoor(VehicleSeat seat, bool isOpen)
    {
        if (seat.door != null) seat.door.IsOpen = isOpen;
    }

    static float Ease(float share)
    {
        share = Maths.Clamp01(share);
        return share * share * (3 - 2 * share);
    }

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
