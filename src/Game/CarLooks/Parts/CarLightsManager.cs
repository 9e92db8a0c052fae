/*
 * Fits strobes, a light bar and neon according to the shown part ids, and makes the first two
 * flash. HandleLightsChanged runs when the values change, when the exterior has loaded and when
 * visual suppression ends. Strobes and bar go through slots and are built on sockets from
 * CarSocketManager, while neon is made directly. Frame works out one rhythm for both flashing
 * lights and writes it to two glow materials, which are copied on first use and destroyed with the
 * component.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>Decorative lights: strobes at the front, a bar on the roof, neon below.</summary>
public sealed class CarLightsManager : Component
{
    const float emissionIntensity = 4;
    const float FlashTime = 0.9f; // s: two short flashes, then a pause

    [Needed] public CarManager carManager = null!;
    public CarModel? model; // for the size of the car, which neon needs

    PartSlot strobeSlot = null!, lightbarSlot = null!;
    public static readonly Vector4 Amber = new(1, 0.48f, 0.05f, 1);

    Material? strobeGlow, beaconGlow;
    SceneObject? neon;
    int neonId = -1, strobeGroupMask;
    Vector4 neonColor;

    CarContentLoader Loader => carManager.carContentLoader!;
    CarSocketManager Sockets => carManager.carSocketManager!;

    protected override void Created()
    {
        strobeSlot = new(Loader, SpawnStrobeGroups);
        lightbarSlot = new(Loader, part => Sockets.GetSocket(CarSocketType.Lightbar) is { } socket ? [PartLooks.Build(part, socket, BeaconMaterial)] : []);
        Loader.OnExteriorLoaded += _ => HandleLightsChanged();
        Loader.OnExteriorUnloaded += _ => ClearAllLights();
        Loader.OnVisualSuppressionReleased += HandleLightsChanged;
        carManager.chunkPresentationController.OnPresentationActiveChanged += isThere =>
        {
            if (neon != null) neon.SetActive(isThere); // otherwise its light would still fall on the ground
        };
        Sockets.OnSocketTypesChanged += changed =>
        {
            if (changed.Contains(CarSocketType.StrobeLights)) strobeSlot.Refit();
        };
    }

    protected override void Started() => carManager.carValuesManager.Follow(this, CarValuesManager.LIGHTS_FLAG, _ => HandleLightsChanged());

    protected override void Destroyed()
    {
        ClearAllLights();
        if (strobeGlow != null) strobeGlow.Destroy();
        if (beaconGlow != null) beaconGlow.Destroy();
    }

    void ClearAllLights()
    {
        strobeSlot?.Clear();
        lightbarSlot?.Clear();
        if (neon != null) neon.Destroy();
        // Forgets the id, so that UpdateNeonLight does not take the same neon for unchanged after
        // the exterior has loaded again.
        neonId = -1;
    }

    void HandleLightsChanged()
    {
        var values = carManager.carValuesManager;
        if (!values.IsReadyForConsumers || !Loader.IsContentLoaded) return;
        var shown = values.FindShownParts();
        strobeSlot.Wear(Address(shown.strobeLightId, CarLightType.StrobeLight));
        // SpawnStrobeGroups notes the mask it built with. If only the mask has changed, the prefab
        // is still the same, so the slot has to be told to build again.
        if (strobeGroupMask != values.StrobeGroupMask) strobeSlot.Refit();
        lightbarSlot.Wear(Address(shown.lightbarId, CarLightType.Lightbar));
        // During suppression the neon is left as it is; the release event calls this method again
        // and catches up.
        if (!Loader.IsVisualSuppressed) UpdateNeonLight(shown.neonLightId, values.NeonLightColor);

        static string? Address(int id, CarLightType type) => References.CarLightsDatabase?.GetLightByNetIdAndType(id, type)?.lightPrefab;
    }

    void UpdateNeonLight(int id, Vector4 color)
    {
        if (id == neonId && color == neonColor) return;
        (neonId, neonColor) = (id, color);
        if (neon != null) neon.Destroy();
        if (id < 0 || model is null) return;
        neon = new("neon", Loader.exteriorRoot.Object) { Layer = Loader.exteriorRoot.Object.Layer };
        Underglow.Add(neon, model, id, new(color));
    }

    IEnumerable<SceneObject> SpawnStrobeGroups(CarPart part)
    {
        strobeGroupMask = carManager.carValuesManager.StrobeGroupMask;
        var pairs = Sockets.GetPairedSockets(CarSocketType.StrobeLights) ?? [];
        for (int group = 0; group < pairs.Count; group++)
        {
            // Bit n stands for pair n of the list: mask 5, binary 101, fits groups 0 and 2 and
            // skips group 1.
            if ((strobeGroupMask >> group & 1) == 0) continue;
            // A pair may have only one side, and a socket may have gone with its bumper; such
            // places are passed over.
            foreach (var socket in (Transform?[])[pairs[group].left, pairs[group].right])
                if (socket is { IsThere: true }) yield return PartLooks.Build(part, socket, StrobeMaterial);
        }
    }

    Material StrobeMaterial(string subMesh) => MaterialOf(subMesh, ref strobeGlow);
    Material BeaconMaterial(string subMesh) => MaterialOf(subMesh, ref beaconGlow);

    /// <summary>
    /// Only the glow sub-mesh flashes; the others take the car's usual materials. Because glow is
    /// passed by reference, the copy made on first use lands in the caller's field and serves later
    /// parts too.
    /// </summary>
    Material MaterialOf(string subMesh, ref Material? glow)
    {
        if (subMesh != CarMaterial.Glow) return carManager.carPaintManager.MaterialOf(subMesh);
        if (glow != null) return glow;
        glow = CarPaintManager.Unpainted(CarMaterial.Glow).Copy("flashes");
        glow.SetKeyword("_EMISSION", true);
        return glow;
    }

    protected override void Frame()
    {
        double at = Clock.Time / FlashTime % 1;
        // With a cycle of 0.9 s the lamps are lit from 0 to 0.09 s and from 0.18 to 0.27 s, then
        // dark for 0.63 s. In the menu they stay lit.
        bool isLit = GameState.IsInMenu || at is < 0.1 or > 0.2 and < 0.3;
        if (strobeSlot.Worn.Count > 0) Shine(strobeGlow, carManager.carValuesManager.StrobeLightColor, isLit);
        if (lightbarSlot.Worn.Count > 0) Shine(beaconGlow, Amber, isLit);
    }

    public static void Shine(Material? glow, Vector4 color, bool isLit)
    {
        if (glow == null) return;
        glow.SetColor("_BaseColor", color);
        // An unlit lamp keeps a faint 0.15 of its colour, against 4 times the colour when lit.
        glow.SetColor("_EmissionColor", new(color.AsVector3() * (isLit ? emissionIntensity : 0.15f), 1));
    }
}
