/*
 * Fits brake discs and calipers to their attachment points and makes the discs glow with heat. A
 * change of the brake values or a loaded exterior leads to HandleBrakeChanged, which gives two
 * slots their prefabs; SpawnBrakeParts builds one copy per point and UpdateSize scales them.
 * Independently of that, Frame keeps a heat figure from 0 to 1 and writes it to the material that
 * the discs share.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>Discs that glow when they are hot, and the calipers that squeeze them.</summary>
public sealed class CarBrakeManager : Component
{
    const float ModelledDiameter = 245; // mm
    const float LeastChange = 0.002f; // of the glow

    [Needed] public CarManager carManager = null!;
    public Transform[] discAttachmentPoints = [], caliperAttachmentPoints = []; // those on the left have even indices

    public float maxEmissionIntensity = 4;
    public float heatMultiplier = 0.015f; // per m/s of speed, at full brake and per second
    public float coolingMultiplier = 0.2f; // per second

    static readonly Vector4 hot = new(1, 0.22f, 0.04f, 1);

    PartSlot discSlot = null!, caliperSlot = null!;
    Material? discGlowMaterialInstance;
    /// <summary>
    /// The first is the running heat, the second the heat last written to the material.
    /// </summary>
    float localBrakeGlow, shownGlow;

    protected override void Created()
    {
        var loader = carManager.carContentLoader!;
        discSlot = new(loader, part => SpawnBrakeParts(part, discAttachmentPoints, DiscMaterial));
        caliperSlot = new(loader, part => SpawnBrakeParts(part, caliperAttachmentPoints, carManager.carPaintManager.MaterialOf));
        discSlot.Settled += UpdateSize;
        caliperSlot.Settled += UpdateSize;
        loader.OnExteriorLoaded += _ => HandleBrakeChanged();
        loader.OnExteriorUnloaded += _ => ClearAllBrakes();
    }

    protected override void Started() => carManager.carValuesManager.Follow(this, CarValuesManager.BRAKE_FLAG, _ => HandleBrakeChanged());

    protected override void Destroyed()
    {
        ClearAllBrakes();
        if (discGlowMaterialInstance != null) discGlowMaterialInstance.Destroy();
    }

    void ClearAllBrakes()
    {
        discSlot?.Clear();
        caliperSlot?.Clear();
    }

    void HandleBrakeChanged()
    {
        var values = carManager.carValuesManager;
        if (!values.IsReadyForConsumers || !carManager.carContentLoader!.IsContentLoaded) return;
        var shown = values.FindShownParts();
        discSlot.Wear(References.BrakeDatabase?.GetDiscByNetId(shown.brakeDiscId)?.discPrefab);
        caliperSlot.Wear(References.BrakeDatabase?.GetCaliperByNetId(shown.brakeCaliperId)?.caliperPrefab);
        // The diameter or the caliper's angle may change while the prefabs stay the same, so the
        // size is set here too and not only when a slot settles.
        UpdateSize();
    }

    static IEnumerable<SceneObject> SpawnBrakeParts(CarPart part, Transform[] places, Func<string, Material> materialOf)
    {
        for (int i = 0; i < places.Length; i++)
        {
            var made = new SceneObject(part.Name, places[i].Object) { Layer = places[i].Object.Layer };
            // Odd indices, on the right, take the part as modelled; even ones get it mirrored.
            PartLooks.Show(made, i % 2 == 1 ? part.Levels : PartLooks.Mirror(part), materialOf);
            yield return made;
        }
    }

    void UpdateSize()
    {
        var values = carManager.carValuesManager;
        // A disc of 294 mm gives 294 / 245 = 1.2. Calipers get the same factor, so that they keep
        // fitting the disc.
        var size = new Vector3(values.BrakeDiscDiameter / ModelledDiameter);
        foreach (var made in discSlot.Worn.Concat(caliperSlot.Worn))
            if (made != null) made.Transform.LocalScale = size;
        foreach (var made in caliperSlot.Worn)
            if (made != null) made.Transform.LocalRotation = Maths.Euler(values.BrakeCaliperRotation, 0, 0);
    }

    // ---- heat

    /// <summary>One material for all discs of this car, so that they can glow without changing other cars.</summary>
    Material DiscMaterial(string subMesh)
    {
        if (discGlowMaterialInstance == null) discGlowMaterialInstance = CarPaintManager.Unpainted(CarMaterial.Fixed).Copy("brake glow");
        return discGlowMaterialInstance;
    }

    protected override void Frame()
    {
        if (GameState.IsInMenu || discGlowMaterialInstance == null) return;
        float speed = carManager.carRigidbody is var body && body != null ? body.Velocity.Length() : 0;
        // At 40 m/s and full brake the heat grows by 40 * 0.015 - 0.2 = 0.4 per second, so a cold
        // disc takes 2.5 s to reach 1. Below about 13 m/s cooling wins even at full brake. From 1
        // it takes 5 s to cool down without braking.
        localBrakeGlow = Maths.Clamp01(localBrakeGlow + (speed * BrakeInput() * heatMultiplier - coolingMultiplier) * Clock.FrameTime);
        bool isCold = localBrakeGlow == 0;
        // Small steps add up against shownGlow until they are worth writing. The step to exactly 0
        // passes however small it is, because otherwise the emission keyword would stay on.
        if (MathF.Abs(localBrakeGlow - shownGlow) < LeastChange && !(isCold && shownGlow > 0)) return;
        shownGlow = localBrakeGlow;
        discGlowMaterialInstance.SetKeyword("_EMISSION", !isCold);
        // The square keeps moderate heat dim: 0.5 gives 0.25 * 4 = 1, against 4 at full heat.
        discGlowMaterialInstance.SetColor("_EmissionColor", hot * (localBrakeGlow * localBrakeGlow * maxEmissionIntensity));
    }

    /// <summary>For the local player's car this is the brake pedal, for all others the replicated brake light.</summary>
    float BrakeInput()
    {
        bool isMine = carManager.vehicleManager != null && carManager.vehicleManager.isUsedByLocalPlayer;
        if (!isMine) return carManager.HasNetworkState && carManager.BrakeLight ? 1 : 0;
        return InputManager.BrakeInput > 0.01f ? InputManager.BrakeInput : 0;
    }
}
