/*
 * Fits the spoiler that the car values ask for. HandleSpoilerChanged picks its address and sets
 * isCustom, which steers the rest: Put hangs a catalogue spoiler on the handle with paint of its
 * own, but builds the model's own spoiler on the exterior root and registers it for dents. TakeOff
 * withdraws these registrations, and OnSpoilerReady is raised when the slot settles.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>The spoiler: the model's own (−1), none (−2), or one from the catalogue, which is painted separately.</summary>
public sealed class CarSpoilerManager : Component
{
    const string Socket = "socket_spoiler_handle";

    [Needed] public CarManager carManager = null!;

    PartSlot slot = null!;
    Transform? handle; // where a catalogue spoiler is attached
    bool isCustom;

    /// <summary>The chosen spoiler has been fitted, or there is none.</summary>
    public event Action? OnSpoilerReady;

    public Transform? GetSpoilerHandleSocket() => handle;
    public SpoilerPart[] GetSpawnedSpoilerParts() => [.. slot.Worn.Select(static made => made.Get<SpoilerPart>()).Where(static part => part != null)!];

    protected override void Created()
    {
        slot = new(carManager.carContentLoader!, part => [Put(part)], TakeOff);
        slot.Settled += () => OnSpoilerReady?.Invoke();
        carManager.carContentLoader!.OnExteriorLoaded += _ => HandleSpoilerChanged();
        carManager.carContentLoader.OnExteriorUnloaded += _ => slot.Clear();
    }

    protected override void Started() => carManager.carValuesManager.Follow(this, CarValuesManager.SPOILER_FLAG, _ => HandleSpoilerChanged());
    protected override void Destroyed() => slot?.Clear();

    void HandleSpoilerChanged()
    {
        var values = carManager.carValuesManager;
        if (!values.IsReadyForConsumers || !carManager.carContentLoader!.IsContentLoaded) return;
        int id = values.FindShownParts().spoilerId;
        // Has to be set before Wear, because Put and TakeOff read it. While the old spoiler is
        // being taken off, it already describes the new choice.
        isCustom = id >= 0;
        var wings = References.SpoilerDatabase?.customSpoilers;
        // The id is an index into the catalogue. One beyond its end gives null instead of an
        // exception, so it leads to this warning and an empty slot.
        if (isCustom && wings?.ElementAtOrDefault(id)?.prefab is null)
            GameLog.Warn($"[CarSpoilerManager] Custom spoiler prefab missing for spoilerId={id}. Check References.SpoilerDatabase.");
        slot.Wear(id == -1 ? CarContent.AddressOfKit(values.carId, PartName.Spoiler, 0) : isCustom ? wings?.ElementAtOrDefault(id)?.prefab : null);
    }

    /// <summary>A catalogue spoiler is attached to the model's socket; the model's own spoiler is a piece of the body.</summary>
    SceneObject Put(CarPart part)
    {
        var loader = carManager.carContentLoader!;
        var paints = carManager.carPaintManager;
        // Done for the model's own spoiler as well, so GetSpoilerHandleSocket has an answer once a
        // spoiler of either sort has been built.
        handle ??= FindHandle(loader.exteriorRoot);
        if (isCustom)
        {
            paints.RegisterCustomPaintPart(CustomPaintParts.SpoilerKey);
            return PartLooks.Build(part, handle, name => paints.MaterialOfCustom(name, CustomPaintParts.SpoilerKey));
        }
        var made = PartLooks.Build(part, loader.exteriorRoot, paints.MaterialOf);
        var found = new List<Engine.Drawing.MeshRenderer>();
        made.FindInChildren(found);
        var own = made.Add<SpoilerPart>(spoiler => spoiler.deformableMeshFilters = [.. found]);
        carManager.carDentDeformer.RegisterSpoilerPart(own);
        return made;
    }

    Transform FindHandle(Transform root)
    {
        var place = new SceneObject(Socket, root.Object) { Layer = root.Object.Layer };
        // If the model's spoiler has no such socket, the handle stays on the exterior root as it
        // was created.
        if (CarContent.Kit(carManager.carValuesManager.carId, PartName.Spoiler, 0).FindSocket(Socket) is not { } socket) return place.Transform;
        place.Transform.SetLocalPose(socket.Position, socket.Rotation);
        // Stretches what hangs on the handle along X only: a Room of 1.1 makes it a tenth wider.
        place.Transform.LocalScale = new(socket.Room, 1, 1);
        return place.Transform;
    }

    void TakeOff(SceneObject made)
    {
        if (made.Get<SpoilerPart>() is var own && own != null && carManager.carDentDeformer != null) carManager.carDentDeformer.UnregisterSpoilerPart(own);
        // From one catalogue spoiler to the next the paint key stays registered; it is given up
        // when the model's own spoiler or none follows.
        if (!isCustom && carManager.carPaintManager != null) carManager.carPaintManager.UnregisterCustomPaintPart(CustomPaintParts.SpoilerKey);
    }
}
