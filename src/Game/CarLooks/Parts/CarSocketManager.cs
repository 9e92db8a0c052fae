/*
 * Keeps the sockets that parts can use at present, sorted by kind, with the strobe pairs in a
 * dictionary of their own. The body's sockets are entered in Created and brought up to date by
 * RefreshPredefinedSockets; the others come and go with body kit parts through
 * RegisterSocketsFromPart and UnregisterSocketsFromPart. These last three methods collect the
 * kinds they changed and end in Tell, whose events let other managers refit their parts.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.CarLooks.Parts;

public enum CarSocketType { LicensePlateFront, LicensePlateRear, Towbar, StrobeLights, Exhausts, FrontHood, HeadHood, Lightbar, Flag }

/// <summary>Two sockets that belong together, one on each side. A bumper numbers its pairs.</summary>
public sealed record SocketPair(Transform? left, Transform? right, int number);

/// <summary>Knows the sockets on the car's current body, to which parts can be attached. They change with bumpers and fenders.</summary>
public sealed class CarSocketManager : Component
{
    public Transform? socket_fronthood, socket_headhood, socket_lightbar; // those of the body itself

    readonly Dictionary<CarSocketType, List<Transform>> sockets = [];
    readonly Dictionary<CarSocketType, List<SocketPair>> pairedSockets = [];

    public event Action? OnSocketsChanged;
    public event Action<IReadOnlySet<CarSocketType>>? OnSocketTypesChanged;

    /// <summary>
    /// The pattern covers a missing list as well as an empty one, and a socket whose object is gone
    /// counts as none. GetSockets hands out its list without that check.
    /// </summary>
    public Transform? GetSocket(CarSocketType type) => GetSockets(type) is [var first, ..] && first.IsThere ? first : null;
    public List<Transform>? GetSockets(CarSocketType type) => sockets.GetValueOrDefault(type);
    public List<SocketPair>? GetPairedSockets(CarSocketType type) => pairedSockets.GetValueOrDefault(type);

    protected override void Created()
    {
        foreach (var (type, socket) in Predefined)
            if (socket is not null) sockets[type] = [socket];
    }

    (CarSocketType Type, Transform? Socket)[] Predefined =>
        [(CarSocketType.FrontHood, socket_fronthood), (CarSocketType.HeadHood, socket_headhood), (CarSocketType.Lightbar, socket_lightbar)];

    public void RefreshPredefinedSockets()
    {
        var changed = new HashSet<CarSocketType>();
        foreach (var (type, socket) in Predefined)
        {
            // Skips what has not changed: without a socket, Remove returns false if none was
            // entered; with one, the entry is already the same.
            if (socket is null ? !sockets.Remove(type) : GetSocket(type) == socket) continue;
            if (socket is not null) sockets[type] = [socket];
            changed.Add(type);
        }
        Tell(changed);
    }

    /// <summary>The part's sockets replace those of the previous part.</summary>
    public void RegisterSocketsFromPart(BodyKitPart? part, BodyKitType partType)
    {
        if (part == null) return;
        var changed = new HashSet<CarSocketType>();
        Take(PlateOn(partType), part.socket_licenseplate);
        // The kind of part decides too: a towbar socket on a front bumper, for example, is
        // ignored.
        if (partType == BodyKitType.RearBumper) Take(CarSocketType.Towbar, part.socket_towbar);
        if (partType == BodyKitType.Fender) Take(CarSocketType.Flag, part.socket_flag);
        // Replaces the whole list and does not add to it, while a part without strobes leaves the
        // present list alone. Add is true here, as the set cannot hold this kind yet; it just
        // records the change.
        if (part.strobeLights.Length > 0 && changed.Add(CarSocketType.StrobeLights)) pairedSockets[CarSocketType.StrobeLights] = [.. part.strobeLights];
        if (part.exhaustSockets.Length > 0 && changed.Add(CarSocketType.Exhausts)) sockets[CarSocketType.Exhausts] = [.. part.exhaustSockets];
        Tell(changed);

        void Take(CarSocketType? type, Transform? socket)
        {
            if (type is not { } known || socket is null) return;
            sockets[known] = [socket];
            changed.Add(known);
        }
    }

    static CarSocketType? PlateOn(BodyKitType part) => part switch
    {
        BodyKitType.FrontBumper => CarSocketType.LicensePlateFront,
        BodyKitType.RearBumper => CarSocketType.LicensePlateRear,
        _ => null,
    };

    /// <summary>Removes only the sockets that still belong to the part, because the next part may have replaced them already.</summary>
    public void UnregisterSocketsFromPart(BodyKitPart? part)
    {
        if (part == null) return;
        var changed = new HashSet<CarSocketType>();
        // Lists are replaced whole, so the first socket tells whose the list is. If a new rear
        // bumper has registered before the old one goes, that socket's parent is the new bumper
        // and the entry stays.
        foreach (var (type, known) in sockets)
            if (known is [var first, ..] && part.Owns(first)) changed.Add(type);
        foreach (var type in changed) sockets.Remove(type);
        if (GetPairedSockets(CarSocketType.StrobeLights) is [var pair, ..] && part.strobeLights.Contains(pair))
        {
            pairedSockets.Remove(CarSocketType.StrobeLights);
            changed.Add(CarSocketType.StrobeLights);
        }
        Tell(changed);
    }

    void Tell(HashSet<CarSocketType> changed)
    {
        if (changed.Count == 0) return;
        // Both events come after the dictionaries are up to date, so listeners can fetch the new
        // sockets at once.
        OnSocketsChanged?.Invoke();
        OnSocketTypesChanged?.Invoke(changed);
    }
}
