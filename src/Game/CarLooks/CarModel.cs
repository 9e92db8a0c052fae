using System.Numerics;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.CarLooks;

/// <summary>A seat: the hip joints on the cushion, the heels on the floor, and how far the back leans, in degrees.</summary>
public readonly record struct CarSeat(Vector3 Hips, Vector3 Heels, float Recline, bool Drives);

/// <summary>
/// The steering wheel: its centre, its column (pointing away from the driver), and the distance of the hands from the centre.
/// </summary>
public readonly record struct SteeringWheelPlace(Vector3 Center, Vector3 Column, float HandRadius);

/// <summary>A camera that belongs to the car. It looks along the car, pitched down by some degrees.</summary>
public readonly record struct CarCameraAnchor(string Name, Vector3 Position, float Pitch, float FieldOfView, bool IsInterior);

/// <summary>The colours in which a car leaves the factory.</summary>
public readonly record struct FactoryColors(NetworkColor Body, MaterialType BodyFinish, NetworkColor Rims, NetworkColor Calipers,
    NetworkColor Leather, NetworkColor Panels);

/// <summary>
/// Everything that is known about the body of one model: its parts, and where wheels, people, cameras and accessories go. Metres; the
/// origin lies on the ground, midway between the axles; x right, y up, z forward. Wheels come as front left, front right, rear left, rear
/// right. Bumpers, skirts, fenders, spoilers and wheels are files of their own.
/// </summary>
public sealed class CarModel
{
    public string Id = "", Maker = "", Name = "", Tier = "";

    public Vector3 Low, High;                     // the box round the standard car
    public float GroundClearance;
    public WheelConfig FrontWheels, RearWheels;   // as the factory fits them
    public float BrakeDiscDiameter;               // mm
    public Vector3[] WheelAnchors = [];           // the middles of these wheels at rest
    public float[] Wings = [];                    // how high above the road tyres would touch their wings, from narrow to wide: in front, then behind
    public Vector3[][] Hulls = [];                // convex shapes that together fill the body

    public SteeringWheelPlace SteeringWheel;
    public CarSeat[] Seats = [];                  // the driver's first
    public CarCameraAnchor[] Cameras = [];
    public FactoryColors Colors;
    public PaintWay[] PaintWays = [];
    public CarPart[] Parts = [];

    public CarPart? FindPart(string name)
    {
        foreach (var part in Parts)
            if (part.Name == name) return part;
        return null;
    }
}
