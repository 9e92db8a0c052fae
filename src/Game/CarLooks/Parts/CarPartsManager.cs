/*
 * Fits exhausts, a towbar, two kinds of hood and a flag to the sockets of the current body.
 * HandlePartsChanged turns the shown ids into prefabs for five slots, whose builders ask
 * CarSocketManager for sockets when they run. When a bumper or fender changes the sockets,
 * HandleSocketTypesChanged has the slots concerned built again. The front hood also hides the
 * pressed scoop and raises a camera. The flag's picture is held apart from its pole, so that it
 * can be previewed and survives a new pole.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks.Flags;
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Sounds;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>Parts that are attached to sockets: exhausts, towbar, hoods and the flag.</summary>
public sealed class CarPartsManager : Component
{
    [Needed] public CarManager carManager = null!;
    public SceneObject? pressedScoop; // part of the bonnet; hidden while another hood is fitted

    PartSlot exhaustSlot = null!, towbarSlot = null!, frontHoodSlot = null!, headHoodSlot = null!, flagSlot = null!;
    /// <summary>
    /// Outlives the pole: SpawnFlag puts it on each new cloth, as a refit builds pole and cloth
    /// afresh.
    /// </summary>
    FlagData? pendingFlagData; // fitted or only previewed

    CarContentLoader Loader => carManager.carContentLoader!;
    CarSocketManager Sockets => carManager.carSocketManager!;
    CarPaintManager Paints => carManager.carPaintManager;
    VehicleVisualChanger Views => carManager.vehicleManager.vehicleVisualChanger;

    protected override void Created()
    {
        exhaustSlot = new(Loader, part => (Sockets.GetSockets(CarSocketType.Exhausts) ?? []).Select(socket => SpawnExhaust(part, socket)));
        towbarSlot = new(Loader, part => On(CarSocketType.Towbar, socket => PartLooks.Build(part, socket, Paints.MaterialOf)));
        frontHoodSlot = NewHood(CarSocketType.FrontHood, CustomPaintParts.FrontHoodKey);
        headHoodSlot = NewHood(CarSocketType.HeadHood, CustomPaintParts.HeadHoodKey);
        flagSlot = new(Loader, pole => On(CarSocketType.Flag, socket => SpawnFlag(pole, socket)));
        Views.OnVisualChanged += _ => ShowFlag();
        LookOver(frontHoodSlot);
        frontHoodSlot.Settled += ShowPressedScoop;
        Loader.OnExteriorLoaded += _ => HandlePartsChanged();
        Loader.OnExteriorUnloaded += _ => ClearAllParts();
        Sockets.OnSocketTypesChanged += HandleSocketTypesChanged;
    }

    protected override void Started()
    {
        var values = carManager.carValuesManager;
        values.Follow(this, CarValuesManager.PARTS_FLAG | CarValuesManager.LIGHTS_FLAG, _ => HandlePartsChanged()); // the flag is reported with the lights
    }

    protected override void Destroyed() => ClearAllParts();

    void ClearAllParts()
    {
        foreach (var slot in (PartSlot?[])[exhaustSlot, towbarSlot, frontHoodSlot, headHoodSlot, flagSlot]) slot?.Clear();
    }

    void HandlePartsChanged()
    {
        var values = carManager.carValuesManager;
        if (!values.IsReadyForConsumers || !Loader.IsContentLoaded) return;
        var shown = values.FindShownParts();
        exhaustSlot.Wear(Address(shown.exhaustId, CarPartType.Exhaust));
        towbarSlot.Wear(Address(shown.towbarId, CarPartType.Towbar));
        frontHoodSlot.Wear(Address(shown.frontHoodId, CarPartType.FrontHood));
        headHoodSlot.Wear(Address(shown.headHoodId, CarPartType.HeadHood));
        ShowPressedScoop();
        flagSlot.Wear(shown.flagId >= 0 ? "FlagPrefab" : null);
        // A flag that is already held is not applied again when some other part changes; one with
        // another id is replaced.
        if (shown.flagId >= 0 && pendingFlagData?.netId != shown.flagId) ApplyFlagTexture(References.FlagsDatabase?.GetFlagByNetId(shown.flagId));

        static string? Address(int id, CarPartType type) => References.CarPartsDatabase?.GetPartByNetIdAndType(id, type)?.partPrefab;
    }

    void ShowPressedScoop()
    {
        if (pressedScoop != null) pressedScoop.SetActive(frontHoodSlot.Worn.Count == 0);
    }

    /// <summary>Another bumper or fender has brought new sockets.</summary>
    void HandleSocketTypesChanged(IReadOnlySet<CarSocketType> changed)
    {
        // The hoods have no case here, because bumpers, skirts and fenders bring no sockets for
        // them.
        if (changed.Contains(CarSocketType.Exhausts)) exhaustSlot.Refit();
        if (changed.Contains(CarSocketType.Towbar)) towbarSlot.Refit();
        if (changed.Contains(CarSocketType.Flag)) flagSlot.Refit();
    }

    /// <summary>
    /// Without a socket the result is empty, so the part is simply not shown. The towbar's socket,
    /// for example, comes with a rear bumper, and the refit on its arrival then builds the bar.
    /// </summary>
    IEnumerable<SceneObject> On(CarSocketType type, Func<Transform, SceneObject> put) => Sockets.GetSocket(type) is { } socket ? [put(socket)] : [];

    SceneObject SpawnExhaust(CarPart part, Transform socket)
    {
        var pipe = PartLooks.Build(part, socket, Paints.MaterialOf);
        // The size depends on all outlets, not just on this one. The positions can be compared
        // because the sockets in the list are children of the same bumper. The list cannot be null
        // here, since this socket was taken from it.
        var places = Sockets.GetSockets(CarSocketType.Exhausts)!.Select(static place => place.LocalPosition);
        pipe.Transform.LocalScale = part.SizeAmong(places, socket.LocalPosition);
        ExhaustFlames.Add(pipe, carManager);
        return pipe;
    }

    /// <summary>
    /// The first function builds the hood and settles whether it has a paint key of its own; the
    /// second runs when a hood is taken off.
    /// </summary>
    PartSlot NewHood(CarSocketType type, string paintKey) => new(Loader, part => On(type, socket =>
    {
        // a hood without painted surfaces is not offered in the paint shop
        if (part.Levels[0].SubMeshes.Any(static piece => piece.Name == CarMaterial.Paint)) Paints.RegisterCustomPaintPart(paintKey);
        else Paints.UnregisterCustomPaintPart(paintKey);
        return PartLooks.Build(part, socket, name => Paints.MaterialOfCustom(name, paintKey));
    }), _ =>
    {
        var values = carManager.carValuesManager;
        // Gives up the paint key only if no hood is chosen any more. When one hood replaces
        // another the new id is not negative, so the key registered for the newcomer is kept.
        if (values != null && (type == CarSocketType.FrontHood ? values.FrontHoodId : values.HeadHoodId) < 0) Paints.UnregisterCustomPaintPart(paintKey);
    });

    /// <summary>Raises the camera on the bonnet by the height of the hood, because a tall one would fill the picture.</summary>
    void LookOver(PartSlot hood)
    {
        var view = Object.Get<VehicleCameraHolder>()!.cameraReferences.Find(static view => !view.isInterior);
        if (view == null) return;
        // The place without a hood. Each settling starts from it, so heights do not add up: a hood
        // of 0.2 m followed by one of 0.1 m raises the camera by 0.1 m, not 0.3 m.
        var place = view.Transform.LocalPosition;
        hood.Settled += () =>
        {
            // The pattern matches exactly one worn object; with none the height is 0 and the
            // camera returns to its place.
            float height = hood.Worn is [var worn] ? worn.Get<MeshRenderer>()!.Mesh!.Bounds.Max.Y : 0;
            view.Transform.LocalPosition = place + new Vector3(0, height, 0);
        };
    }

    // ---- the flag

    SceneObject SpawnFlag(CarPart pole, Transform socket)
    {
        var stand = PartLooks.Build(pole, socket, Paints.MaterialOf);
        var cloth = FlagItem.Build(stand, default);
        cloth.Initialize(carManager);
        if (pendingFlagData is { } chosen) cloth.ApplyFlagData(chosen);
        // ShowFlag runs only when the view changes, so a pole that is built while the player looks
        // from inside must be hidden here.
        stand.SetActive(!Views.IsInteriorView);
        return stand;
    }

    /// <summary>Hides the flag from the seats, where it would cover the road in left-hand bends.</summary>
    void ShowFlag()
    {
        foreach (var pole in flagSlot.Worn)
            if (pole != null) pole.SetActive(!Views.IsInteriorView);
    }

    /// <summary>Shows a flag on the pole, fitted or only previewed.</summary>
    public void ApplyFlagTexture(FlagData? flagData)
    {
        // Kept even if no pole stands yet, so it does not matter whether the pole or the picture
        // comes first: SpawnFlag applies it later.
        pendingFlagData = flagData;
        if (flagData is null || flagData.netId == -1) return;
        foreach (var pole in flagSlot.Worn)
            if (pole != null && pole.FindInChildren<FlagItem>() is var cloth && cloth != null) cloth.ApplyFlagData(flagData);
    }
}
