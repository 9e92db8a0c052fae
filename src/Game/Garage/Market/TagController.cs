using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Social.Room;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Garage.Market;

/// <summary>
/// What floats over a person or a car and always faces the camera. A name that is held for a moment opens who that is; a price that is tapped asks
/// whether one wants the car.
/// </summary>
public sealed class TagController : Component, IPointerDown, IPointerUp, IPointerClick
{
    const float UnitsPerMetre = 150;

    public float fillDuration = 0.9f; // seconds that a name is held

    WorldCanvas canvas = null!;
    WorldTag look = null!;
    CharacterManager? _character;
    Action? _onPriceConfirmed;
    float _currentFillTime;
    bool _isFilling;

    /// <param name="above">metres over the ground that the tag hangs</param>
    public static TagController New(SceneObject over, float above)
    {
        var place = new SceneObject("Tag", over);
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

    public void ShowName(CharacterManager character)
    {
        (_character, _onPriceConfirmed) = (character, null);
        Show(TagKind.Name, character.Nickname);
    }

    /// <summary>Without an action nothing happens on a tap.</summary>
    public void ShowPrice(string priceText, Action? onConfirm)
    {
        (_character, _onPriceConfirmed) = (null, onConfirm);
        Show(onConfirm is null ? TagKind.Listed : TagKind.Price, priceText);
    }

    public void Hide() => canvas.Object.SetActive(false);

    void Show(TagKind kind, string text)
    {
        (look.Kind, look.Text) = (kind, text);
        canvas.Object.SetActive(true);
        ResetFill();
    }

    void ResetFill()
    {
        (_isFilling, _currentFillTime) = (false, 0);
        Draw();
    }

    void Draw()
    {
        look.Held = _currentFillTime / fillDuration;
        canvas.Size = new Vector2(WorldTag.WidthOf(look.Text, look.Kind, look.Held), WorldTag.TagHeight);
        canvas.Repaint();
    }

    protected override void Disabled() => (_isFilling, _currentFillTime) = (false, 0);

    // ---- fingers

    public void PointerDown(PointerEvent e) => _isFilling = _character != null && !_character.NetworkedObject.HasInputAuthority;

    public void PointerUp(PointerEvent e)
    {
        if (_isFilling) ResetFill();
    }

    public void PointerClicked(PointerEvent e) => _onPriceConfirmed?.Invoke();

    protected override void Frame()
    {
        if (!_isFilling) return;
        _currentFillTime += Clock.FrameTime;
        if (_currentFillTime < fillDuration)
        {
            Draw();
            return;
        }
        if (PlayerDetailPanel.Instance != null && _character != null) PlayerDetailPanel.Instance.Show(_character, false);
        ResetFill();
    }
}

/// <summary>The price over a car that somebody offers. Its owner sees that it is listed.</summary>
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
        if (!Vehicle.IsForSale || MarketplaceUIController.Instance == null) return;
        MarketplaceUIController.Instance.ShowBuyPrompt(Vehicle, new(Vehicle.SalePriceCash, CurrencyType.Cash), isWanted =>
        {
            if (!isWanted) return;
            if (Vehicle.SaleListingId.Length == 0) MarketplaceService.TryBuyVehicleLobby(Vehicle);
            else _ = MarketplaceService.TryBuyVehicleAsync(Vehicle);
        });
    }
}
