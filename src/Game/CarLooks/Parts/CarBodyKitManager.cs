/*
 * Keeps the bumpers, side skirts and fenders in line with the shown part ids. A change of the body
 * kit values or a newly loaded exterior leads to HandleBodyKitChanged, which gives each slot a
 * prefab. The slots build through Put and take down through UnregisterBodyKitPart, and these two
 * keep the dent deformer and the socket manager informed.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>Bumpers, skirts and fenders. Plates, exhausts and lights that are attached to them move along.</summary>
public sealed class CarBodyKitManager : Component
{
    [Needed] public CarManager carManager = null!;

    readonly PartSlot[] slots = new PartSlot[4]; // by BodyKitType
    readonly BodyKitPart?[] worn = new BodyKitPart?[4];

    protected override void Created()
    {
        for (int i = 0; i < slots.Length; i++)
        {
            // A copy for each round: the lambda runs later, when i itself would already be 4.
            var type = (BodyKitType)i;
            slots[i] = new(carManager.carContentLoader!, part => [Put(part, type)], UnregisterBodyKitPart);
        }
        carManager.carContentLoader!.OnExteriorLoaded += _ => HandleBodyKitChanged();
        carManager.carContentLoader.OnExteriorUnloaded += _ => ClearAllBodyKits();
    }

    protected override void Started() => carManager.carValuesManager.Follow(this, CarValuesManager.BODYKIT_FLAG, _ => HandleBodyKitChanged());
    protected override void Destroyed() => ClearAllBodyKits();

    void ClearAllBodyKits()
    {
        foreach (var slot in slots) slot?.Clear();
    }

    /// <summary>In the order front bumper, rear bumper, side skirts, fender.</summary>
    public BodyKitPart[] GetSpawnedBodyKitParts() => [.. worn.Where(static part => part != null)!];

    void HandleBodyKitChanged()
    {
        var values = carManager.carValuesManager;
        // Both the values and the loader lead here, since either can be ready first; a call that
        // comes too early does nothing.
        if (!values.IsReadyForConsumers || !carManager.carContentLoader!.IsContentLoaded) return;
        var catalogue = values.carScriptableData?.bodyKitDatabase;
        var shown = values.FindShownParts();
        // Must follow the numbering of BodyKitType, because the index is cast to it below.
        int[] ids = [shown.frontBumperId, shown.rearBumperId, shown.sideSkirtId, shown.fenderId];
        for (int i = 0; i < ids.Length; i++) slots[i].Wear(catalogue?.GetBodyKitByNetIdAndType(ids[i], (BodyKitType)i)?.prefab);
    }

    SceneObject Put(CarPart part, BodyKitType type)
    {
        var made = BodyKitPart.Build(part, carManager.carContentLoader!.exteriorRoot, carManager.carPaintManager.MaterialOf);
        var kit = made.Get<BodyKitPart>()!;
        worn[(int)type] = kit;
        carManager.carDentDeformer.RegisterBodyKitPart(kit);
        carManager.carSocketManager!.RegisterSocketsFromPart(kit, type);
        return made;
    }

    void UnregisterBodyKitPart(SceneObject made)
    {
        var kit = made.Get<BodyKitPart>()!;
        // Clears only an entry that still holds this part, since Put may already have entered its
        // successor of the same type.
        for (int i = 0; i < worn.Length; i++)
            if (worn[i] == kit) worn[i] = null;
        carManager.carDentDeformer.UnregisterBodyKitPart(kit);
        if (carManager.carSocketManager != null) carManager.carSocketManager.UnregisterSocketsFromPart(kit);
    }
}
