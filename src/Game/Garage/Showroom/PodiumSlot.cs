using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.World;

namespace Kestrava.Game.Garage.Showroom;

/// <summary>
/// A podium with a car on display, which nobody can drive, and its price above it. A buyer gets a car of their own that looks the same, and the podium is empty
/// for all players until it is restocked.
/// </summary>
public sealed partial class PodiumSlot : Component
{
    public enum State { Released, Presenting, EmptyRestock }

    const float DisplaySpawnMatchRadius = 2; // metres, over the ground
    const float TagHeight = 1.95f, BodyHeight = 1.1f; // metres

    static readonly Collider[] met = new Collider[1];

    [Needed] public PodiumCarOffer offer = null!;
    public Transform? purchaseSpawn; // where a bought car stands; else on the podium
    public float restock = 60;       // seconds

    SceneObject? display;
    Routine? _restockRoutine;
    bool isAsking; // the question whether to buy the car is open

    public State Current { get; private set; }

    /// <summary>Called when the player is near enough to see the podium.</summary>
    public void Present()
    {
        if (Current != State.Released || !offer.TryGetRegistryCar(out var car)) return;
        Current = State.Presenting;
        var dress = offer.visual is { } visual ? CarDress.Of(visual, car.carId) : CarDress.Factory;
        display = ShowCar.Build(car.carId, dress: dress with { Plate = FindPlate() });
        if (offer.visual is { } looks) display.Add<PodiumLivery>(livery => (livery.Car, livery.Looks) = (car.carId, looks));
        display.SetParent(Object, keepWorldPose: false);
        display.Layer = Layers.Car;
        var body = display.Add<BoxCollider>(
            box => (box.Size, box.Centre, box.IsEnabled) = (new(1.9f, BodyHeight, 4.4f), new(0, 0.25f + BodyHeight / 2, 0), false));
        StartRoutine(BecomeSolid(body));
        TagController.New(display, TagHeight).ShowPrice($"{offer.ResolvePrice(car).amount:N0}", HandleBuyClicked);
        CharacterManager.OnPodiumPurchaseDelivery += HandleDelivery;
    }

    /// <summary>The plate of the player's country; empty, for the island's own, if there is none or the country is not known yet.</summary>
    static string FindPlate() =>
        References.PlateTemplateDatabase?.GetTemplateByNetId(CarValuesManager.ResolvePreviewLicensePlateTemplateId()) is { } design
            ? design.templateSprite + "_written" : "";

    /// <summary>Waits until nobody is parked on the podium, because a car inside the collider would be pushed through the floor.</summary>
    static IEnumerator<Wait> BecomeSolid(BoxCollider body)
    {
        yield return Wait.Until(() => body == null || !IsOccupied(body));
        if (body != null) body.IsEnabled = true;
    }

    static bool IsOccupied(BoxCollider body) => PhysicsWorld.OverlapBox(
        body.Transform.TransformPoint(body.Centre), body.Size / 2, body.Transform.Rotation, met, IntangibilityUtility.IntangibleMask) > 0;

    public void Release()
    {
        StopRoutine(_restockRoutine);
        TakeAway();
        if (isAsking && ConfirmationDialog.Instance != null) ConfirmationDialog.Instance.Hide();
        isAsking = false;
        Current = State.Released;
    }

    void TakeAway()
    {
        CharacterManager.OnPodiumPurchaseDelivery -= HandleDelivery;
        if (display != null) display.Destroy();
        display = null;
    }

    protected override void Disabled() => Release();

    protected override void Frame()
    {
        if (isAsking && VehicleManager.UsedInstance is var car && car != null && car.vehicleRigidbody.Velocity.Length() > 1)
            Focus.Rest(); // the key that still brakes the car must not buy anything
    }

    // ---- sold

    void HandleDelivery(Vector3 worldPosition)
    {
        var away = (WorldOriginManager.LocalFromWorld(worldPosition) - Transform.Position) with { Y = 0 };
        if (Current == State.Presenting && restock > 0 && away.Length() <= DisplaySpawnMatchRadius) ArmEmptyRestock();
    }

    void ArmEmptyRestock()
    {
        TakeAway();
        Current = State.EmptyRestock;
        StopRoutine(_restockRoutine);
        _restockRoutine = StartRoutine(Restock());
    }

    IEnumerator<Wait> Restock()
    {
        yield return Wait.Seconds(restock);
        Current = State.Released;
        Present();
    }
}
