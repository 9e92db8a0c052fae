using System.Numerics;
using Kestrava.Game.CarLooks;

namespace Kestrava.Game.Cameras.Orbit;

/// <summary>
/// Positions of the parts that a camera can look at, in the car's local space. If a car lacks a part, the position on the body where it would be
/// is used.
/// </summary>
public static class CarAnchors
{
    static readonly string[] slots = [PartName.FrontBumper, PartName.RearBumper, PartName.SideSkirts, PartName.Fenders, PartName.Spoiler];

    public static bool TryFind(CarModel car, CameraFocusAnchor anchor, out Vector3 position)
    {
        var found = anchor switch
        {
            CameraFocusAnchor.FrontHood => Socket(car, "socket_fronthood"),
            CameraFocusAnchor.HeadHood => Socket(car, "socket_headhood"),
            CameraFocusAnchor.Exhaust => MiddleOf(car, "socket_exhaust"),
            CameraFocusAnchor.Towbar => Socket(car, "socket_towbar"),
            CameraFocusAnchor.Flag => Socket(car, "socket_flag")
                + CarContent.Shared("flag").Levels[0].Bounds.Center with { X = 0, Z = 0 }, // the cloth, not the pole's foot
            CameraFocusAnchor.LicensePlate => RearPlate(car),
            CameraFocusAnchor.Lightbar => Socket(car, "socket_lightbar") ?? OnBody(car, new(0, 1, 0)),
            CameraFocusAnchor.Spoiler => Socket(car, "socket_spoiler_handle") ?? OnBody(car, new(0, 1, -1)),
            CameraFocusAnchor.StrobeLights => MiddleOf(car, "socket_strobelight") ?? OnBody(car, new(0, 0.5f, 1)),
            >= CameraFocusAnchor.FrontLeftWheel and <= CameraFocusAnchor.RearRightWheel => car.WheelAnchors[anchor - CameraFocusAnchor.FrontLeftWheel],
            _ => null,
        };
        position = found ?? default;
        return found is not null;
    }

    static IEnumerable<CarSocket> Sockets(CarModel car, string name) =>
        car.Parts.Concat(slots.Select(slot => CarContent.Kit(car.Id, slot, 0))).SelectMany(static part => part.Sockets)
            .Where(socket => socket.Name.StartsWith(name, StringComparison.Ordinal));

    static Vector3? Socket(CarModel car, string name) => Sockets(car, name).Select(static socket => (Vector3?)socket.Position).FirstOrDefault();

    static Vector3? RearPlate(CarModel car) => CarContent.Kit(car.Id, PartName.RearBumper, 0).FindSocket("socket_licenseplate")?.Position;

    static Vector3? MiddleOf(CarModel car, string name)
    {
        var places = Sockets(car, name).Select(static socket => socket.Position).ToList();
        return places.Count > 0 ? places.Aggregate(Vector3.Add) / places.Count : null;
    }

    /// <param name="at">−1 to 1 from one side of the body to the other</param>
    static Vector3 OnBody(CarModel car, Vector3 at) => (car.Low + car.High) / 2 + at * (car.High - car.Low) / 2;
}
