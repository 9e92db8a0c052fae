using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus.Phone;
using Kestrava.Game.Roadside.Finds;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>Shows how many items of a set the player has found, and the car for completing it. A car that was won stays until the player claims it.</summary>
public sealed class CollectibleHud : HudEntity
{
    public float progressAutoHideSeconds = 3;

    [Needed] public SceneObject part0 = null!, part1 = null!; // the count; the claim
    [Needed] public Area photo = null!;
    [Needed] public Text statusText = null!;
    [Needed] public Button claimButton = null!;
    [Needed] public KeyPress claimKey = null!;

    Routine? _autoHideRoutine;
    CarScriptableData? won; // and not claimed yet

    public override bool IsSaidOnce => true;

    /// <summary>Rewards have priority in this zone; this display returns after them.</summary>
    public static CollectibleHud New(Area screen) => New<CollectibleHud>(screen, HudZone.Won, 2, static (hud, panel) =>
    {
        var row = panel.Panel("Find", padding: 10).Row(10);
        hud.photo = row.Child("Photo");
        hud.photo.SizeDelta = new(104, 60);
        var count = row.Row();
        count.Grow = 1;
        count.Spring();
        count.Icon(Icons.Search, 20, Ink.Soft);
        hud.statusText = count.Text("", Letters.Headline);
        hud.claimButton = row.Button("Claim", Icons.Garage, ButtonKind.Paper, RoadKeys.Yes);
        hud.claimButton.Area.Grow = 1;
        hud.claimKey = hud.claimButton.Object.Add<KeyPress>(keys =>
            (keys.Button, keys.Key, keys.Pad) = (hud.claimButton, Engine.Input.Key.Y, Engine.Input.PadButton.Up));
        (hud.part0, hud.part1) = (count.Object, hud.claimButton.Object);
        panel.Object.Add<PanelMotion>(motion => motion.Entrance = Entrance.PopUp);
    });

    protected override void OnCreated() => claimButton.Clicked += OnClaimClicked;

    protected override void Enabled()
    {
        CollectibleManager.OnProgress += HandleProgress;
        CollectibleManager.OnCompleted += HandleCompleted;
    }

    protected override void Disabled()
    {
        CollectibleManager.OnProgress -= HandleProgress;
        CollectibleManager.OnCompleted -= HandleCompleted;
    }

    /// <summary>Notices at the top left have priority for the key. Runs in LateFrame, so that a press that answers one does not also claim the car.</summary>
    protected override void LateFrame()
    {
        bool hasFetchedIt = won is not null && References.OwnedVehicle.CarValuesManager is var own && own != null && own.carScriptableData == won;
        if (hasFetchedIt) Forget(); // fetched with the phone instead of this button
        if (IsVisible) claimKey.IsEnabled = TopHudController.Instance?.IsTaken(HudZone.Notice) != true;
    }

    void HandleProgress(CollectibleSet set, int collected, int required)
    {
        statusText.Content = $"{collected}<size=18><color=#B9BFCE>/{required}";
        if (collected < required) Show(set.completionReward.Due, isComplete: false); // the last item is shown together with the prize
    }

    void HandleCompleted(CollectibleSet set, RewardGrant prize) => Show(prize, isComplete: true);

    void Show(RewardGrant prize, bool isComplete)
    {
        ButtonTapSound.Play(isComplete ? ButtonTapSound.Triumph : ButtonTapSound.Earned);
        var car = prize.kind == RewardKind.Car ? prize.car : null;
        bool asks = isComplete && car is not null; // money is paid out already
        if (won is not null && !asks) return; // a won car is still waiting; RewardHud shows the other finds
        StopRoutine(_autoHideRoutine);
        photo.Clear();
        photo.Object.SetActive(car is not null);
        if (car is not null) photo.Car(car.carId, 104).Area.Fill();
        won = asks ? car : null;
        part0.SetActive(!asks);
        part1.SetActive(asks);
        RequestShow();
        if (!asks) _autoHideRoutine = StartRoutine(HideLater());
    }

    IEnumerator<Wait> HideLater()
    {
        yield return Seen(progressAutoHideSeconds);
        RequestHide();
    }

    void Forget()
    {
        won = null;
        RequestHide();
    }

    /// <summary>Opens the garage on the phone, where the car is waiting.</summary>
    void OnClaimClicked()
    {
        Forget();
        var canvas = CanvasElementsManager.Instance;
        if (canvas == null) return;
        canvas.SetPhoneUI(true);
        if (canvas.phoneUI != null) canvas.phoneUI.Get<PhoneManager>()!.OpenApp(PhoneManager.PhoneAppId.Garage);
    }
}
