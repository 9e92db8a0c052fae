using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Flags;
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Sounds;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>What is screwed on: exhausts, towbar, hoods and the flag.</summary>
public sealed class CarPartsManager : Component
{
    [Needed] public CarManager carManager = null!;

    PartSlot exhausts = null!, towbar = null!, frontHood = null!, headHood = null!, flag = null!;
    FlagData? pendingFlagData; // chosen or only tried on

    CarContentLoader Loader => carManager.carContentLoader!;
    CarSocketManager Sockets => carManager.carSocketManager!;
    CarPaintManager Paints => carManager.carPaintManager;

    protected override void Created()
    {
        exhausts = new(Loader, part => (Sockets.GetSockets(CarSocketType.Exhausts) ?? []).Select(socket => PutExhaust(part, socket)));
        towbar = new(Loader, part => On(CarSocketType.Towbar, socket => PartLooks.Build(part, socket, Paints.MaterialOf)));
        frontHood = NewHood(CarSocketType.FrontHood, CustomPaintParts.FrontHoodKey);
        headHood = NewHood(CarSocketType.HeadHood, CustomPaintParts.HeadHoodKey);
        flag = new(Loader, pole => On(CarSocketType.Flag, socket => PutFlag(pole, socket)));
        Loader.OnExteriorLoaded += _ => WearAll();
        Loader.OnExteriorUnloaded += _ => Clear();
        Sockets.OnSocketTypesChanged += Move;
    }

    protected override void Started()
    {
        var values = carManager.carValuesManager;
        values.Follow(this, CarValuesManager.PARTS_FLAG | CarValuesManager.LIGHTS_FLAG, _ => WearAll()); // the flag goes with the lights
    }

    protected override void Destroyed() => Clear();

    void Clear()
    {
        foreach (var slot in (PartSlot?[])[exhausts, towbar, frontHood, headHood, flag]) slot?.Clear();
    }

    void WearAll()
    {
        var values = carManager.carValuesManager;
        if (!values.IsReadyForConsumers || !Loader.IsContentLoaded) return;
        exhausts.Wear(Address(values.ExhaustId, CarPartType.Exhaust));
        towbar.Wear(Address(values.TowbarId, CarPartType.Towbar));
        frontHood.Wear(Address(values.FrontHoodId, CarPartType.FrontHood));
        headHood.Wear(Address(values.HeadHoodId, CarPartType.HeadHood));
        flag.Wear(values.FlagId >= 0 ? "flagpole" : null);
        if (values.FlagId >= 0 && pendingFlagData?.netId != values.FlagId) ApplyFlagTexture(References.FlagsDatabase?.GetFlagByNetId(values.FlagId));

        static string? Address(int id, CarPartType type) => References.CarPartsDatabase?.GetPartByNetIdAndType(id, type)?.partPrefab;
    }

    /// <summary>Another bumper or fender has taken over.</summary>
    void Move(IReadOnlySet<CarSocketType> changed)
    {
        if (changed.Contains(CarSocketType.Exhausts)) exhausts.Refit();
        if (changed.Contains(CarSocketType.Towbar)) towbar.Refit();
        if (changed.Contains(CarSocketType.Flag)) flag.Refit();
    }

    IEnumerable<SceneObject> On(CarSocketType type, Func<Transform, SceneObject> put) => Sockets.GetSocket(type) is { } socket ? [put(socket)] : [];

    SceneObject PutExhaust(CarPart part, Transform socket)
    {
        var pipe = PartLooks.Build(part, socket, Paints.MaterialOf);
        ExhaustFlames.Add(pipe, carManager);
        return pipe;
    }

    PartSlot NewHood(CarSocketType type, string paintKey) => new(Loader, part => On(type, socket =>
    {
        Paints.RegisterCustomPaintPart(paintKey);
        return PartLooks.Build(part, socket, name => Paints.MaterialOfCustom(name, paintKey));
    }), _ =>
    {
        var values = carManager.carValuesManager;
        if (values != null && (type == CarSocketType.FrontHood ? values.FrontHoodId : values.HeadHoodId) < 0) Paints.UnregisterCustomPaintPart(paintKey);
    });

    // ---- the flag

    SceneObject PutFlag(CarPart pole, Transform socket)
    {
        var stand = PartLooks.Build(pole, socket, Paints.MaterialOf);
        var cloth = FlagItem.Build(stand, default);
        cloth.Initialize(carManager);
        if (pendingFlagData is { } chosen) cloth.ApplyFlagData(chosen);
        return stand;
    }

    /// <summary>Shows a flag on the pole, chosen or only tried on.</summary>
    public void ApplyFlagTexture(FlagData? flagData)
    {
        pendingFlagData = flagData;
        if (flagData is null || flagData.netId == -1) return;
        foreach (var pole in flag.Worn)
            if (pole != null && pole.FindInChildren<FlagItem>() is var cloth && cloth != null) cloth.ApplyFlagData(flagData);
    }
}
