using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Sessions;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Realtime;

namespace Kestrava.Game.World.Teleports;

// A player asks another one for permission to teleport to them; the answer contains the position.
public sealed partial class TeleportManager
{
    readonly record struct OutgoingRequest(int requestId, PlayerRef target, string name, float sideOffset, float backOffset, float intangibleSeconds);

    const string NotDriving = "You must be driving to teleport.";

    public float defaultSideOffset = 5, defaultBackOffset; // metres beside and in front of the other player
    public float defaultIntangibleSeconds = 3;
    public float responseTimeoutSeconds = 5;      // how long the other player has to answer
    public float responseNetworkSlackSeconds = 2; // added for the time that the messages travel

    readonly RateLimit requests = new(5, seconds: 600); // per player; further requests are ignored

    OutgoingRequest? _activeOutgoing;
    double _outgoingDeadline;
    int _nextRequestId = 1;
    (PlayerRef Player, Action Refuse)? asker; // the player whose request is on screen

    // ---- asking

    public bool IsAwaitingResponseFrom(PlayerRef player) => _activeOutgoing?.target == player;

    public void RequestTeleportTo(PlayerRef targetPlayer, float sideOffset, float backOffset) =>
        RequestTeleportTo(targetPlayer, sideOffset, backOffset, defaultIntangibleSeconds);

    /// <summary>Offsets of 0 or less are replaced by the defaults.</summary>
    public void RequestTeleportTo(PlayerRef targetPlayer, float sideOffset, float backOffset, float intangibleSeconds)
    {
        if (!RoomRunner.IsRunning)
        {
            GameLog.Error("[TeleportManager] There is no room in which another player could be asked.");
            return;
        }
        if (_activeOutgoing is not null || !NetworkConnectionManager.IsHeard()) return;
        if (WhyStay is { } reason)
        {
            InfoToast.Show(reason);
            return;
        }
        _activeOutgoing = new(_nextRequestId, targetPlayer, ResolvePlayerName(targetPlayer),
            sideOffset > 0 ? sideOffset : defaultSideOffset, backOffset > 0 ? backOffset : defaultBackOffset, intangibleSeconds);
        AwaitResponse();
        Rpc_ReceiveTeleportRequest(targetPlayer, RoomRunner.LocalPlayer, _nextRequestId++);
    }

    void AwaitResponse() => _outgoingDeadline = Clock.Time + responseTimeoutSeconds + responseNetworkSlackSeconds;

    /// <summary>Why the player cannot teleport now, or null if they can.</summary>
    static string? WhyStay => !TryGetMyDrivenCar(out _) ? NotDriving : EventStateController.WhyBusy;

    public static bool MayGo => WhyStay is null;

    protected override void Frame()
    {
        if (_activeOutgoing is not { } asked) return;
        if (RoomRunner.IsCutOff) AwaitResponse(); // the request may reach the other player only after reconnecting
        if (!TryGetMyDrivenCar(out _)) GiveUp("Teleport request cancelled.");
        else if (Clock.Time >= _outgoingDeadline || !RoomRunner.IsHere(asked.target)) GiveUp($"No response from {asked.name}.");
    }

    void GiveUp(string message)
    {
        _activeOutgoing = null;
        InfoToast.Show(message);
    }

    // ---- being asked

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    static void ReceiveTeleportRequest(PlayerRef senderRef, int requestId, CallInfo call)
    {
        var live = Instance;
        if (call.Sender != senderRef || live == null || ChatService.IsUnheard(senderRef)) return;
        if (live.requests.Allows(senderRef)) live.PromptTeleportRequest(senderRef, requestId);
    }

    void PromptTeleportRequest(PlayerRef senderRef, int requestId)
    {
        var panel = NotificationPanel.Instance;
        if (panel == null) return;
        if (asker is { } other && other.Player != senderRef) other.Refuse(); // only one request fits on the screen
        asker = (senderRef, Decline);
        panel.Show(NotificationType.NotificationYesNoTime1, ResolvePlayerName(senderRef), "wants to teleport to you.", NotificationIcon.Player,
            MathF.Max(responseTimeoutSeconds, 0.1f), showDeclineButton: true, onAccept: Accept, onDecline: Decline,
            isOpen: () => asker?.Player == senderRef && RoomRunner.IsHere(senderRef));

        void Accept()
        {
            var character = CharacterManager.LocalInstance;
            if (character == null)
            {
                Decline();
                return;
            }
            requests.Forget(senderRef);
            GetWorldPose(character, out var place, out var rotation);
            Answer(true, place, rotation);
        }

        void Decline() => Answer(false, Vector3.Zero, Quaternion.Identity);

        void Answer(bool approved, Vector3 place, Quaternion rotation)
        {
            if (RoomRunner.IsRunning) Rpc_TeleportRequestResponse(senderRef, RoomRunner.LocalPlayer, approved, requestId, place, rotation);
            if (asker?.Player == senderRef) asker = null;
        }
    }

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    static void TeleportRequestResponse(PlayerRef responder, bool approved, int requestId, Vector3 responderWorldPosition,
        Quaternion responderRotation, CallInfo call)
    {
        var live = Instance;
        if (call.Sender != responder || live == null || live._activeOutgoing is not { } asked || asked.target != responder) return;
        if (requestId != asked.requestId) return; // an answer to an earlier request
        live._activeOutgoing = null;
        if (!approved) InfoToast.Show($"{ResolvePlayerName(responder)} declined your teleport request.");
        else if (IsPose(responderWorldPosition, responderRotation))
            _ = TeleportMyVehicleNextTo(responder, responderWorldPosition, responderRotation, asked.sideOffset, asked.backOffset, asked.intangibleSeconds);
        else InfoToast.Show(InfoToast.ToastId.ActionFailed);
    }

    /// <summary>Rejects invalid values sent by another peer.</summary>
    static bool IsPose(Vector3 place, Quaternion rotation) =>
        float.IsFinite(place.LengthSquared()) && float.IsFinite(rotation.LengthSquared()) && rotation.LengthSquared() > 0.5f;

    // ---- going there

    /// <summary>Teleports without asking, for example to a friend.</summary>
    public void TeleportToPlayerNow(CharacterManager? targetCharacter)
    {
        if (targetCharacter == null) return;
        GetWorldPose(targetCharacter, out var place, out var rotation);
        _ = TeleportMyVehicleNextTo(
            targetCharacter.NetworkedObject.InputAuthority, place, rotation, defaultSideOffset, defaultBackOffset, defaultIntangibleSeconds);
    }

    static Task TeleportMyVehicleNextTo(
        PlayerRef player, Vector3 targetWorldPos, Quaternion targetRot, float sideOffset, float backOffset, float intangibleSeconds)
    {
        if (WhyStay is { } reason) // an event may have begun since the request
        {
            InfoToast.Show(reason);
            return Task.CompletedTask;
        }
        if (CanvasElementsManager.Instance is { droneUIVisible: true } road) road.CloseDroneMode(); // the drone would stay behind at the old position
        TryGetMyDrivenCar(out var car);
        if (player.Number < RoomRunner.LocalPlayer.Number)
            car!.StartRoutine(GoAfter(player, WorldOriginManager.WorldFromLocal(car.Transform.Position), targetWorldPos));
        var place = targetWorldPos + Vector3.Transform(new Vector3(sideOffset, 0, backOffset), targetRot);
        return TellIfFailed(TeleportVehicleToGroundedPoseWorldAsync(
            car, place, targetRot, MotionSync.TeleportMotionPolicy.Zero, intangibleSeconds, lockXZ: false, toWorld: targetWorldPos));
    }

    /// <summary>If two players teleport to each other at once, they would only swap places. The one who joined the room later then follows the other.</summary>
    static IEnumerator<Wait> GoAfter(PlayerRef player, Vector3 home, Vector3 lastSeen)
    {
        const double Underway = 8; // seconds that either teleport may take
        const float Beside = 20;   // m
        for (double until = Clock.Time + Underway; Clock.Time < until;)
        {
            var other = CharacterManager.FindByPlayerRef(player);
            if (other == null || Instance is not TeleportManager live || live == null || WhyStay is not null) yield break;
            GetWorldPose(other, out var place, out _);
            if (Vector3.Distance(place, home) < Beside && Vector3.Distance(place, lastSeen) > 2 * Beside) // too far for one frame of driving
            {
                live.TeleportToPlayerNow(other);
                yield break;
            }
            lastSeen = place;
            yield return Wait.NextFrame;
        }
    }

    static bool TryGetMyDrivenCar(out VehicleManager? myCar)
    {
        myCar = CharacterManager.LocalInstance is var character && character != null ? character.currentVehicle : null;
        if (myCar == null || myCar.carManager == null || !myCar.isUsedByLocalPlayer || !HasVehicleStateAuthority(myCar)) myCar = null;
        return myCar != null;
    }

    /// <summary>The position of a player, on foot or in a car, and the direction they face.</summary>
    static void GetWorldPose(CharacterManager character, out Vector3 worldPosition, out Quaternion rotation)
    {
        var at = character.IsInVehicle && character.currentVehicle != null ? character.currentVehicle.Transform : character.Transform;
        (worldPosition, rotation) = (WorldOriginManager.WorldFromLocal(at.Position), Maths.Euler(0, Maths.ToEuler(at.Rotation).Y, 0));
    }

    static string ResolvePlayerName(PlayerRef player) =>
        CharacterManager.FindByPlayerRef(player) is var character && character != null && character.Nickname.Length > 0
            ? PlayerText.HarmlessName(character.Nickname) : "Player";
}
