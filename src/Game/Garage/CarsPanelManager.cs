using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Scrolling;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Garage;

/// <summary>The list of cars along the lower edge. The chosen one stands on the stage, with its figures and, when it is new, its price.</summary>
public sealed partial class CarsPanelManager : Component
{
    const float AboveCards = CarWidgets.StripBottom + CarWidgets.CardHeight + 6;

    public float ftueIdleFallbackDelay = 10; // seconds until a new player who looks at a car they cannot afford is shown the first one again

    CarStatisticsUI statistics = null!;
    ScrollView strip = null!;
    Choice lists = null!;
    Area welcome = null!;
    Text welcomeMoney = null!;

    CarGarageManager garageManager = null!;
    List<GarageCarUIData> cars = [];
    readonly List<Button> cards = [];
    int chosen = -1;
    bool isCatalogue;
    string selectedOwnedCarKey = "";
    string[] listedKeys = []; // of the player's cars
    float ftueIdleTimer = -1;
    Control? lastFocus;

    public static CarsPanelManager Build(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 150);
        screen.Child<Shade>(prepare: shade => (shade.From, shade.Strength) = (At.Bottom, 0.85f)).Area.Band(0, 330);
        var statistics = CarStatisticsUI.Build(screen);
        var row = screen.Row(name: "Lists").Band(0, 40, Surfaces.Margin + 2, Surfaces.Margin, AboveCards);
        var lists = row.Tabs(0, "My cars", "New cars");
        lists.Area.Grow = 1; // full width, so that moving up from any card leads here
        var welcome = screen.Column(8, "Welcome").Hang(At.TopLeft, x: Surfaces.Margin, y: 88);
        welcome.Text("Step 3 of 3", Letters.Label, Ink.Soft).HasShadow = true;
        welcome.Text("Choose your first car", Letters.Headline).HasShadow = true;
        var money = welcome.Text("", Letters.Lead, Ink.Soft);
        money.HasShadow = true;
        var strip = screen.Strip();
        return screen.Object.Add<CarsPanelManager>(made =>
        {
            (made.statistics, made.strip, made.lists) = (statistics, strip, lists);
            (made.welcome, made.welcomeMoney) = (welcome, money);
        });
    }

    protected override void Created()
    {
        lists.Changed += list =>
        {
            if (list == 1) garageManager.GoToNewCars();
            else garageManager.GoToOwnedCars();
        };
    }

    public void Initialize(CarGarageManager manager) => garageManager = manager;

    static ConfirmationPanelController Confirmation => PersistentReferenceHolder.ConfirmationPanel;
    static MenuVehicleManager? Stage => MenuVehicleManager.Instance;

    // ---- the two lists

    /// <summary>Keeps the new car that the player was looking at.</summary>
    public void ShowAgain(CarGarageManager.GarageState state) => ShowPanel(state, Math.Max(chosen, 0));

    public void ShowPanel(CarGarageManager.GarageState state, int firstNewCar = 0)
    {
        bool wasOnCard = Focus.Current is Button card && cards.Contains(card);
        ftueIdleTimer = -1;
        isCatalogue = state == CarGarageManager.GarageState.New;
        bool isFirst = garageManager.IsInitialCarSelection;
        welcome.Object.SetActive(isFirst);
        welcomeMoney.Content = $"You have {new CurrencyAmount(CurrencyManager.Cash, CurrencyType.Cash).ToFormattedString()}";
        lists.Object.SetActive(!isFirst);
        lists.SetOptions([$"My cars  {GarageCarDataUtility.GetOwnedCarCount()}", $"New cars  {CarRegistryHolder.GetCarCount()}"], isCatalogue ? 1 : 0);
        garageManager.NotePanelViewed(state);
        if (isCatalogue) ShowCatalogue(firstNewCar);
        else ShowOwnedCars();
        if (wasOnCard && (uint)chosen < (uint)cards.Count) Focus.Set(cards[chosen]); // Enter must act on the car that is shown
    }

    void ShowOwnedCars()
    {
        listedKeys = [.. UserDetails.Instance?.OwnedCarKeys ?? []];
        cars = GarageCarDataUtility.GetOwnedCarsData();
        selectedOwnedCarKey = UserDetails.Instance?.SelectedOwnedCarKey ?? "";
        garageManager.NoteOwnedCarBrowsed(selectedOwnedCarKey);
        PopulateCarCards();
        int selected = cars.FindIndex(car => car.OwnedCarKey == selectedOwnedCarKey);
        if (!TrySelectOwnedCar(selected, allowMainMenuTransition: false) && !TrySelectOwnedCar(0, allowMainMenuTransition: false)) ShowNothing();
    }

    /// <summary>Refreshes the list when cars have come or gone while it is open, for example because an earlier sale was settled late.</summary>
    void HearOfTrade()
    {
        if (isCatalogue || UserDetails.Instance is not { } player || player.OwnedCarKeys.SetEquals(listedKeys)) return;
        ShowPanel(CarGarageManager.GarageState.Owned);
    }

    void HearOfLevel(int before, int now) => StartRoutine(OpenLocks());

    IEnumerator<Wait> OpenLocks()
    {
        yield return Wait.NextFrame; // the level may come from a purchase that is still being completed
        if (!isCatalogue || currentlyPreviewedCar is null) yield break;
        ShowAgain(CarGarageManager.GarageState.New);
    }

    void ShowCatalogue(int first)
    {
        cars = GarageCarDataUtility.ConvertToUIData(CarRegistryHolder.GetCarList());
        browsedCarIds.Clear();
        PopulateCarCards();
        if (cars.Count > 0) OnNewCarSelected(first);
        else ShowNothing();
    }

    void ShowNothing()
    {
        chosen = -1;
        statistics.SetPanelActive(false, false);
        Confirmation.Hide();
    }

    void PopulateCarCards()
    {
        chosen = -1;
        cards.Clear();
        strip.Content.Clear();
        for (int i = 0; i < cars.Count; i++)
        {
            int index = i;
            var (shown, state) = Describe(cars[i]);
            var card = strip.Content.CarCard(shown, state, canPay: () => new CurrencyAmount(shown.Price, CurrencyType.Cash).CanAfford());
            card.Clicked += () => OnCardPressed(index);
            cards.Add(card);
        }
    }

    (ShownCar Shown, CarCardActionState State) Describe(GarageCarUIData car)
    {
        CarRegistryHolder.TryGetCarById(car.CarId, out var model);
        var shown = ShownCars.ToCard(car, model);
        if (car.OwnedCarKey.Length > 0) return (shown, car.OwnedCarKey == selectedOwnedCarKey ? CarCardActionState.Equipped : CarCardActionState.Equip);
        return ResolveCarCardLockBadge(car, ItemLocks.GetPlayerLevel(), out int level) switch
        {
            ItemLockBadge.CrateLocked => (shown, CarCardActionState.Crate),
            ItemLockBadge.LevelLocked => (shown with { Level = level }, CarCardActionState.LevelLocked),
            _ => (shown, CarCardActionState.Buy),
        };
    }

    void OnCardPressed(int index)
    {
        if (isCatalogue) OnNewCarSelected(index);
        else TrySelectOwnedCar(index, allowMainMenuTransition: true);
    }

    /// <summary>Moves only the highlight, so that keys and gamepad stay on their card.</summary>
    void Choose(int index, bool isInstant)
    {
        Mark(chosen, false);
        Mark(chosen = index, true);
        if ((uint)index >= (uint)cards.Count) return;
        if (Object.IsActive) ScrollRectSmoothCenterer.Center(strip, cards[index].Area, isInstant);
    }

    void Mark(int index, bool isChosen)
    {
        if ((uint)index >= (uint)cards.Count) return;
        cards[index].SetChosen(isChosen);
        if (isCatalogue) cards[index].IsFirst = false; // there the buy button gets the focus first
    }

    /// <summary>The list was filled before the screen opened, so the chosen card is centred only now.</summary>
    protected override void Enabled()
    {
        UserDetailsJsonHandler.OnUserDetailsChanged += HearOfTrade;
        ProgressionManager.OnLevelUp += HearOfLevel;
        StartRoutine(CenterChosenCard());
    }

    IEnumerator<Wait> CenterChosenCard()
    {
        yield return Wait.NextFrame;
        if ((uint)chosen >= (uint)cards.Count) yield break;
        ScrollRectSmoothCenterer.Center(strip, cards[chosen].Area, instant: true);
        if (!garageManager.IsInitialCarSelection) yield break;
        yield return Wait.Until(() => Focus.IsOnTop(Object)); // the game may still be loading
        Focus.Set(cards[chosen]); // not on "Buy", which asks nothing here: one Enter too many would buy a car
    }

    // ---- one of the player's own cars

    public bool TrySelectOwnedCar(int index, bool allowMainMenuTransition)
    {
        if ((uint)index >= (uint)cars.Count || cars[index].OwnedCarKey is not { Length: > 0 } key) return false;
        garageManager.NoteOwnedCarBrowsed(key);
        if (Stage == null || Stage.SpawnCarByOwnedKey(key) == SpawnCarResult.Failed) return false;
        string previous = selectedOwnedCarKey;
        selectedOwnedCarKey = key;
        if (UserDetails.Instance is { } details && details.SelectedOwnedCarKey != key)
        {
            details.SelectedOwnedCarKey = key;
            UserDetailsJsonHandler.SaveUserDetails(details);
        }
        Confirmation.Hide();
        ShowFigures(cars[index]);
        statistics.Figures!.Button("Tuning", Icons.Wrench).Clicked += garageManager.GoToTuning;
        Relabel(cars.FindIndex(car => car.OwnedCarKey == previous));
        Relabel(index);
        Choose(index, isInstant: !allowMainMenuTransition);
        if (allowMainMenuTransition && garageManager.IsInitialCarSelection) MenuTransitionManager.Instance!.GoToMainMenu();
        return true;
    }

    /// <summary>The last line of a card says whether its car is the chosen one.</summary>
    void Relabel(int index)
    {
        if ((uint)index >= (uint)cards.Count) return;
        cards[index].Object.Children[^1].Destroy();
        cards[index].Area.CardLine(Describe(cars[index]).State, "", 0);
    }

    // ---- a car of the catalogue

    public void OnNewCarSelected(int index)
    {
        if ((uint)index >= (uint)cars.Count || !CarRegistryHolder.TryGetCarById(cars[index].CarId, out var model)) return;
        if (index == chosen) Confirmation.Hide(); // so that the price slides in again and shows newcomers where to buy
        Choose(index, isInstant: chosen < 0);
        PreviewNewCar(cars[index], model);
    }

    void ShowFigures(GarageCarUIData car)
    {
        CarRegistryHolder.TryGetCarById(car.CarId, out var model);
        statistics.SetPanelActive(true, !garageManager.IsInitialCarSelection);
        statistics.DisplayCarStats(car.CarValues, model);
    }

    // ---- a new player who stays on a car they cannot afford

    protected override void Frame()
    {
        if (ftueIdleTimer < 0) return;
        if (LooksAround()) ftueIdleTimer = ftueIdleFallbackDelay;
        else if ((ftueIdleTimer -= Clock.UnscaledFrameTime) <= 0)
        {
            ftueIdleTimer = -1;
            OnNewCarSelected(0);
        }
    }

    /// <summary>Any input by touch, mouse, keys or gamepad, so that the list does not move while the player is using it.</summary>
    bool LooksAround()
    {
        bool hasGoneOn = Focus.Current != lastFocus;
        lastFocus = Focus.Current;
        return hasGoneOn || Devices.Touches.Count > 0 || Devices.IsHeld(MouseButton.Left) || Devices.Wheel != 0 || Devices.MouseMove != default;
    }

    protected override void Disabled()
    {
        UserDetailsJsonHandler.OnUserDetailsChanged -= HearOfTrade;
        ProgressionManager.OnLevelUp -= HearOfLevel;
        ftueIdleTimer = -1;
        Confirmation.Hide();
    }
}
