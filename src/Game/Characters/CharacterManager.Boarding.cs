using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Realtime;

namespace Kestrava.Game.Characters;

/// <summary>
/// The character's seat. The cars' seat lists say who sits where, and every peer places its copies of the characters accordingly, in whatever order the updates
/// arrive. Only the player's own game asks for a seat, or leaves one it never asked for.
/// </summary>
public sealed partial class CharacterManager
{
    const float Approach = 2.2f, Hurry = 3.5f; // metres a second to the door, and round the car
    const float MostApproach = 2.5f, MostDetour = 5; // seconds
    const float PastAxle = 1.35f; // metres beyond the axle at which the character passes the bumper
    const float Reach = 6; // metres to the middle of the car; beyond that, it has driven off or the character has travelled elsewhere

    const float ReadingTime = 3, ReturnsWithin = 60, LeavesWithin = 0.7f; // seconds
    const float StrollsAbout = 30; // metres from where the car was lost; further away, the player no longer waits for it
    (string UserId, double Until, Vector3 Place) lostDriver;

    int seatIndex = -1;
    VehicleManager? pendingVehicle; // the car that was asked for a seat

    /// <summary>The car the character sits in, on every peer.</summary>
    public VehicleManager? currentVehicle { get; private set; }
    public bool IsInVehicle => currentVehicle != null;
    public bool isDriver => IsInVehicle && seatIndex == VehicleManager.DriverSeatIndex;
    public int GetCurrentSeatIndex() => seatIndex;

    /// <summary>The character has left the seat but is not out of the door yet.</summary>
    public bool IsGettingOut => IsInVehicle && seatIndex < 0;

    public NetworkedObject? CurrentVehicleNetworkObject => IsInVehicle ? currentVehicle!.NetworkedObject : null;

    /// <summary>The character is walking to a car or waiting for a seat in it.</summary>
    public bool IsVehicleActionPending { get; private set; }

    public event Action<bool>? OnVehicleStateChanged; // true when the character has sat down in a car

    public bool IsPendingEnterFor(VehicleManager car) => IsVehicleActionPending && pendingVehicle == car;
    public bool HasAppliedVehicleSeatPresentation(VehicleManager car, int seat) => currentVehicle == car && seatIndex == seat && Object.Parent != null;

    // ---- what the local player wants

    /// <summary>Walks to the door of a seat and gets in by it.</summary>
    public void EnterByDoor(VehicleManager car, int seat)
    {
        if (!IsVehicleActionPending && !IsInVehicle && car.TryGetSeatIkHandler(seat, out var place)) StartRoutine(WalkUp(car, seat, place));
    }

    IEnumerator<Wait> WalkUp(VehicleManager car, int seat, VehicleSeat place)
    {
        IsVehicleActionPending = true;
        float end = FindOpenEnd(car, place), most = IsBesideDoor(place) ? MostApproach : MostDetour;
        for (float time = 0; time < most && IsWithinReach(car) && car.CanEnter(this, seat); time += Clock.FrameTime)
        {
            bool isDetour = !IsBesideDoor(place);
            var way = ((isDetour ? NextCorner(place, end) : BesideSeat(place)) - Transform.Position) with { Y = 0 };
            if (way.Length() < 0.12f) break;
            localCharacterController.Guided = Vector3.Normalize(way) * (isDetour ? Hurry : MathF.Min(Approach, way.Length() * 4 + 0.4f));
            Face(way.Length() > 0.5f ? way : place.root.Position - Transform.Position);
            yield return Wait.NextFrame;
        }
        localCharacterController.Guided = null; // the player can walk again, whatever the car answers
        IsVehicleActionPending = false;
        if (IsWithinReach(car)) EnterVehicle(car, seat);
    }

    bool IsWithinReach(VehicleManager car) => car != null && Vector3.Distance(Transform.Position, car.Transform.Position) < Reach;

    // ---- the way round the car to a door on the other side, in the car's own coordinates

    bool IsBesideDoor(VehicleSeat place)
    {
        var (here, door) = FromCar(place);
        return here.X * MathF.Sign(door.X) > MathF.Abs(door.X) - BesideDoor;
    }

    (Vector3 Here, Vector3 Door) FromCar(VehicleSeat place)
    {
        var body = place.root.Object.Parent!.Transform;
        return (body.InverseTransformPoint(Transform.Position), body.InverseTransformPoint(BesideSeat(place)));
    }

    /// <summary>Whether to walk round the front or the rear: the nearer one, unless something stands there.</summary>
    float FindOpenEnd(VehicleManager car, VehicleSeat place)
    {
        if (car.carManager.carValuesManager.carScriptableData?.bakedWheelAnchors is not { Count: > 0 } wheels) return 0;
        var (here, door) = FromCar(place);
        float front = wheels.Max(static wheel => wheel.localPosition.Z) + PastAxle, rear = wheels.Min(static wheel => wheel.localPosition.Z) - PastAxle;
        var (nearer, farther) = here.Z + door.Z > front + rear ? (front, rear) : (rear, front);
        return IsOpen(nearer) || !IsOpen(farther) ? nearer : farther;

        bool IsOpen(float end)
        {
            var body = place.root.Object.Parent!.Transform;
            Vector3 from = body.TransformPoint(new(-door.X, door.Y, end)) + Chest, way = body.TransformPoint(new(door.X, door.Y, end)) + Chest - from;
            return !PhysicsWorld.Raycast(from, way, way.Length(), out _, GroundedPlacementUtility.GroundMask);
        }
    }

    Vector3 NextCorner(VehicleSeat place, float end)
    {
        var (here, door) = FromCar(place);
        bool isPastBumper = here.Z * MathF.Sign(end) > MathF.Abs(end) - 0.2f;
        return place.root.Object.Parent!.Transform.TransformPoint(door with { X = isPastBumper ? door.X : -door.X, Z = end });
    }

    /// <summary>Sits down at once if this peer simulates the car, else asks the peer that does, with a timeout. −1: any seat.</summary>
    public bool EnterVehicle(VehicleManager car, int preferredSeatIndex)
    {
        if (IsVehicleActionPending || IsInVehicle) return false; // one car at a time
        (IsVehicleActionPending, pendingVehicle) = (true, car);
        if (car.GetOnVehicle(this, preferredSeatIndex)) return true;
        GameLog.Warn($"[CharacterManager] Could not get on '{car.Name}'.");
        ClearVehicleActionPending();
        return false;
    }

    /// <summary>Called when the answer has arrived, or is no longer expected.</summary>
    public void ClearVehicleActionPending() => (IsVehicleActionPending, pendingVehicle) = (false, null);

    bool isGettingOff; // on purpose, not because the connection was interrupted

    public void ExitVehicle()
    {
        if (seatIndex < 0 || !HasStateAuthority) return;
        isGettingOff = true;
        currentVehicle!.GetOffVehicle(this);
        isGettingOff = false;
        if (seatIndex >= 0) BeginVehicleExitTransition(); // another peer has authority over the car and will update its seats later
    }

    /// <summary>Seats the character in a car that this peer has just spawned.</summary>
    public void Sit(VehicleManager car, int seat = VehicleManager.DriverSeatIndex)
    {
        EnterVehicle(car, seat);
        SetCharacterVisibleState(true);
    }

    public bool SwitchToSeat(int target) => IsInVehicle && currentVehicle!.MovePassengerToSeat(this, target);

    /// <summary>Only accepted from the player's own peer and from the one that simulates the car.</summary>
    [RemoteCall(Senders.Anyone, Receivers.InputAuthority, Key = 3232230251)]
    void ForceExitVehicle(NetworkedObject? car, NetworkedObject? alternateCar, CallInfo call)
    {
        var current = CurrentVehicleNetworkObject;
        if (current == null || current != car && current != alternateCar) return;
        if (call.Sender == RoomRunner.LocalPlayer || call.Sender == current.StateAuthority) ExitVehicle();
    }

    // ---- following the cars' seat lists

    /// <param name="changed">null when any car may have changed</param>
    void HandleVehicleSeatMembershipChanged(VehicleManager? changed)
    {
        if (!HasSpawned) return;
        if (changed != null && changed.GetSeatIndex(this) is >= 0 and var seat) TryFollowSeat(changed, seat);
        else if (changed != null && changed != currentVehicle) return;
        else if (VehicleManager.TryFindSeatedVehicle(this, out var car, out seat) && TryFollowSeat(car, seat)) return;
        else if (seatIndex >= 0) LoseSeat();
    }

    /// <summary>
    /// Called when the car no longer lists the character. A passenger who did not get out was only dropped because of an interrupted connection, and sits down
    /// again.
    /// </summary>
    void LoseSeat()
    {
        if (!HasStateAuthority || isDriver || isGettingOff)
        {
            BeginVehicleExitTransition();
            return;
        }
        var (car, seat) = (currentVehicle!, seatIndex);
        StandUpBeside(car);
        EnterVehicle(car, seat);
    }

    /// <summary>Follows a seat list that contains this character. False if that car's peer is only trying to pull the character out of another car.</summary>
    bool TryFollowSeat(VehicleManager car, int seat)
    {
        bool isPulled = IsPulledInto(car);
        bool isLate = seatIndex < 0 && pendingVehicle != car && !WaitsFor(car); // the character has left it, or stopped waiting for it
        if (HasStateAuthority && (isPulled || isLate)) car.GetOffVehicle(this);
        else if (!isPulled && (car != currentVehicle || seat != seatIndex)) BindCharacterToVehicleSeat(car, seat);
        return !isPulled;
    }

    /// <summary>
    /// Whether a third player's peer claims the character for another car. Seated characters only change cars with their driver or by their own choice. This
    /// also holds while they are getting out, except on remote peers, which may learn late that they have changed cars.
    /// </summary>
    bool IsPulledInto(VehicleManager car) => IsInVehicle && car != currentVehicle && (HasStateAuthority || currentVehicle!.GetSeatIndex(this) >= 0)
        && car.NetworkedObject.StateAuthority != currentVehicle!.NetworkedObject.StateAuthority
        && car.NetworkedObject.StateAuthority != NetworkedObject.InputAuthority;

    /// <summary>Moves the occupants of a despawned car to the one that replaced it, or lets them stand where it was.</summary>
    internal static void OnSeatedVehicleDespawned(VehicleManager car)
    {
        foreach (var person in live.ToArray())
        {
            if (person.pendingVehicle == car) person.ClearVehicleActionPending();
            if (person.currentVehicle != car) continue;
            if (person.seatIndex >= 0 && VehicleManager.TryFindSeatedVehicle(person, out var next, out int seat)
                && !(person.HasStateAuthority && person.IsPulledInto(next))) person.BindCharacterToVehicleSeat(next, seat);
            else person.StandBeside(car);
        }
    }

    /// <summary>Whether this is the car of an owner who was only disconnected for a while, and comes back with the character's seat still taken.</summary>
    bool WaitsFor(VehicleManager car) => !IsInVehicle && lostDriver.UserId == car.VehicleOwnerUserId && Clock.UnscaledTime < lostDriver.Until
        && Vector3.Distance(lostDriver.Place, WorldOriginManager.WorldFromLocal(Transform.Position)) < StrollsAbout;

    void StandBeside(VehicleManager car)
    {
        bool isThrownOut = HasStateAuthority && seatIndex >= 0 && !car.IsOwnedByLocalPlayer, rodeAlong = seatIndex != VehicleManager.DriverSeatIndex;
        StandUpBeside(car);
        if (!isThrownOut) return;
        if (!car.IsOwnerHere)
            lostDriver = (car.VehicleOwnerUserId, Clock.UnscaledTime + ReturnsWithin, WorldOriginManager.WorldFromLocal(Transform.Position));
        var next = VehicleManager.FindVehicleOwnedBy(car.VehicleOwnerUserId, except: car);
        bool hasChangedCars = car.IsOwnerHere && rodeAlong && next != null && next.HasDriver;
        string why = !hasChangedCars ? car.WhyTakenBack : next!.IsFull ? "The new car has no seat for you." : "The driver has changed cars.";
        StartRoutine(Tell(why, car.VehicleOwnerUserId));
    }

    /// <summary>
    /// Waits a frame before telling why the car is gone, since a player who is leaving the room need not know. Its owner may be about to leave too, which takes
    /// a little longer to see.
    /// </summary>
    static IEnumerator<Wait> Tell(string why, string owner)
    {
        yield return Wait.NextFrame;
        if (why == VehicleManager.BackWithOwner) yield return Wait.RealSeconds(LeavesWithin);
        InfoToast.Show(why == VehicleManager.BackWithOwner && !VehicleManager.IsHere(owner) ? VehicleManager.LeftWithOwner : why, ReadingTime);
    }

    void StandUpBeside(VehicleManager car)
    {
        StopClimbing();
        if (car.TryGetSeatIkHandler(seatIndex, out var place)) Transform.Position = ResolveVehicleExitPose(place);
        if (HasStateAuthority) LeaveSeatView();
        StandUp();
    }
}
