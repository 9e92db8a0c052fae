/*
 * Carries remote calls in both directions. The two Send overloads look up the call's rules by key,
 * pass the encoded arguments to the room peer if somebody else must run it, and return whether
 * this peer must run it too. They never run the call themselves. Arriving calls enter through Run,
 * which RoomRunner.Join subscribes to the peer, and are dispatched to a component or to a whole
 * type.
 */
using Kestrava.Realtime;

namespace Kestrava.Engine.Rooms;

/// <summary>Sends remote calls and runs those that arrive.</summary>
public static class RemoteCalls
{
    /// <summary>
    /// True when the sender is a receiver too. The room checks again whether the sender has the right to call; this check only reports it early.
    /// </summary>
    internal static bool Send(NetworkedComponent component, ComponentState state, uint key, CallWriter arguments, PlayerRef receiver)
    {
        var call = state.Kind.Form.FindCall(key)!;
        var target = component.NetworkedObject;
        // From is a set of flags, so one matching role is enough.
        bool mayCall = (call.From & Senders.Anyone) != 0
            || (call.From & Senders.StateAuthority) != 0 && target.HasStateAuthority
            || (call.From & Senders.InputAuthority) != 0 && target.HasInputAuthority;
        if (!mayCall)
        {
            Log.Error($"{call.Name} on \"{target.Object.Path}\" was refused: {RoomRunner.LocalPlayer} is none of its senders ({call.From})");
            return false;
        }
        bool isReceiver = call.To switch
        {
            Receivers.All => true,
            Receivers.Others => false,
            Receivers.StateAuthority => target.HasStateAuthority,
            Receivers.InputAuthority => target.HasInputAuthority,
            _ => receiver == RoomRunner.LocalPlayer,
        };
        // Nothing is sent when this peer is the only receiver: a call to the state authority, made
        // by its holder, only returns true. All needs both, sending and the local run.
        if (!isReceiver || call.To == Receivers.All)
            RoomRunner.Peer!.Call(state.Replica.Id, (uint)state.Index, key, arguments.Bytes, receiver.Number);
        return isReceiver;
    }

    /// <summary>The same for a static call, which belongs to the whole room.</summary>
    public static bool Send(uint type, uint key, CallWriter arguments, PlayerRef receiver = default)
    {
        var call = NetworkedKind.Find(type)!.Form.FindCall(key)!;
        if (!RoomRunner.IsRunning)
        {
            Log.Error($"{call.Name} was called outside a room");
            return false;
        }
        bool isReceiver = call.To == Receivers.All || call.To == Receivers.OnePlayer && receiver == RoomRunner.LocalPlayer;
        // With no object, the id stays default and the type's number takes the place of the
        // component index; Run reads it back from Component when Replica is null.
        if (!isReceiver || call.To == Receivers.All) RoomRunner.Peer!.Call(default, type, key, arguments.Bytes, receiver.Number);
        return isReceiver;
    }

    internal static void Run(CallArrival arrival)
    {
        var arguments = new CallReader(arrival.Arguments);
        var info = new CallInfo(new(arrival.Sender), IsLocal: false);
        NetworkedComponent? component = null;
        try
        {
            if (arrival.Replica is { } replica)
            {
                var target = RoomRunner.Find(replica.Id.Value);
                if (target == null) return; // it was destroyed here
                component = target.Components[(int)arrival.Component];
                component.RunCall(arrival.Key, ref arguments, info);
            }
            else NetworkedKind.Find(arrival.Component)?.RunRoomCall?.Invoke(arrival.Key, ref arguments, info);
        }
        catch (Exception fault)
        {
            Log.Fault(component, fault);
        }
        // The reader is passed by ref, so a failed read shows here, even after a handler threw. A
        // call whose object is gone returns earlier and is not counted.
        if (arguments.Failed) RoomRunner.Peer!.Refused[(int)Refusal.Damaged]++;
    }
}
