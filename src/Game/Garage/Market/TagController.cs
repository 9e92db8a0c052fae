using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Garage.Market;

/// <summary>
/// A price tag that floats over a car and always faces the camera. A tap on it asks whether the player wants the car; keys and gamepad ask about the car that
/// the player is looking at.
/// </summary>
[ExecutionOrder(-10)] // handles its key before the driving code does
public sealed class TagController : Component, IPointerClick
{
    const float UnitsPerMetre = 150;
    const float Reach = 28; // metres from the camera, for keys and pad
    const float LooksAt = 0.85f; // cosine of the angle to the middle of the picture
    const float GoneBeyond = 100; // metres; further than any price can be clicked
    const float StepsAside = 1.15f; // a tag at the edge of that counts as twice as far away

    static readonly List<TagController> hanging = [];
    static TagController? asked, stoodBefore; // the pressed tag, and the nearest one at that time: a click can hit others too

    static TagController() => Statics.ResetWith(hanging.Clear);

    /// <summary>Whether one of the tags shows its key, which it then handles before anything else.</summary>
    public static bool AsksByKeys => hanging.Exists(static tag => tag.look.Key.Length > 0);

    WorldCanvas canvas = null!;
    WorldTag look = null!;
    Action? _onPriceConfirmed;
    double readFrom;

    /// <param name="above">metres over the ground that the tag hangs</param>
    public static TagController New(SceneObject over, float above)
    {
        var place = new SceneObject("Tag", over) { Layer = Layers.Marker };
        place.Transform.LocalPosition = new(0, above, 0);
        TagController tag = null!;
        Templates.Build(() =>
        {
            var canvas = place.Add<WorldCanvas>(canvas =>
                (canvas.UnitsPerMetre, canvas.PixelsPerUnit, canvas.FacesCamera, canvas.PaintsEvery) = (UnitsPerMetre, 1.5f, true, WorldCanvas.Once));
            var look = canvas.Area.Child<WorldTag>("Look", look => look.CatchesTouches = true);
            look.Area.Fill();
            tag = look.Object.Add<TagController>(tag => (tag.canvas, tag.look) = (canvas, look));
        });
        place.SetActive(false);
        return tag;
    }

    /// <summary>Without an action nothing happens on a tap.</summary>
    public void ShowPrice(string priceText, Action? onConfirm)
    {
        _onPriceConfirmed = onConfirm;
        (look.Asks, look.Text) = (onConfirm is not null, priceText);
        canvas.Object.SetActive(true);
        Paint();
    }

    void Paint()
    {
        canvas.Size = new Vector2(look.WantedWidth, WorldTag.TagHeight);
        canvas.Repaint();
    }

    public void Hide() => canvas.Object.SetActive(false);

    protected override void Enabled() => hanging.Add(this);
    protected override void Disabled() => hanging.Remove(this);

    protected override void Frame()
    {
        if (!IsAsked()) readFrom = Clock.UnscaledTime + Button.Unread;
        bool answers = Clock.UnscaledTime >= readFrom; // a late answer to another question that has just disappeared must not buy this car
        string key = answers ? RoadKeys.Yes.Text : "";
        if (key != look.Key)
        {
            look.Key = key;
            Paint();
        }
        if (!answers || !Focus.Reaches(Object) || !Devices.WasPressed(Key.Y) && !Devices.WasPressed(PadButton.Up)) return;
        Focus.UseUpKey();
        Ask();
    }

    public void PointerClicked(PointerEvent e) => Ask();

    void Ask()
    {
        (asked, stoodBefore) = (this, Nearest);
        _onPriceConfirmed?.Invoke();
    }

    /// <summary>Whether the player has turned to another car or driven on since the question was asked. A yes could then be meant for something else.</summary>
    public static bool HasTurnedAway => asked != null
        && (Nearest is var nearest && nearest != null && nearest != asked && nearest != stoodBefore || asked.Away > GoneBeyond);

    /// <summary>Whether this tag may use the key. Questions at the top left of the screen come first.</summary>
    bool IsAsked()
    {
        float distance = Distance;
        if (distance == float.MaxValue || Focus.HasPanel || CanvasElementsManager.Instance?.ShowsRoad != true) return false;
        if (VehicleManager.IsAnyBeingBought) return false; // a second press is meant for the purchase that is already under way
        if (TopHudController.Instance?.IsTaken(HudZone.Notice) == true || KeyPress.IsTaken(Key.Y)) return false;
        return Nearest == this;
    }

    static TagController? Nearest
    {
        get
        {
            var (nearest, least) = ((TagController?)null, float.MaxValue);
            foreach (var tag in hanging)
                if (tag.Distance is var distance && distance < least) (nearest, least) = (tag, distance);
            return nearest;
        }
    }

    float Away => Camera.Main is var eye && eye != null ? Vector3.Distance(canvas.Transform.Position, eye.Transform.Position) : 0;

    /// <summary>
    /// A weighted distance; the tag with the smallest one is meant. It favours the car that the player faces over one behind it, which may appear nearer to the
    /// middle of the picture, and over one beside it, which may be closer.
    /// </summary>
    float Distance
    {
        get
        {
            var eye = Camera.Main;
            if (_onPriceConfirmed is null || eye == null) return float.MaxValue;
            var way = canvas.Transform.Position - eye.Transform.Position;
            float straight = Vector3.Dot(Vector3.Normalize(way), eye.Transform.Forward);
            return straight < LooksAt || way.Length() > Reach ? float.MaxValue : way.Length() * (StepsAside - straight);
        }
    }
}

/// <summary>The price tag of a car for sale. Its owner sees that it is listed.</summary>
public sealed class CarPriceTag : Component
{
    const float Above = 2.05f; // metres over the ground

    [Needed] public VehicleManager Vehicle = null!;

    TagController? tag; // most cars are never for sale

    protected override void Enabled()
    {
        Vehicle.OnSaleStateChanged += Refresh;
        Refresh(Vehicle);
    }

    protected override void Disabled() => Vehicle.OnSaleStateChanged -= Refresh;

    void Refresh(VehicleManager vehicle)
    {
        if (!vehicle.IsForSale)
        {
            if (tag != null) tag.Hide();
            return;
        }
        if (tag == null) tag = TagController.New(Object, Above);
        string price = $"{vehicle.SalePriceCash:N0}";
        if (vehicle.IsOwnedByLocalPlayer) tag.ShowPrice(price + " (Listed)", null);
        else tag.ShowPrice(price, ConfirmVehiclePurchase);
    }

    void ConfirmVehiclePurchase()
    {
        if (!Vehicle.IsForSale || Vehicle.IsBeingBought || MarketplaceService.IsBusy || MarketplaceUIController.Instance == null) return;
        MarketplaceUIController.Instance.ShowBuyPrompt(Vehicle, new(Vehicle.SalePriceCash, CurrencyType.Cash), isWanted =>
        {
            if (!isWanted) return;
            if (Vehicle.SaleListingId.Length > 0) _ = MarketplaceService.TryBuyVehicleAsync(Vehicle);
            else if (MarketplaceService.TryBuyVehicleLobby(Vehicle)) StartRoutine(TellOfWaiting());
        });
    }

    const float AnswersWithin = 1.5f; // seconds; then the buyer is told to wait: the seller's game may have died, which is noticed only much later
    const string Waits = "Waiting for the seller. You can keep driving.", WaitsForLine = $"No connection\n{Waits}";

    IEnumerator<Wait> TellOfWaiting()
    {
        yield return Wait.RealSeconds(AnswersWithin);
        if (!Vehicle.IsBeingBought) yield break;
        try
        {
            for (string told = ""; Vehicle.IsBeingBought; )
            {
                string why = RoomRunner.IsCutOff ? WaitsForLine : Waits;
                if (why != told) InfoToast.Withdraw(told);
                if (why != told) InfoToast.Show(told = why, VehicleManager.TradePatience);
                yield return Wait.NextFrame;
            }
        }
        finally // also if the car disappears
        {
            InfoToast.Withdraw(WaitsForLine);
            InfoToast.Withdraw(Waits);
        }
    }
}
