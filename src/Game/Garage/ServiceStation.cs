/*
 * Builds the panels that refuel, wash, repair or change the oil of a car, and takes payment for
 * it. Show lets the subclass draw its widgets, adds the offer, subscribes to two events of the car
 * and calls Update. Update runs the subclass's Refresh and then brings the price and buttons into
 * line with it. Both buttons lead to Pay, which passes the payment and the subclass's Serve to
 * CarPurchase. Hide must follow Show, as it removes the subscriptions.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Adverts;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Vehicles;
using SkiaSharp;

namespace Kestrava.Game.Garage;

/// <summary>One service for a car: the car's condition, the price, and an advert that can be watched instead of paying.</summary>
public abstract class ServiceStation(CarManager car, string? advert)
{
    protected readonly CarManager Car = car;
    Text price = null!;
    Button pay = null!;
    Button? payByAdvert;

    public event Action? TransactionCompleted;

    protected virtual bool IsForThisCar => true; // otherwise the condition is shown without a price
    protected abstract int Price { get; }
    CurrencyAmount Cost => new(Price, CurrencyType.Cash);
    protected abstract bool IsReady { get; }
    protected abstract string Verb { get; }

    protected abstract void Draw(Area panel);
    protected abstract void Refresh();
    protected abstract void Serve();

    /// <summary>
    /// Draw has to come before Update, because Refresh writes into widgets that Draw creates.
    /// </summary>
    public void Show(Area panel)
    {
        Draw(panel);
        if (IsForThisCar) AddOffer(panel);
        Car.carValuesManager!.OnMaintenanceChanged += Update;
        Car.carInternalState.OnAuthorityChanged += Update; // a player who has just taken the wheel gets state authority only a moment later
        Update();
    }

    /// <summary>
    /// Creates price and pay. Both stay null when the service is not for this car, so Update must
    /// return before it touches them.
    /// </summary>
    void AddOffer(Area panel)
    {
        panel.Line();
        var row = panel.Row();
        price = row.Price("", () => Cost.CanAfford(), Letters.Title);
        (price.SmallestSize, price.Area.Grow) = (15, 1);
        pay = row.MainButton(Verb, hint: Hint.Confirm);
        (pay.Area.SizeDelta, pay.IsFinal) = (new(0, 48), true);
        pay.Clicked += () => Pay(free: false);
        // Checked once, while the panel is built. Otherwise payByAdvert stays null, which Update
        // allows for.
        if (advert is not null && AdsManager.IsRewardedAdAvailable)
        {
            payByAdvert = panel.Button("Watch an advert instead", Icons.Watch);
            payByAdvert.Area.SizeDelta = new(0, 44);
            payByAdvert.Clicked += () => AdsManager.ShowRewardedAd(advert, () => Pay(free: true), Update);
        }
    }

    public void Hide()
    {
        Car.carValuesManager!.OnMaintenanceChanged -= Update;
        Car.carInternalState.OnAuthorityChanged -= Update;
        if (advert is not null) AdsManager.CancelRewardedWaitIfAny(advert);
    }

    /// <summary>
    /// The two events pass different arguments. Subscribing with the bare name Update picks the
    /// overload that fits, and unsubscribing in Hide does the same.
    /// </summary>
    void Update(CarValuesManager values) => Update();
    void Update(CarInternalState telemetry) => Update();

    /// <summary>
    /// Refresh goes first because Price and IsReady may rest on what it works out, as the litres of
    /// the fuel station do.
    /// </summary>
    protected void Update()
    {
        Refresh();
        if (!IsForThisCar) return;
        price.Content = Cost.ToFormattedString();
        pay.IsInteractable = IsReady;
        if (payByAdvert != null) payByAdvert.Object.SetActive(IsReady);
    }

    /// <summary>
    /// Tests IsReady again, since the button only shows the state of the last Update. An advert
    /// makes the cost 0 but otherwise takes the same path as cash.
    /// </summary>
    void Pay(bool free)
    {
        if (!IsReady) return;
        var cost = new CurrencyAmount(free ? 0 : Price, CurrencyType.Cash);
        if (!cost.CanAfford())
        {
            InfoToast.Show(InfoToast.ToastId.NotEnoughCash);
            return;
        }
        CarPurchase.TryComplete(Car.carValuesManager!.ownedCarKey, () => cost.TrySpend(), () =>
        {
            Serve();
            return true;
        });
        // The refund uses the captured cost, not Price, which can change as soon as the service is
        // done: after refuelling there may be nothing left to buy.
        Car.carValuesManager!.AwaitReceipt(() => CurrencyManager.RefundCurrency(cost.type, cost.amount));
        Update();
        TransactionCompleted?.Invoke();
    }
}

/// <summary>Sells one of four fuels by the litre. Only the owner may change the kind. An electric car needs none.</summary>
public sealed class FuelStationUI(CarManager car) : ServiceStation(car, "maintenance_refuel")
{
    Text amount = null!, rest = null!;
    Area effect = null!;
    Slider slider = null!;
    FuelType selected;
    int toBuy; // litres as shown; the engine, idling at the pump, must not change the price while the player presses

    FuelType InTank => Car.fuelSystem != null ? Car.fuelSystem.GetCurrentFuelType() : FuelCatalog.GetDefaultFuelType();
    /// <summary>
    /// Decides between topping up the tank and replacing what is in it, for the price as well as
    /// for the service.
    /// </summary>
    bool IsSame => selected == InTank;
    int Capacity => Car.fuelSystem != null ? Car.fuelSystem.GetFuelTankCapacityLiters() : 0;
    /// <summary>
    /// Whole litres, cut off and not rounded: 37.9 on the slider is 37. Without a fuel system the
    /// capacity, and so the target, is 0.
    /// </summary>
    int Target => Math.Clamp((int)slider.Value, 0, Capacity);

    bool IsElectric => Car.carValuesManager!.VehicleType == VehicleType.EV;

    protected override bool IsForThisCar => !IsElectric;
    protected override string Verb => "Refuel";
    protected override int Price => toBuy * FuelCatalog.GetPricePerLiter(selected);
    /// <summary>
    /// The price test also guards the fuel system: without one toBuy is 0, the price is 0, and the
    /// second half is not evaluated.
    /// </summary>
    protected override bool IsReady => Price >= 1 && Car.fuelSystem!.CanRefuelFromCurrentDriver;

    /// <summary>
    /// For an electric car the widget fields stay null, which is why Refresh returns early for it
    /// too.
    /// </summary>
    protected override void Draw(Area panel)
    {
        if (IsElectric)
        {
            panel.Text("100%", Letters.Hero);
            panel.Text("The battery is full.", Letters.Body, Ink.Soft);
            return;
        }
        selected = InTank;
        var kinds = panel.Segments(FuelCatalog.GetFuelIndex(selected), FuelCatalog.DisplayNames);
        kinds.Area.SizeDelta = new(0, 38);
        kinds.IsInteractable = VehicleTuningAccess.CanOwnerTune(Car.vehicleManager);
        kinds.Changed += kind =>
        {
            selected = FuelCatalog.AllFuelTypes[kind];
            Update();
        };
        var litres = panel.Column(4);
        (amount, rest) = (litres.Text("", Letters.Headline), litres.Text("", Letters.Body, Ink.Soft));
        effect = panel.Column();
        // The upper end is at least 1, so that the slider keeps a range when the capacity is 0.
        // Target still clamps to the real capacity.
        slider = panel.Slider(0, Math.Max(Capacity, 1), Capacity);
        slider.Area.SizeDelta = new(0, 34);
        slider.Changed += _ => Update();
    }

    protected override void Refresh()
    {
        if (IsElectric) return;
        // The 0.01 makes up for float error: 39.9 may be stored a little lower and would otherwise
        // show as 39.8. A true 39.97 still shows as 39.9.
        float left = MathF.Floor(Car.carValuesManager!.CurrentFuelLiters * 10 + 0.01f) / 10; // rounded down: an almost full tank is not full
        // With 12.7 L in the tank and a target of 50, the same fuel costs 50 - 12 = 38 litres and
        // another fuel all 50. A target below the present level gives 0, which leaves nothing to
        // pay for.
        toBuy = Car.fuelSystem == null ? 0 : Math.Max(0, IsSame ? Target - (int)left : Target);
        bool replaces = !IsSame && left > 0;
        (amount.Content, rest.Content) = ($"{Target}/{Capacity} L", replaces ? $"Replaces the {left:0.#} L in the tank" : $"{left:0.#} L in the tank");
        // The power line is built anew on each refresh, so the old one has to go first.
        effect.Clear();
        if (!IsSame)
            CarInformationPanel.SetStat(effect, "Power", CarInformationPanel.Change(FuelCatalog.GetScale(InTank), FuelCatalog.GetScale(selected)), false);
    }

    protected override void Serve()
    {
        // If 38 litres were priced for a target of 50 and the tank has sunk to 11.5, 38.5 go in
        // for the price of 38. Another fuel sets the tank to the target instead of adding to it.
        if (IsSame) Car.fuelSystem!.RefuelAmount(MathF.Max(toBuy, Target - Car.carValuesManager!.CurrentFuelLiters)); // plus what the idling engine has used
        else Car.fuelSystem!.SetFuelTypeAndAmount(selected, Target);
    }
}

/// <summary>A service whose state is one figure from 0 to 100 per cent.</summary>
public abstract class ConditionStation(CarManager car, int price, string? advert) : ServiceStation(car, advert)
{
    Text figure = null!, words = null!;
    LaneLine lane = null!;

    /// <summary>
    /// Fixed when the station is created. A negative price counts as 0, and the service can still
    /// be carried out.
    /// </summary>
    protected sealed override int Price => Math.Max(0, price);

    protected override void Draw(Area panel)
    {
        var state = panel.Column(12);
        figure = state.Text("", Letters.Hero);
        lane = state.Lane(0);
        (lane.Thickness, lane.Dash) = (7, 22);
        words = state.Text("", Letters.Body, Ink.Soft);
        words.Wraps = true;
    }

    /// <summary>
    /// Takes a part from 0 to 1. The figure shows it rounded, the lane gets it as it is.
    /// </summary>
    protected void Tell(float part, SKColor color, string text)
    {
        figure.Content = $"{Percent(part)}%";
        (lane.Part, lane.Color) = (part, color);
        words.Content = text;
    }

    /// <summary>
    /// Rounding decides what counts as full or clean: 0.996 is 100, 0.004 is 0.
    /// </summary>
    protected static int Percent(float part) => Math.Clamp(Maths.RoundToInt(part * 100), 0, 100);
}

/// <summary>
/// Shows the reverse of grime: a grime value of 51 out of 255 is 20 per cent, so the panel says
/// 80%.
/// </summary>
public sealed class CarWashUI(CarManager car, int price) : ConditionStation(car, price, "maintenance_wash")
{
    /// <summary>The exact amount, as the menu shows it later. The replicated value changes only in larger steps.</summary>
    int GrimePercent => Percent(Car.grimeAccumulation != null ? Car.grimeAccumulation.GetCurrentGrimeAmountForSave() / 255f : Car.carValuesManager!.Grime01);

    protected override string Verb => "Wash";
    /// <summary>
    /// A value of 1 out of 255 rounds to 0 per cent and cannot be washed off. Without the grime
    /// component the replicated value is shown, but no wash is possible.
    /// </summary>
    protected override bool IsReady => GrimePercent > 0 && Car.grimeAccumulation != null && Car.grimeAccumulation.CanWashFromCurrentDriver;

    protected override void Refresh() =>
        Tell(1 - GrimePercent / 100f, Ink.Light, GrimePercent > 0 ? "Cleanliness" : "Clean. Grass makes it dirty again."); // a daily task may require a wash

    protected override void Serve() => Car.grimeAccumulation!.SetGrime(0);
}

public sealed class OilChangeUI(CarManager car, int price) : ConditionStation(car, price, "maintenance_oil")
{
    const float noDegradationAtOrAbove = 0.6f, someDegradationAtOrAbove = 0.3f; // oil quality, from 0 to 1

    bool HasOil => Car.engineOilSystem != null && Car.carValuesManager!.VehicleType == VehicleType.ICE;
    /// <summary>
    /// A car without oil counts as perfect, so IsReady fails at the percentage and never reaches
    /// the missing oil system.
    /// </summary>
    float Quality => HasOil ? Car.engineOilSystem!.GetOilConditionByte() / 255f : 1;

    protected override bool IsForThisCar => HasOil;
    protected override string Verb => "Change oil";
    protected override bool IsReady => Percent(Quality) < 100 && Car.engineOilSystem!.CanChangeOilFromCurrentDriver;

    /// <summary>
    /// The steps run from best to worst and compare the unrounded quality: 76 out of 255 is 0.298,
    /// which shows as 30% but already falls below the 0.3 step.
    /// </summary>
    protected override void Refresh()
    {
        float quality = Quality;
        if (!HasOil) Tell(1, Ink.Success, "No oil needed for EV.");
        else if (Percent(quality) == 100) Tell(1, Ink.Success, "No performance degradation. Driving wears the oil."); // a daily task may require it
        else if (quality >= noDegradationAtOrAbove) Tell(quality, Ink.Success, "No performance degradation.");
        else if (quality >= someDegradationAtOrAbove) Tell(quality, Ink.Warning, "Some performance degradation.");
        else Tell(quality, Ink.Error, "Engine failure imminent!");
    }

    protected override void Serve() => Car.engineOilSystem!.ChangeOilFull();
}

/// <summary>
/// Dents have no percentage, so this builds on ServiceStation directly. The null advert means that
/// only cash is taken.
/// </summary>
public sealed class RepairUI(CarManager car, int price) : ServiceStation(car, null)
{
    const float LeastDent = 0.0005f; // metres

    Text words = null!;
    /// <summary>
    /// A car without the deformer counts as undamaged, which also keeps the repair from being
    /// offered as ready.
    /// </summary>
    bool HasDents => Car.carDentDeformer != null && Car.carDentDeformer.HasAnyDent(LeastDent);

    protected override int Price => Math.Max(0, price);
    protected override string Verb => "Repair";
    protected override bool IsReady => HasDents && VehicleTuningAccess.CanDriverService(Car.vehicleManager);
    protected override void Draw(Area panel) => words = panel.Text("", Letters.Body, Ink.Soft);
    protected override void Refresh() => words.Content = HasDents ? "This car has dents." : "Not a scratch.";
    protected override void Serve() => Car.RPC_Repair();
}
