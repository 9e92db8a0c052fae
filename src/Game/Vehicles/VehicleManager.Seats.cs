using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Realtime;

namespace Kestrava.Game.Vehicles;

/// <summary>Who sits where. Only the peer with authority writes it; the others send requests, and it checks the sender.</summary>
public sealed partial class VehicleManager
{
    public const int DriverSeatIndex = 0, SeatSlots = 8;
    const float GhostAtWheel = 0.5f, GhostGrace = 0.15f; // s; the driver who takes over an intangible car has time to drive clear

    /// <summary>Who sits on each seat; the driver on the first.</summary>
    [Replicated, Capacity(SeatSlots)] public partial ReplicatedArray<NetworkedObject?> NetworkPassengers { get; }

    /// <summary>Raised on every peer when someone has got in, changed seats or got out.</summary>
    public static event Action<VehicleManager>? OnVehicleSeatMembershipChanged;

    /// <summary>Raised on every peer, with the new driver or null.</summary>
    public event Action<VehicleManager, CharacterManager?>? OnDriverChangedEvent;

    public readonly record struct SeatOccupant(int SeatIndex, CharacterManager Character);

    /// <summary>The local player's character, who waits for the authority over this car before taking the wheel.</summary>
    public CharacterManager? pendingDriver { get; private set; }

    const string Seat = "seat"; // the pending request of the local player: to get in, to change seats, or to get out
    const float PatienceForSeat = 2.5f; // s

    CarSeats? seats;
    NetworkedObject? lastDriver; // as last reported to listeners
    CharacterManager? lastAtWheel; // kept until that player drives another car

    public int SeatCapacity => seats == null ? SeatSlots : Math.Min(SeatSlots, seats.Seats.Count);
    public NetworkedObject? DriverNetworkObject => HasSpawned ? NetworkPassengers[DriverSeatIndex] : null;
    public bool HasDriver => IsSeatTaken(DriverSeatIndex);
    public CharacterManager? currentDriver => GetPassengerInSeat(DriverSeatIndex);
    public bool IsFull => PassengerCount >= SeatCapacity;

    public int PassengerCount
    {
        get
        {
            int count = 0;
            for (int seat = 0; seat < SeatCapacity; seat++)
                if (IsSeatTaken(seat)) count++;
            return count;
        }
    }

    public CharacterManager? GetPassengerInSeat(int seat) =>
        HasSpawned && (uint)seat < SeatCapacity && NetworkPassengers[seat] is var person && person != null ? person.Get<CharacterManager>() : null;

    public List<SeatOccupant> GetSeatOccupants()
    {
        var occupants = new List<SeatOccupant>(SeatCapacity);
        for (int seat = 0; seat < SeatCapacity; seat++)
            if (GetPassengerInSeat(seat) is CharacterManager person) occupants.Add(new(seat, person));
        return occupants;
    }

    /// <summary>A player who has left the room takes no seat.</summary>
    public bool IsSeatTaken(int seat) => HasSpawned && NetworkPassengers[seat] is var person && person != null && RoomRunner.IsHere(person.InputAuthority);

    /// <summary>−1 if the character is not in this car.</summary>
    public int GetSeatIndex(CharacterManager? character)
    {
        for (int seat = 0; HasSpawned && character != null && seat < SeatCapacity; seat++)
            if (NetworkPassengers[seat] is var person && person != null && person == character.NetworkedObject) return seat;
        return -1;
    }

    public int FindAvailableSeat(int preferred)
    {
        if (preferred >= 0 && preferred < SeatCapacity && !IsSeatTaken(preferred)) return preferred;
        for (int seat = 0; seat < SeatCapacity; seat++)
            if (!IsSeatTaken(seat)) return seat;
        return -1;
    }

    public bool TryGetSeatIkHandler(int seat, out VehicleSeat place)
    {
        bool exists = seats != null && (uint)seat < seats.Seats.Count;
        place = exists ? seats!.Seats[seat] : default;
        return exists;
    }

    public bool IsOwnedBy(CharacterManager? character) => character != null && IsOwnedBy(character.NetworkedObject.InputAuthority);
    bool IsOwnedBy(PlayerRef player) => RoomRunner.UserIdOf(player) is { Length: > 0 } user && user == VehicleOwnerUserId;

    // ---- permission to get in

    public bool CanEnter(CharacterManager? character, int preferredSeatIndex) => CanEnter(character, preferredSeatIndex, out _);

    public bool CanEnter(CharacterManager? character, int preferredSeatIndex, out int assignedSeat)
    {
        assignedSeat = -1;
        if (!HasSpawned || IsKilling || IsBeingSold || character == null) return false; // during a sale, the seller is kept out too
        assignedSeat = FindAvailableSeat(preferredSeatIndex);
        if (assignedSeat < 0 || IsLocked && !IsOwnedBy(character)) return false;
        if (assignedSeat != DriverSeatIndex) return HasDriver && !IsSaClaimable;
        bool isClaimedFirst = IsSaClaimable && GetDesignatedStateAuthorityPlayer() is { IsNone: false } next && next != RoomRunner.LocalPlayer;
        if (isClaimedFirst) return false; // an occupant claims the car first
        return (pendingDriver == null || pendingDriver == character) && (Values.IsReadyForConsumers || IsOwnedByLocalPlayer);
    }

    /// <summary>The local player gets in, or asks to. False if that is not possible.</summary>
    public bool GetOnVehicle(CharacterManager character, int preferredSeatIndex)
    {
        bool isStillListed = GetSeatIndex(character) >= 0; // the player has just got out, and the peer with authority does not know yet
        if (isStillListed || !CanEnter(character, preferredSeatIndex, out int seat)) return false;
        if (seat == DriverSeatIndex) pendingDriver = character; // even if no answer comes: the car is claimed if it is released meanwhile
        Insist(Seat, () => GetSeatIndex(character) >= 0, () => AskForSeat(character, seat), PatienceForSeat, () => GiveUpSeat(character));
        return true;
    }

    void GiveUpSeat(CharacterManager character)
    {
        GameLog.Info($"[CharacterManager] Enter timed out. car='{Name}'");
        if (character.IsPendingEnterFor(this) && NetworkConnectionManager.IsHeard()) InfoToast.Show("Vehicle control is still synchronizing. Try again.");
        if (pendingDriver == character) pendingDriver = null;
        character.ClearVehicleActionPending();
        TickVehicle();
    }

    void AskForSeat(CharacterManager character, int seat)
    {
        if (seat != DriverSeatIndex)
        {
            LogEntry($"as passenger. car='{Name}' seat={seat} sa={NetworkedObject.StateAuthority}");
            RPC_RequestBoardVehicle(character.NetworkedObject, seat);
        }
        else if (HasRuntimeStateAuthority)
        {
            LogEntry($"as driver (we have state authority). car='{Name}' seat={DriverSeatIndex}");
            if (CanEnter(character, DriverSeatIndex)) AssignPassengerToSeat(character, DriverSeatIndex);
        }
        else if (IsSaClaimable)
        {
            LogEntry($"as driver: claiming empty car. car='{Name}' current={NetworkedObject.StateAuthority}");
            TickVehicle();
        }
        else if (PassengerCount == 0)
        {
            LogEntry($"as driver: asking holder to release. car='{Name}' sa={NetworkedObject.StateAuthority}");
            RPC_RequestReleaseVehicle();
        }
        else
        {
            LogEntry($"as driver: asking to take the empty driver seat. car='{Name}' sa={NetworkedObject.StateAuthority}");
            RPC_RequestTakeDriverSeat(character.NetworkedObject);
        }
    }

    static void LogEntry(string how) => GameLog.Info($"[VehicleManager] Entering {how}");

    /// <summary>Gets out, or asks to. A player who only waited for the wheel stops waiting.</summary>
    public void GetOffVehicle(CharacterManager character)
    {
        if (pendingDriver == character) pendingDriver = null;
        Insist(Seat, () => IsKilling || GetSeatIndex(character) < 0, () => AskToGetOff(character));
        TickVehicle();
    }

    void AskToGetOff(CharacterManager character)
    {
        int seat = GetSeatIndex(character);
        if (HasRuntimeStateAuthority)
        {
            GameLog.Info($"[VehicleManager] Getting off locally. car='{Name}' seat={seat} wasDriver={seat == DriverSeatIndex}");
            ProcessGetOffVehicle(seat);
        }
        else if (IsSaClaimable) NetworkedObject.RequestAuthority();
        else
        {
            GameLog.Info($"[VehicleManager] Requesting get off from state authority {NetworkedObject.StateAuthority}. "
                + $"car='{Name}' seat={seat} wasDriver={seat == DriverSeatIndex}");
            RPC_RequestExitVehicle(character.NetworkedObject);
        }
    }

    /// <summary>To another seat of the same car. If it is occupied, the two swap seats.</summary>
    public bool MovePassengerToSeat(CharacterManager passenger, int targetSeatIndex)
    {
        int seat = GetSeatIndex(passenger);
        if (IsKilling || seat < 0 || (uint)targetSeatIndex >= SeatCapacity || targetSeatIndex == seat) return false;
        if (HasRuntimeStateAuthority) ProcessSeatSwap(seat, targetSeatIndex);
        else
            Insist(Seat, () => GetSeatIndex(passenger) == targetSeatIndex,
                () => RPC_RequestSeatMove(passenger.NetworkedObject, targetSeatIndex), PatienceForSeat);
        return true;
    }

    // ---- on the peer with authority

    public void AssignPassengerToSeat(CharacterManager character, int seatIndex)
    {
        if (!HasRuntimeStateAuthority) return;
        for (int seat = 0; seat < SeatSlots; seat++)
            if (seat != seatIndex && NetworkPassengers[seat] == character.NetworkedObject) NetworkPassengers[seat] = null;
        NetworkPassengers[seatIndex] = character.NetworkedObject;
        if (seatIndex == DriverSeatIndex && IsIntangible) IntangibilityUtility.RequestPhaseFor(this, GhostAtWheel, GhostGrace);
        HearSeats();
    }

    /// <summary>
    /// Seats the player, and everyone who rides along, in the car that replaces the old one. Called while it is being spawned, so that other peers receive
    /// both at once and never see anyone standing in the road.
    /// </summary>
    public bool ForceAssignOccupantForSwitch(CharacterManager? character, int seatIndex)
    {
        if (character == null) return false;
        if (!NetworkedObject.HasStateAuthority)
        {
            GameLog.Warn("[VehicleManager] ForceAssignOccupantForSwitch requires state authority.");
            return false;
        }
        if ((uint)seatIndex >= SeatCapacity)
        {
            GameLog.Warn($"[VehicleManager] ForceAssignOccupantForSwitch invalid seatIndex={seatIndex} (maxSeats={SeatCapacity}).");
            return false;
        }
        NetworkPassengers[seatIndex] = character.NetworkedObject;
        return true;
    }

    void ProcessGetOffVehicle(int seat)
    {
        NetworkPassengers[seat] = null;
        if (seat == DriverSeatIndex || PassengerCount == 0) carManager.OnVehicleExit(); // the last passenger may have left a rolling car
        if (seat == DriverSeatIndex) DisableLocalDriverMode();
        HearSeats();
    }

    void ProcessSeatSwap(int from, int to)
    {
        (NetworkPassengers[from], NetworkPassengers[to]) = (NetworkPassengers[to], NetworkPassengers[from]);
        if (!HasDriver) carManager.OnVehicleExit(); // the driver has moved over, so nobody is at the pedals
        HearSeats();
    }

    /// <summary>Frees the seats of players who have left the room.</summary>
    void StripStaleSeatOccupants()
    {
        for (int seat = 0; seat < SeatSlots; seat++)
            if (NetworkPassengers[seat] != null && !IsSeatTaken(seat)) ProcessGetOffVehicle(seat);
    }

    /// <summary>Called at once on the peer that has changed the seats, and in the next frame on all others.</summary>
    void HearSeats()
    {
        if (GetSeatIndex(pendingDriver) >= 0) pendingDriver = null;
        if (PassengerCount > 0) suppressEmptyParkRelease = false;
        OnVehicleSeatMembershipChanged?.Invoke(this);
        if (lastDriver != DriverNetworkObject)
        {
            lastDriver = DriverNetworkObject;
            if (lastDriver != null)
            {
                foreach (var car in registered)
                    if (car.lastAtWheel == currentDriver) car.lastAtWheel = null;
                lastAtWheel = currentDriver;
                Values.NoteDriver(lastDriver.InputAuthority);
            }
            OnDriverChangedEvent?.Invoke(this, currentDriver);
        }
        EvaluateLocalDriverControl();
        if (HasRuntimeStateAuthority) carManager.carInternalState.RebuildInterestFromSeats();
        TickVehicle();
    }

    // ---- requests from other peers, only for the sender's own character

    static bool TryResolvePassengerRequest(NetworkedObject? passenger, CallInfo call, out CharacterManager character)
    {
        character = (passenger != null ? passenger.Get<CharacterManager>() : null)!;
        if (character != null && passenger!.InputAuthority == call.Sender) return true;
        GameLog.Warn($"[VehicleManager] Ignoring passenger request from {call.Sender}; "
            + $"passenger authority is {(passenger != null ? passenger.InputAuthority : PlayerRef.None)}.");
        return false;
    }

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestBoardVehicle(NetworkedObject? passenger, int preferredSeat, CallInfo call)
    {
        if (!HasRuntimeStateAuthority) return;
        string refusal = IsKilling ? "this car is despawning." : "could not resolve passenger.";
        if (!IsKilling && TryResolvePassengerRequest(passenger, call, out var character))
        {
            if (GetSeatIndex(character) >= 0) return;
            int seat = IsFull || IsLocked && !IsOwnedBy(call.Sender) || !HasDriver ? -1 : FindAvailableSeat(preferredSeat);
            if (seat > DriverSeatIndex)
            {
                AssignPassengerToSeat(character, seat);
                return;
            }
            refusal = "no passenger seat available.";
        }
        Refuse(call, $"Boarding refused: {refusal}");
    }

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestTakeDriverSeat(NetworkedObject? driver, CallInfo call)
    {
        if (IsKilling || !HasRuntimeStateAuthority) Refuse(call, "Driver seat refused: car is despawning or this peer is not state authority.");
        else if (!TryResolvePassengerRequest(driver, call, out var character)) Refuse(call, "Driver seat refused: could not resolve driver.");
        else if (HasDriver || IsLocked && !IsOwnedBy(call.Sender)) Refuse(call, "Driver seat refused: taken or locked.");
        else AssignPassengerToSeat(character, DriverSeatIndex);
    }

    /// <summary>Another player wants to drive an empty car over which this peer still has authority.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestReleaseVehicle(CallInfo call)
    {
        if (!HasRuntimeStateAuthority || IsKilling) Refuse(call, "Release-for-enter refused: this car is despawning.");
        else if (!CanRpcRequestRelease(call)) Refuse(call, "Release-for-enter refused: locked or occupied.");
        else if (pendingDriver != null) Refuse(call, "Release-for-enter refused: spawn is reserved.");
        else TryReleaseHeldStateAuthorityForHandoff(call.Sender);
    }

    bool CanRpcRequestRelease(CallInfo call) => PassengerCount == 0 && (!IsLocked || IsOwnedBy(call.Sender));

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestExitVehicle(NetworkedObject? passenger, CallInfo call)
    {
        if (IsKilling || !HasRuntimeStateAuthority || !TryResolvePassengerRequest(passenger, call, out var character)) return;
        if (GetSeatIndex(character) is >= 0 and var seat) ProcessGetOffVehicle(seat);
    }

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestSeatMove(NetworkedObject? passenger, int targetSeatIndex, CallInfo call)
    {
        if (IsKilling || !HasRuntimeStateAuthority || !TryResolvePassengerRequest(passenger, call, out var character)) return;
        bool takesWheel = targetSeatIndex == DriverSeatIndex && (HasDriver || IsLocked && !IsOwnedBy(call.Sender)); // the driver cannot be pushed aside
        if (!takesWheel) MovePassengerToSeat(character, targetSeatIndex);
    }

    void Refuse(CallInfo call, string why)
    {
        GameLog.Info($"[VehicleManager] {why} player={call.Sender} car='{Name}'");
        if (HasRuntimeStateAuthority) RPC_RespondToBoardingRequest(call.Sender); // otherwise the sender sees that the authority has changed
    }

    /// <summary>Only a refusal needs an answer: a successful request shows in the seats.</summary>
    [RemoteCall(Senders.StateAuthority, Receivers.OnePlayer)]
    void RespondToBoardingRequest()
    {
        GameLog.Info($"[VehicleManager] Boarding was refused. car='{Name}'");
        Withdraw(Seat); // the player may be in another car by the time this one is free
        pendingDriver = null;
        var player = CharacterManager.LocalInstance;
        if (player != null && player.IsPendingEnterFor(this)) player.ClearVehicleActionPending();
    }

    // ---- getting out while it rolls

    /// <summary>A car that another player drives must be slow enough, too.</summary>
    public bool AllowsVoluntaryExit(float maxSpeed, out float speed)
    {
        bool isKnown = carManager.motionSync.TryGetTrustedSpeed(out speed);
        return IsKilling || isKnown && speed <= maxSpeed;
    }
}
