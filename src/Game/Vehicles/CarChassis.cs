using System.Numerics;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Vehicles;

/// <summary>The shape of a car as its physics needs it, in the car's axes: metres from the point on the ground midway between the axles.</summary>
public sealed record CarChassis(
    Vector3[] WheelMiddles, // at rest: front left, front right, rear left, rear right
    float[] Wings, // greatest height of tyres, from narrow to wide: first for the front axle, then for the rear one
    Vector3[][] Hulls, // convex shapes that fill the body
    float FrontShare) // of the weight
{
    public float Wheelbase => WheelMiddles[0].Z - WheelMiddles[2].Z;
    public float MassCentreZ => WheelMiddles[2].Z + Wheelbase * FrontShare;

    const float Clearance = 0.25f; // m; the floor must not touch the road when the springs are fully compressed
    const float Approach = 0.15f; // rise of nose and tail for each metre beyond the axles, so that a low car can climb a kerb

    public static CarChassis Of(CarScriptableData model) => CarContent.HasCar(model.carId) ? Baked(model, CarContent.Describe(model.carId)) : Plain(model);

    static CarChassis Baked(CarScriptableData model, CarModel body)
    {
        float axle = body.WheelAnchors[0].Z;
        var hulls = body.Hulls.Select(hull => hull.SelectMany(point => OffTheRoad(point, axle)).ToArray());
        return new(body.WheelAnchors, body.Wings, [.. hulls], FrontShareOf(model));
    }

    static Vector3[] OffTheRoad(Vector3 point, float axle)
    {
        var raised = point with { Y = MathF.Max(point.Y, Clearance) };
        float height = Clearance + Approach * (MathF.Abs(point.Z) - axle);
        return raised.Y >= height ? [raised] : [raised with { Y = height }, raised with { Z = MathF.CopySign(axle, point.Z) }];
    }

    /// <summary>An average car, for a model without a baked body.</summary>
    static CarChassis Plain(CarScriptableData model)
    {
        const float HalfBase = 1.33f, HalfTrack = 0.79f, WingRoom = 0.08f;
        float y = model.wheelRadius;
        return new(
            [new(-HalfTrack, y, HalfBase), new(HalfTrack, y, HalfBase), new(-HalfTrack, y, -HalfBase), new(HalfTrack, y, -HalfBase)],
            [2 * y + WingRoom, 2 * y + WingRoom],
            [Box(new(-0.87f, Clearance, -2.1f), new(0.87f, 0.85f, 2.1f)), Box(new(-0.65f, 0.85f, -1.4f), new(0.65f, 1.35f, 0.5f))],
            FrontShareOf(model));
    }

    /// <summary>
    /// Where the struts are attached to the body, in the order of the wheels: at the height at which the car stands level on its stock springs.
    /// </summary>
    public List<WheelSpawnAnchor> HangWheels(CarScriptableData model)
    {
        var stock = model.ToStockSuspensionSettings();
        var anchors = new List<WheelSpawnAnchor>(WheelMiddles.Length);
        foreach (var middle in WheelMiddles)
        {
            bool isFront = anchors.Count < 2;
            var springs = isFront ? stock.front.damping : stock.rear.damping;
            float share = (isFront ? FrontShare : 1 - FrontShare) / 2;
            float strut = springs.rideHeight * MathF.Max(1 - share * model.weight * PhysicsWorld.Gravity / springs.stiffness, 0.1f);
            anchors.Add(new(middle + new Vector3(0, strut, 0), isFront, share));
        }
        return anchors;
    }

    /// <summary>Engines are in front, except in electric cars; with rear-wheel drive more weight is at the rear.</summary>
    static float FrontShareOf(CarScriptableData model) =>
        model.vehicleType == VehicleType.EV ? 0.49f : model.driveTrain switch { 0 => 0.6f, 1 => 0.52f, _ => 0.55f };

    static Vector3[] Box(Vector3 low, Vector3 high) =>
    [
        low, new(high.X, low.Y, low.Z), new(low.X, high.Y, low.Z), new(low.X, low.Y, high.Z),
        high, new(low.X, high.Y, high.Z), new(high.X, low.Y, high.Z), new(high.X, high.Y, low.Z),
    ];
}
