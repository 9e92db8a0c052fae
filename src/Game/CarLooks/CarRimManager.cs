/*
 * Puts rims and tyres on both axles and passes the tyre sizes on to the physics wheels. A rim
 * change or a newly loaded exterior leads to HandleRimChanged, which gives each axle's PartSlot a
 * rim; the slots get their wheels from SpawnWheels. A tyre change leads to UpdateAllWheels, which
 * sets only the radius and width of the physics wheels. Both paths stop when either axle has
 * invalid tyre values. The fields for the shown tyres and paint axis remember what was last built,
 * so that HandleRimChanged can tell when a refit is due.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Parts;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks;

/// <summary>The rims and tyres of a car. Their size changes how it drives.</summary>
public sealed class CarRimManager : Component
{
    public enum RimPaintAxis { FrontRear, LeftRight }

    const float MM_TO_METERS = 0.001f;

    [Needed] public CarManager carManager = null!;
    public float frontWidthMultiplier = 0.8f; // front tyres are that much narrower
    public Transform[] rimAttachmentPoints = []; // front left, front right, rear left, rear right

    /// <summary>
    /// Both stay null if Created finds no content loader; SpawnedRims is then empty and
    /// HandleRimChanged does nothing.
    /// </summary>
    PartSlot? front, rear;
    WheelConfig frontTires, rearTires; // as they are shown
    RimPaintAxis rimPaintAxis;
    bool rimsVisible = true;

    CarValuesManager Values => carManager.carValuesManager;

    public IReadOnlyList<SceneObject> SpawnedRims => [.. (front?.Worn ?? []).Concat(rear?.Worn ?? [])];

    protected override void Created()
    {
        if (carManager.carContentLoader == null) return;
        front = new(carManager.carContentLoader, rim => SpawnWheels(rim, 0));
        rear = new(carManager.carContentLoader, rim => SpawnWheels(rim, 2));
        carManager.carContentLoader.OnExteriorLoaded += _ => HandleRimChanged();
        carManager.carContentLoader.OnExteriorUnloaded += _ => ClearWheels();
    }

    protected override void Started()
    {
        rimPaintAxis = (RimPaintAxis)Values.RimPaintAxis;
        Values.Follow(this, CarValuesManager.TIRE_FLAG, UpdateAllWheels);
        Values.Follow(this, CarValuesManager.RIM_FLAG, _ => HandleRimChanged());
    }

    protected override void Destroyed() => ClearWheels();

    void ClearWheels()
    {
        front?.Clear();
        rear?.Clear();
    }

    // ---- appearance

    void HandleRimChanged()
    {
        var values = Values;
        // Front and rear exist only if Created found the loader, hence the "!" after it. HasTires
        // comes last because it can log a warning.
        if (front is null || rear is null || !values.IsReadyForConsumers || !carManager.carContentLoader!.IsContentLoaded || !HasTires(values)) return;
        var axis = (RimPaintAxis)values.RimPaintAxis;
        bool isPaintedAnew = axis != rimPaintAxis;
        rimPaintAxis = axis;
        var shown = values.FindShownParts();
        front.Wear(References.RimDatabase?.GetRimByNetId(shown.frontWheel.rimId)?.rimPrefab);
        rear.Wear(References.RimDatabase?.GetRimByNetId(shown.rearWheel.rimId)?.rimPrefab);
        // SpawnWheels records the size it builds with, so wheels just built by Wear at the current
        // size need no refit here. The same rim in a new size does, and so does a changed paint
        // axis.
        if (isPaintedAnew || frontTires != WithoutRim(values.FrontWheel)) front.Refit();
        if (isPaintedAnew || rearTires != WithoutRim(values.RearWheel)) rear.Refit();
    }

    /// <summary>
    /// Clearing the rim leaves a comparison of the tyres alone: two wheels of 205/55/R16 with rims
    /// 3 and 7 count as equal.
    /// </summary>
    static WheelConfig WithoutRim(WheelConfig wheel) => wheel with { rimId = 0 };

    /// <summary>Two wheels of one axle: each a rim with its tyre, turned outwards.</summary>
    IEnumerable<SceneObject> SpawnWheels(CarPart rim, int firstPlace)
    {
        bool isFront = firstPlace == 0;
        var size = isFront ? Values.FrontWheel : Values.RearWheel;
        // As this is an iterator, nothing here runs until the result is enumerated, so the size is
        // recorded only when wheels are really built.
        if (isFront) frontTires = WithoutRim(size);
        else rearTires = WithoutRim(size);
        // Rims are modelled at a reference size: x, along the axle, follows the tyre width, y and
        // z the rim diameter. The tyre is a child of the wheel and inherits this scale.
        float up = size.tireDiameter / TireShape.REFERENCE_RIM_DIAMETER_IN, across = GetEffectiveTireWidth(size, isFront) / TireShape.REFERENCE_TIRE_WIDTH_MM;
        Mesh[] tire = [.. Enumerable.Range(0, CarPart.LevelCount).Select(level => TireShape.At(size, level))];
        // Missing attachment points are skipped: with three of them, the rear axle gets only its
        // left wheel.
        for (int place = firstPlace; place < Math.Min(firstPlace + 2, rimAttachmentPoints.Length); place++)
        {
            var wheel = new SceneObject(rim.Name, rimAttachmentPoints[place].Object) { Layer = rimAttachmentPoints[place].Object.Layer };
            wheel.Transform.LocalScale = new(across, up, up);
            if (place % 2 == 1) wheel.Transform.LocalRotation = Maths.Euler(0, 180, 0);
            // Places 1 and 3 are on the right. FrontRear gives the second paint to places 2 and 3,
            // LeftRight to 1 and 3.
            bool isSecond = rimPaintAxis == RimPaintAxis.FrontRear ? !isFront : place % 2 == 1;
            PartLooks.Show(wheel, rim.Levels, name => carManager.carPaintManager!.MaterialOfRim(name, isSecond));
            PartLooks.Show(new SceneObject("tire", wheel) { Layer = wheel.Layer }, tire, carManager.carPaintManager!.MaterialOf);
            // Wheels built while the workshop hides them must start hidden too, as SetRimsActive
            // reaches only those that exist when it is called.
            if (!rimsVisible) wheel.SetActive(false);
            yield return wheel;
        }
    }

    /// <summary>The workshop hides the wheels to show the parts behind them.</summary>
    public void SetRimsActive(bool active)
    {
        rimsVisible = active;
        foreach (var wheel in SpawnedRims)
            if (wheel != null) wheel.SetActive(active);
    }

    public RimPaintAxis GetRimPaintAxis() => rimPaintAxis;

    /// <summary>
    /// Writes only the car's value; GetRimPaintAxis returns the old axis until HandleRimChanged
    /// takes over the new one.
    /// </summary>
    public void SetRimPaintAxis(RimPaintAxis axis) => Values.RimPaintAxis = (byte)axis;

    public bool IsDefaultRim(int rimNetId) => Values.carScriptableData?.IsDefaultRim(rimNetId) == true;

    public void UpdateTireVisuals() => UpdateAllWheels(Values);

    // ---- physics

    void UpdateAllWheels(CarValuesManager values)
    {
        if (!HasTires(values)) return;
        WheelConfig front = values.FrontWheel, rear = values.RearWheel;
        for (int i = 0; i < carManager.axles.Count; i++)
        {
            // Axle 0 is the front; any further axle uses the rear tyres.
            var config = i == 0 ? front : rear;
            float radius = CalculateWheelRadius(config);
            int width = GetEffectiveTireWidth(config, isFront: i == 0);
            foreach (var wheel in carManager.axles[i].Wheels) UpdatePhysicsWheel(wheel, radius, width);
        }
    }

    static bool HasTires(CarValuesManager values) => HasTires(values, values.FrontWheel, "front") && HasTires(values, values.RearWheel, "rear");

    /// <summary>If false, the car keeps its current wheels.</summary>
    static bool HasTires(CarValuesManager values, WheelConfig wheel, string axle)
    {
        if (CarDriveReady.HasTires(wheel)) return true;
        if (values.IsReadyForConsumers)
            GameLog.Warn($"[CarRimManager] Invalid {axle} tire values: {wheel.tireWidth}/{wheel.tireAspectRatio}/R{wheel.tireDiameter}.");
        return false;
    }

    /// <summary>
    /// Used for both looks and physics, so that they agree. A front tyre of 205 mm becomes 0.8 *
    /// 205 = 164 mm, or 0.164 m in physics; the result is at least 1 mm.
    /// </summary>
    int GetEffectiveTireWidth(WheelConfig wheel, bool isFront) =>
        isFront ? Math.Max(1, Maths.RoundToInt(frontWidthMultiplier * wheel.tireWidth)) : wheel.tireWidth;

    static void UpdatePhysicsWheel(Wheel wheel, float radiusMeters, int widthMM)
    {
        // A radius out of range leaves the width unchanged as well, so the two always come from
        // the same tyre.
        if (!CarDriveReady.IsWheelRadiusInRange(radiusMeters)) return;
        (wheel.Radius, wheel.Width) = (radiusMeters, widthMM * MM_TO_METERS);
    }

    public static float CalculateWheelRadius(WheelConfig wheel) => wheel.MeasureRadius();
}
