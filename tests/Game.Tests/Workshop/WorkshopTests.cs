/*
 * Plays through the workshop as a player would: a tab is opened, a card is tapped, the question
 * about the purchase is answered, and then wallet, inventory, car and save file are compared with
 * what they were. A tap puts an item on the live car as a preview, and the answer decides whether
 * it stays; leaving the page or restarting shows what was really kept. The helpers find their
 * controls by the label on the screen and look them up anew each time, so texts such as "Buy" or
 * "Star" are part of the checks. Many effects arrive some frames later, hence the Steps and Until
 * between deed and check.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Liveries;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Saves;
using Kestrava.Game.Tests.Menus;
using Kestrava.Game.Workshop;
using Kestrava.Game.Workshop.Colors;
using Kestrava.Game.Workshop.Decals;
using Kestrava.Game.Workshop.Panels;

namespace Kestrava.Game.Tests.Workshop;

/// <summary>What players do with their cars in the menu's workshop.</summary>
public sealed class WorkshopTests : WholeGame
{
    /// <summary>
    /// Looked up on each use, so it follows a change of car or a restart. Just after a restart
    /// there is no car yet, and the tests wait for one with a key.
    /// </summary>
    static CarValuesManager Car => References.CurrentVehicle.CarValuesManager!;
    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;
    static CustomizePanelManager Workshop => PersistentReferenceHolder.Instance!.customizePanel!.Get<CustomizePanelManager>()!;
    static ConfirmationPanelController Question => PersistentReferenceHolder.ConfirmationPanel;

    public WorkshopTests() => StartGameAsRichPlayer("hatch");

    /// <summary>
    /// The workshop has several choices, and the tab strip is recognised by its "Wheels" option
    /// among the direct children. Single fails if there is not exactly one such strip.
    /// </summary>
    static Choice Tabs => Workshop.Object.Children.Select(static child => child.Get<Choice>())
        .Single(static choice => choice != null && choice.Options.Contains("Wheels"))!;

    static void Open(string tab)
    {
        // Going to the workshop again while it is open is avoided, so a test can change tabs
        // without leaving it. The two steps afterwards let the new page appear.
        if (Menu.CurrentState != MenuState.Customize) Menu.GoCustomize();
        Tabs.Chosen = Tabs.Options.ToList().IndexOf(tab);
        Steps(2);
    }

    static void Tap(string item)
    {
        var cards = new List<CustomizationListItemUI>();
        Workshop.Object.FindInChildren(cards);
        // Cards of hidden pages are found as well, so they have to be sorted out. The press is
        // immediate, and a missing card makes the test fail here.
        cards.First(card => card.Object.IsActive && card.Label.Content == item).Get<Button>()!.Press();
    }

    /// <summary>
    /// Joins the labels of the marked cards in sight. A second mark would show up in the text, and
    /// "" means that nothing is marked.
    /// </summary>
    static string Ticked()
    {
        var cards = new List<CustomizationListItemUI>();
        Workshop.Object.FindInChildren(cards);
        return string.Join(' ', cards.Where(static card => card.Object.IsActive && card.Ground.Control.IsChosen).Select(static card => card.Label.Content));
    }

    /// <summary>
    /// Fails unless exactly one editor is active, so using it also proves that a page with an
    /// editor is open.
    /// </summary>
    static VinylSceneController Editor
    {
        get
        {
            var editors = new List<VinylSceneController>(); // the plate has one of its own
            Workshop.Object.FindInChildren(editors);
            return editors.Single(static editor => editor.IsActiveAndEnabled);
        }
    }

    /// <summary>
    /// Answers the panel that offers a purchase. Questions with yes and no come from
    /// ConfirmationDialog and are answered there.
    /// </summary>
    static void Answer(string label) => Press(Question.Object, label);

    static void Press(SceneObject screen, string label)
    {
        var buttons = new List<ButtonLook>();
        screen.FindInChildren(buttons);
        buttons.First(button => button.Object.IsActive && button.Label == label).Get<Button>()!.Press();
    }

    /// <summary>Wallet, backpack and what is seen on the car.</summary>
    static string Belongings => $"{CurrencyManager.Cash} {CurrencyManager.Gem} "
        + $"{LocalSaveJsonSerializer.Serialize(UserDetails.Instance!.Inventory)} {LocalSaveJsonSerializer.Serialize(Car.CopyLiveVisual())}";

    /// <summary>
    /// Takes the name shown in the store. The lookup has to succeed, since its result is used
    /// without a check.
    /// </summary>
    static int DecalNamed(string name) => References.VinylDatabase!.vinyls.Find(vinyl => vinyl.store!.displayName == name)!.netId;
    static StoreItem? Rim(int id) => References.RimDatabase!.GetRimByNetId(id)!.store;

    [Fact]
    public void The_workshop_does_not_open_while_the_car_is_being_sold()
    {
        // Makes an open sale of exactly this car, recognised by its key.
        var sale = new CarDeal("ann-100-a", Car.ownedCarKey, 100, IsSale: true);
        Menu.GoTuning();
        UserDetails.Instance!.OpenDeals.Add(sale);
        foreach (var open in (Action[])[Menu.GoCustomize, Menu.GoSuspension, Menu.GoUpgrade])
        {
            open();
            Assert.Equal(MenuState.Tuning, Menu.CurrentState);
        }
        UserDetails.Instance.OpenDeals.Remove(sale);
        // With the deal gone the same call works, which shows that it was the deal that kept the
        // workshop closed.
        Menu.GoCustomize();
        Assert.True(Workshop.Object.IsActive);
    }

    [Fact]
    public void A_double_click_on_the_decals_tab_adds_no_decal()
    {
        Open("Wheels");
        Steps(30);
        // The point lies near the right end of the tab strip. The first click changes the page,
        // and the second must not reach anything that has just appeared there.
        ClickTwice(Tabs.Area.ScreenPoint(new(0.93f, 0.5f)));
        // Reading the editor also shows that the first click did open the page.
        Assert.Equal((0, false), (Editor.GetVinylCount(), Question.IsShown));
    }

    [Fact]
    public void A_rim_is_previewed_bought_and_kept_after_a_restart()
    {
        int cash = CurrencyManager.Cash, first = Car.FrontWheel.rimId;
        Open("Wheels");
        Tap("Star");
        // The preview changes both axles and costs nothing.
        Assert.Equal((3, 3, cash), (Car.FrontWheel.rimId, Car.RearWheel.rimId, CurrencyManager.Cash));
        Answer("Buy");
        // The fitted rim is not counted in the inventory, so rim 3 gives 0, while the rim that
        // came off is now there once.
        Assert.Equal((cash - 5200, 0, 1), (CurrencyManager.Cash, InventoryService.GetCount(Rim(3)), InventoryService.GetCount(Rim(first))));
        Tap("Aero");
        Menu.GoBack(); // out of the tab, with a rim that is not paid
        Assert.Equal(3, Car.FrontWheel.rimId);

        Restart();
        // The car is loaded some time after the restart, and its key is empty until then.
        Until(() => Car != null && Car.ownedCarKey.Length > 0, "the car");
        Assert.Equal((3, 3, cash - 5200), (Car.FrontWheel.rimId, Car.RearWheel.rimId, CurrencyManager.Cash));
    }

    [Fact]
    public void The_largest_tyres_still_fit_into_the_arches()
    {
        // The radius may grow by at most 0.03 over that of the tyre fitted at the start.
        float largest = Car.FrontWheel.MeasureRadius() + 0.03f;
        Open("Wheels");
        List<Choice> drums = [];
        Workshop.Object.FindInChildren(drums);
        // The upright choices are the drums for the tyre size, and each is turned to its last
        // entry.
        foreach (var drum in drums.Where(static choice => choice.IsUpright)) drum.Chosen = drum.Options.Count - 1;
        Assert.Equal(335, Car.FrontWheel.tireWidth);
        Assert.InRange(Car.FrontWheel.MeasureRadius(), largest - 0.03f, largest);
    }

    [Fact]
    public void A_chosen_tyre_size_stays_while_rims_are_compared_and_is_kept_with_the_rim()
    {
        int width = Car.FrontWheel.tireWidth - 10;
        Open("Wheels");
        List<Choice> drums = [];
        Workshop.Object.FindInChildren(drums);
        // One entry back on the first drum means a tyre that is 10 narrower.
        drums.First(static choice => choice.IsUpright).Chosen--;
        Tap("Star");
        Tap("Aero");
        Answer("Buy");
        // Leaving the page drops whatever is not paid, so rim and width are compared as they were
        // kept.
        Open("Brakes");
        Assert.Equal((Rim(Car.FrontWheel.rimId)!.displayName, width), ("Aero", Car.FrontWheel.tireWidth));
    }

    [Fact]
    public void A_chosen_tyre_size_is_not_kept_unasked_with_a_rim_from_the_inventory()
    {
        var before = Car.FrontWheel;
        Open("Wheels");
        Tap("Star");
        Answer("Buy");
        List<Choice> drums = [];
        Workshop.Object.FindInChildren(drums);
        drums.First(static choice => choice.IsUpright).Chosen--;
        // The first rim is owned since Star replaced it, so it can be put on without paying. The
        // narrower tyre was never confirmed with it.
        Tap(Rim(before.rimId)!.displayName);
        Open("Brakes");
        // Everything is back to the last purchase: the tyre size from the start, with the Star
        // rim, whose id is 3.
        Assert.Equal(before with { rimId = 3 }, Car.FrontWheel);
    }

    [Fact]
    public void Selecting_a_fitted_part_keeps_the_other_fitted_parts_marked()
    {
        // A body kit has several parts, and each can have a fitted variant, so more than one card
        // is marked at the same time.
        Open("Body kit");
        int marked = CountMarked();
        Assert.InRange(marked, 2, int.MaxValue);
        Tap("Standard");
        Assert.Equal(marked, CountMarked());

        static int CountMarked()
        {
            List<CustomizationListItemUI> cards = [];
            Workshop.Object.FindInChildren(cards);
            return cards.Count(static card => card.Ground.Control.IsChosen);
        }
    }

    [Fact]
    public void Pressing_the_buy_key_twice_buys_only_one_item()
    {
        int cash = CurrencyManager.Cash;
        Open("Wheels");
        Tap("Star");
        PressYes();
        Assert.Equal(cash, CurrencyManager.Cash); // too soon after the tap to count for this part
        Steps(15);
        PressYes();
        // The first of these presses buys the rim and the second has to do nothing: 5200 is taken
        // once.
        PressYes();
        Assert.Equal((cash - 5200, 3), (CurrencyManager.Cash, Car.FrontWheel.rimId));

        static void PressYes()
        {
            // The key is down for one frame and up for one, the shortest press that the game can
            // notice.
            Devices.ReportKey(Key.F, true);
            Steps(1);
            Devices.ReportKey(Key.F, false);
            Steps(1);
        }
    }

    [Fact]
    public void A_gamepad_can_reach_the_buy_button_and_returns_to_the_bought_item()
    {
        Open("Spoiler");
        var cards = new List<CustomizationListItemUI>();
        Workshop.Object.FindInChildren(cards);
        var card = cards.Find(static card => card.Object.IsActive && card.Label.Content == "Sport wing")!.Get<Button>();
        Focus.Set(card);
        Tap("Sport wing");
        Steps(60);
        PressPad(PadButton.Up); // shows the focus
        // The first press may have done no more than make the focus visible on the card. In that
        // case a second one is needed to move up to the button.
        if (Focus.Current == card) PressPad(PadButton.Up);
        Assert.Equal("Buy", Focus.Current!.Get<ButtonLook>()!.Label);
        int cash = CurrencyManager.Cash;
        PressPad(PadButton.South);
        Assert.True(CurrencyManager.Cash < cash);
        // The buy button goes away with the question, so the focus has to find its way back to the
        // card from which the player came.
        Assert.Equal(card, Focus.Current);

        static void PressPad(PadButton button)
        {
            Devices.ReportPad(button, true);
            Steps(2);
            Devices.ReportPad(button, false);
            Steps(2);
        }
    }

    [Fact]
    public void A_gamepad_can_move_past_the_plate_tab_or_open_it()
    {
        Open("Brakes");
        Focus.Set(PersistentMenuBackButton.Instance!.primaryBackButton.button); // which stays while the tab closes
        // The shoulder buttons go from tab to tab. The plate is a stop on the way in both
        // directions and its editor does not open by itself.
        Assert.Equal("Plate", PageAfter(PadButton.RightShoulder));
        Assert.Equal("Parts", PageAfter(PadButton.RightShoulder));
        Assert.NotNull(Focus.Current!.Object.FindInParents<CustomizationListItemUI>()); // the focus is still in the list
        Assert.Equal("Plate", PageAfter(PadButton.LeftShoulder));
        // Here the plate is opened on purpose, East leads back to its tab, and the moves to the
        // left then continue from there.
        PageAfter(PadButton.South);
        Assert.True(Editor.IsActiveAndEnabled);
        Assert.Equal("Plate", PageAfter(PadButton.East));
        Assert.Equal("Brakes", PageAfter(PadButton.Left));
        Assert.Equal("Wheels", PageAfter(PadButton.Left)); // and not to the card on the left

        // Returns the title of the page after a full press and release, with two frames for each.
        static string? PageAfter(PadButton button)
        {
            Devices.ReportPad(button, true);
            Steps(2);
            Devices.ReportPad(button, false);
            Steps(2);
            return Workshop.PageTitle;
        }
    }

    [Fact]
    public void Exhausts_are_not_offered_for_electric_cars()
    {
        Open("Parts");
        Assert.True(IsForSale("Twin pipe"));
        Menu.GoToMainMenu();
        Assert.True(CarRegistryHolder.TryGetCarById("dot", out var electric));
        string key = CarOwnershipManager.AcquireCar(electric);
        MenuVehicleManager.Instance!.SpawnCarByOwnedKey(key);
        // The new car arrives later, so the key is compared until it is the one just bought. The
        // values are read once per check and may be missing while the cars change.
        Until(() => References.CurrentVehicle.CarValuesManager is var values && values != null && values.ownedCarKey == key, electric.carName);
        Open("Parts");
        Assert.True(IsForSale("Tow ball"));

        static bool IsForSale(string part)
        {
            var cards = new List<CustomizationListItemUI>();
            Workshop.Object.FindInChildren(cards);
            return cards.Exists(card => card.Object.IsActive && card.Label.Content == part);
        }
    }

    [Fact]
    public void The_diameter_of_a_large_brake_disc_can_be_reduced_and_restored()
    {
        Assert.True(CarRegistryHolder.TryGetCarById("supercar", out var fast));
        string key = CarOwnershipManager.AcquireCar(fast);
        MenuVehicleManager.Instance!.SpawnCarByOwnedKey(key);
        Until(() => References.CurrentVehicle.CarValuesManager is var values && values != null && values.ownedCarKey == key, fast.carName);
        Open("Brakes");
        var diameter = Workshop.Object.FindInChildren<BrakeCaliperPanelController>()!.Object.FindInChildren<StepperSlider>()!;
        diameter.DecrementValue();
        // One step down is one unit less than the disc with which the car was built.
        Assert.Equal(fast.brakeDiscDiameter - 1, Car.BrakeDiscDiameter);
        diameter.IncrementValue();
        // Stepping up again has to reach the built diameter, so the range of the slider must
        // include it even for a disc this large.
        Assert.Equal(fast.brakeDiscDiameter, Car.BrakeDiscDiameter);
    }

    [Fact]
    public void A_decal_is_paid_once_and_stays_on_the_car_after_a_restart()
    {
        int cash = CurrencyManager.Cash;
        Open("Vinyls");
        Tap("Shark");
        Steps(2);
        Tap("Fox"); // takes its place
        Steps(2);
        // The second decal took the place of the first, and neither belongs to the car before it
        // is paid.
        Assert.Empty(Car.Vinyls);
        Answer("Buy");
        Steps(2);
        // Two decals were tried, but one was bought and 350 was paid once.
        Assert.Equal((1, cash - 350), (Car.Vinyls.Length, CurrencyManager.Cash));
        // The picture is painted after the purchase, not within it, so it has to be awaited.
        Until(IsPainted, "the decal");
        Tap("Star");
        Menu.GoBack(); // without paying
        Assert.True(IsPainted(), "the decals are gone until they are painted anew");

        Restart();
        Until(() => Car != null && Car.ownedCarKey.Length > 0, "the car");
        Assert.Equal("Fox", References.VinylDatabase!.GetVinylByNetId(Assert.Single(Car.Vinyls)!.netId)!.store!.displayName);
        Until(IsPainted, "the picture on the car");
        // The same looks have to give equal values each time they are described, and a car without
        // its decals a different one.
        var onCard = CarDress.Of(Car.CopyLiveVisual(), Car.carId);
        Assert.Equal(onCard, CarDress.Of(Car.CopyLiveVisual(), Car.carId)); // otherwise its photo would be taken again and again
        Car.Vinyls = [];
        Assert.NotEqual(onCard, CarDress.Of(Car.CopyLiveVisual(), Car.carId));

        static bool IsPainted() => References.CurrentVehicle.CarManager!.carPaintManager.OverlayTexture != null;
    }

    /// <summary>They come from another computer of the player, where the game is newer.</summary>
    [Fact]
    public void Unknown_parts_and_decals_are_kept_when_the_car_is_changed()
    {
        const int Newer = 999;
        // Writes ids that this game does not know straight into the save. Loading the car again
        // afterwards makes the live car take them over.
        CarJsonHandler.TryPatchDocument(Car.ownedCarKey, static car =>
        {
            var looks = car.carValues.visual!;
            looks.frontWheel.rimId = looks.rearWheel.rimId = looks.spoilerId = looks.licensePlateTemplateId = Newer;
            looks.vinyls = [new() { netId = Newer }];
        }, createIfMissing: false);
        Car.InitializeCar();
        Open("Vinyls");
        Tap("Shark");
        Steps(2);
        Answer("Buy");
        Steps(2);
        Assert.True(Car.CommitAppearanceFromLive());

        // Read from the disk and not from the live car, because a loss would happen while saving.
        var saved = CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(Car.ownedCarKey))!.visual!;
        Assert.Equal((Newer, Newer, Newer, Newer), (saved.frontWheel.rimId, saved.rearWheel.rimId, saved.spoilerId, saved.licensePlateTemplateId));
        // The bought decal stands before the unknown one, which is kept although it cannot be
        // shown.
        Assert.Equal([DecalNamed("Shark"), Newer], saved.vinyls!.Select(static decal => decal!.netId));
    }

    [Fact]
    public void Every_step_in_the_livery_editor_can_be_undone()
    {
        Open("Vinyls");
        var editor = Editor;
        string[] steps = [Layers()];
        // Does one thing, lets the editor take it in and notes the layers after it, so each entry
        // in steps is the state before the next deed.
        void Do(Action deed)
        {
            deed();
            Steps(2);
            steps = [.. steps, Layers()];
        }
        Do(() => Tap("Shark"));
        Do(() => Tap("Fox"));
        Do(editor.OnFlipHorizontal);
        Do(() => editor.MoveSelectedTo(new(0.3f, 0.2f)));
        Do(editor.CancelVinyl);
        // Five deeds give six states, and five of them differ because the last is empty like the
        // first. A deed without effect would lower the count, and undoing it would prove nothing.
        Assert.Equal(steps.Length - 1, steps.Distinct().Count()); // the last is empty, as the first
        // Starts at the state before the last deed, index 4, and goes down to the empty start at
        // 0.
        for (int i = steps.Length - 2; i >= 0; i--)
        {
            editor.Undo();
            Assert.Equal(steps[i], Layers());
        }
        Assert.False(editor.CanUndo);

        string Layers() => string.Join('\n', Enumerable.Range(0, editor.GetVinylCount())
            .Select(index => LocalSaveJsonSerializer.Serialize(editor.GetVinylDataAtIndex(index))));
    }

    [Fact]
    public void Ctrl_Z_follows_the_keyboard_layout_and_is_ignored_behind_a_dialog()
    {
        Keycaps.Report(Key.Z, "y"); // as on a German board
        Keycaps.Report(Key.Y, "z");
        Open("Vinyls");
        Tap("Shark");
        Steps(2);
        // The key at the place of Z is labelled "y" here, so Ctrl with it is not the shortcut for
        // undo, and the decal stays.
        Assert.Equal(1, DecalsAfterCtrl(Key.Z));
        QuitQuestion.Ask();
        Steps(2);
        // This is the key labelled "z", but the dialog is open and keeps the shortcut from
        // reaching the editor.
        Assert.Equal(1, DecalsAfterCtrl(Key.Y));
        Assert.Equal("Shark", Ticked());
        ConfirmationDialog.Instance!.OnNoClicked();
        Steps(2);
        Assert.Equal(0, DecalsAfterCtrl(Key.Y));
        Assert.Equal("", Ticked());

        static int DecalsAfterCtrl(Key key)
        {
            // Both keys go down together and two steps later up together, so that no key stays
            // pressed for the next call.
            Key[] both = [Key.LeftCtrl, key];
            foreach (bool isDown in (bool[])[true, false])
            {
                foreach (var one in both) Devices.ReportKey(one, isDown);
                Steps(2);
            }
            return Editor.GetVinylCount();
        }
    }

    [Fact]
    public void The_catalogue_marks_the_decal_that_is_being_tried()
    {
        Open("Vinyls");
        Tap("Shark");
        Steps(2);
        Assert.Equal("Shark", Ticked());
        Source.Chosen = 1;
        Source.Chosen = 0; // a look at what is saved, and back
        Assert.Equal("Shark", Ticked());
        // The mark has to go along with the decal, even when it is removed from the list of layers
        // and not by tapping its card.
        Editor.RemoveVinylAtIndex(0); // as the bin of its layer does
        Steps(2);
        Assert.Equal("", Ticked());
        Tap("Shark");
        Steps(2);
        Answer("Buy");
        Steps(2);
        // Once it is paid, the decal is no longer being tried and its card loses the mark.
        Assert.Equal("", Ticked());
        Tap("Fox");
        Steps(2);
        Assert.Equal("Fox", Ticked());
        // Layer 0 is the paid Shark. As soon as it is selected, the Fox that is still unpaid is no
        // longer the decal in hand.
        Editor.SelectVinylAtIndex(0);
        Steps(2);
        Assert.Equal("", Ticked());
    }

    [Fact]
    public void The_layer_list_scrolls_to_the_selected_decal()
    {
        Open("Vinyls");
        int shark = DecalNamed("Shark");
        // Forty layers make far more rows than fit into the list, so it has to scroll to reach
        // some of them.
        Editor.PlaceGroup(Enumerable.Range(0, 40).Select(_ => new VinylDecalData { netId = shark }));
        var list = Editor.Object.FindInChildren<LayerList>()!.Object.FindInChildren<ScrollView>()!;
        // Tries the two ends of the list and then a row in the middle.
        foreach (int layer in (int[])[0, 39, 20])
        {
            Editor.SelectVinylAtIndex(layer);
            Steps(3);
            var row = list.Content.Object.Children.Single(static row => row.Get<Button>()!.IsChosen);
            Assert.True(list.Window.Contains(Area.Of(row).ScreenPoint(At.Middle)), $"layer {layer}");
        }
        var place = list.NormalizedPosition;
        Editor.SelectVinylAtIndex(22); // its row is in sight, and stays under the finger
        Steps(3);
        // Layer 22 is two rows from layer 20, and a selection there must not move the list.
        Assert.Equal(place, list.NormalizedPosition);
    }

    [Theory]
    [InlineData("Body")]
    [InlineData("Windows")] // dark, whatever the body's paint is
    public void A_new_decal_contrasts_with_the_surface_below_it(string layer)
    {
        // White paint would call for a dark decal. As the disc still has to become white, the
        // colour must be chosen by the glass and not by the body.
        if (layer == "Windows") Car.SetPaint(0, Car.GetPaint(0) with { color = NetworkColor.White });
        Open("Vinyls");
        Editor.Object.FindInChildren<Choice>()!.Chosen = layer == "Windows" ? 1 : 0;
        Steps(2);
        Tap("Circle");
        var disc = Editor.GetVinylDataAtIndex(0)!;
        Assert.Equal(System.Numerics.Vector4.One, disc.color);
        Answer("Buy");
        foreach (string shape in (string[])["Ring", "Shark"]) // the disc is visible through the ring
        {
            // Asks for the next decal at the middle of the white disc, so the disc and not the car
            // is the surface below it.
            Editor.AwaitedPlace = new(disc.position.X, disc.position.Y);
            Assert.Equal(0, Editor.FindVinylAt(Editor.AwaitedPlace.Value, isFrameEnough: true));
            Tap(shape);
            // The red part is enough to tell light from dark: the disc has 1, and the new decal at
            // most 0.5.
            Assert.InRange(Editor.GetVinylDataAtIndex(Editor.GetVinylCount() - 1)!.color.X, 0, 0.5f);
            Answer("Buy");
        }
    }

    [Fact]
    public void A_player_who_adds_too_many_decals_is_told_and_not_charged()
    {
        Open("Vinyls");
        var all = References.VinylDatabase!.vinyls;
        int words = all.Find(static vinyl => vinyl.isText)!.netId, shark = all.Find(static vinyl => vinyl.store!.displayName == "Shark")!.netId;
        var longest = new VinylDecalData { netId = words, isText = true, text = new('é', 200) };
        // Six hundred texts of 200 letters make 120,000 letters, which is more than a car may
        // carry. The Shark comes first, so the group does not consist of text alone.
        Editor.PlaceGroup([new() { netId = shark }, .. Enumerable.Repeat(longest, 600)]);
        Steps(2);
        string before = Belongings;
        Answer("Buy");
        // Wallet, inventory and car have to be the same as before the answer, and the message has
        // to give the reason.
        Assert.Equal((before, "This car has no room for more decals."), (Belongings, InfoToast.Instance!.infoToastText.Content));
    }

    [Fact]
    public void A_flipped_copy_of_a_decal_group_is_mirrored_correctly()
    {
        Open("Vinyls");
        var editor = Editor;
        int shark = DecalNamed("Shark");
        editor.PlaceGroup([new() { netId = shark, rotation = 30 }, new() { netId = shark, position = new(0.3f, 0.1f, 0), rotation = 350 }]);
        // The copies are added on top as layers 2 and 3, and they are what the flip works on.
        editor.PlaceGroup(editor.CopySelection());
        var before = editor.GetVinylDataAtIndex(2)!;
        editor.OnFlipHorizontal();
        VinylDecalData first = editor.GetVinylDataAtIndex(2)!, second = editor.GetVinylDataAtIndex(3)!;
        // The first decal stays in place, its width changes sign, and its angle of 30 becomes 360
        // - 30 = 330.
        Assert.Equal((before.position, -before.scale.X, 330f), (first.position, first.scale.X, first.rotation));
        // The second lay 0.3 to the right of the first and now lies 0.3 to the left at the same
        // height, and its 350 degrees become 10. The rounding removes the small errors of the
        // subtraction.
        Assert.Equal((-0.3f, 0.1f, -before.scale.X, 10f),
            (MathF.Round(second.position.X - first.position.X, 4), MathF.Round(second.position.Y - first.position.Y, 4), second.scale.X, second.rotation));
        Assert.Equal(30, editor.GetVinylDataAtIndex(0)!.rotation); // what was copied stays
        editor.SelectVinylAtIndex(2);
        editor.OnFlipHorizontal();
        // A decal flipped on its own changes just the sign of its width. The angle stays at 330,
        // unlike in a group.
        Assert.Equal((before.scale.X, 330f), (editor.GetVinylDataAtIndex(2)!.scale.X, editor.GetVinylDataAtIndex(2)!.rotation));
    }

    [Theory]
    [InlineData(0.35f, false)] // the door
    [InlineData(1.05f, true)] // its window
    public void A_saved_group_from_another_car_is_moved_onto_the_bodywork(float height, bool moves)
    {
        Open("Vinyls");
        var skin = new CarSkin(CarContent.Car(Car.carId), Car, CarMaterial.Paint);
        // The foot of the left sheet is counted from a corner of the picture, while decals are
        // counted from its middle, so half a side is taken off. The height is then measured
        // upwards from the foot.
        var at = PaintSheets.Foot(PaintSheet.Left) - new Vector2(VinylPainter.HalfSide) + new Vector2(-0.25f, height);
        int shark = DecalNamed("Shark");
        VinylDecalData[] motif = [.. new[] { -0.05f, 0.05f }.Select(aside =>
            new VinylDecalData { netId = shark, position = new(at.X + aside, at.Y, 0), scale = new(0.2f) })];
        // The way is zero when the group already lies on paint. Otherwise it is one shift for the
        // whole group, so the distances within it remain.
        var way = Editor.FindWayOntoSkin(motif);
        Assert.Equal((!moves, moves), (skin.Covers(at), way != Vector2.Zero));
        Assert.True(skin.Covers(at + way));
        Assert.InRange(way.Length(), 0, 0.5f);
    }

    [Fact]
    public void Only_those_decals_of_a_saved_design_that_miss_the_bodywork_are_moved()
    {
        Open("Vinyls");
        var skin = new CarSkin(CarContent.Car(Car.carId), Car, CarMaterial.Paint);
        Vector2 corner = new(VinylPainter.HalfSide), door = PaintSheets.Foot(PaintSheet.Left) - corner + new Vector2(-0.25f, 0.35f);
        var glass = PaintSheets.Foot(PaintSheet.Front) - corner;
        // Goes down the front sheet from its upper end in steps of 0.01 until it meets paint. The
        // 0.06 added afterwards put the place just above that edge, where there is none.
        for (glass.Y = PaintSheets.Frame(PaintSheet.Front).High.Y - corner.Y - 0.01f; !skin.Covers(glass); glass.Y -= 0.01f) { }
        glass.Y += 0.06f;
        int shark = DecalNamed("Shark");
        var fitting = Editor.FitOntoSkin([.. new[] { glass, door }.Select(at =>
            new VinylDecalData { netId = shark, position = new(at, 0), scale = new(0.3f) })]);
        Assert.True(skin.Covers(new(fitting[0].position.X, fitting[0].position.Y)));
        // The decal on the door already lies on paint, so its position must be exactly the same,
        // although another one of the design is moved.
        Assert.Equal(new(door, 0), fitting[1].position);
    }

    [Fact]
    public void A_saved_design_around_a_wheel_arch_keeps_its_positions()
    {
        Open("Vinyls");
        var sill = PaintSheets.Foot(PaintSheet.Left) - new Vector2(VinylPainter.HalfSide);
        int shark = DecalNamed("Shark");
        // The two decals are 1 apart along the side and 0.2 above its foot. The places have to
        // come back unchanged, not just nearly so.
        VinylDecalData[] design = [.. new[] { -1.75f, -0.75f }.Select(along =>
            new VinylDecalData { netId = shark, position = new(sill.X + along, sill.Y + 0.2f, 0), scale = new(0.3f) })];
        Assert.Equal(design.Select(static decal => decal.position), Editor.FitOntoSkin(design).Select(static decal => decal.position));
    }

    [Theory, InlineData(90), InlineData(180)]
    public void A_body_design_used_on_the_windows_is_placed_on_the_visible_pane(float side)
    {
        Open("Vinyls");
        var door = PaintSheets.Foot(PaintSheet.Left) - new Vector2(VinylPainter.HalfSide) + new Vector2(-0.25f, 0.35f);
        int shark = DecalNamed("Shark");
        SavedVinylGroupManager.SaveGroup([.. new[] { -0.05f, 0.05f }.Select(aside =>
            new VinylDecalData { netId = shark, position = new(door.X + aside, door.Y, 0), scale = new(0.2f) })]);
        // The design was made for the door and is now used on the layer of the windows, where that
        // place has no glass.
        Editor.Object.FindInChildren<Choice>()!.Chosen = 1;
        var (view, car) = (References.vehicleOrbitMode!, References.CurrentVehicle.VehicleManager!.Transform);
        // Looks at the car from the given side, a little from above and at a distance of 4. The
        // steps after it give the camera time to arrive.
        view.FocusOnPointWithDirection(car.TransformPoint(Vector3.UnitY), Vector3.Transform(car.Forward, Maths.Euler(0, side, 0)) + Vector3.UnitY * 0.2f, 4);
        Steps(120);
        TapSaved();
        Steps(120);
        var panes = new CarSkin(CarContent.Car(Car.carId), Car, CarMaterial.Window);
        var decals = Enumerable.Range(0, 2).Select(static layer => Editor.GetVinylDataAtIndex(layer)!.position).ToArray();
        // Goes from the picture to a point on the car, from there to the screen, and back to the
        // picture through a hit test. The two places agree only if nothing in front hides the
        // decal.
        Assert.True(Editor.TryFindPoint(new(decals[0].X, decals[0].Y), out var point));
        var seen = Camera.Main!.WorldToViewport(point);
        bool isHit = Editor.HitTestUVPosition(new(seen.X, seen.Y), out var there);
        Assert.True(isHit && Vector2.Distance(there, new(decals[0].X, decals[0].Y)) < 0.05f, $"{decals[0]} is not seen, but {isHit} {there} at {seen}");
        // Confirms the premise: the saved place is not on glass, so the design had to be moved.
        Assert.False(panes.Covers(door));
        Assert.All(decals, at => Assert.True(panes.Covers(new(at.X, at.Y)), $"{at}"));
        // The two decals keep the distance of 0.1 that they had when they were saved.
        Assert.Equal(0.1f, decals[1].X - decals[0].X, 3);
    }

    [Fact]
    public void A_saved_plate_replaces_the_number_once_it_is_bought()
    {
        Open("Plate");
        string number = Editor.GetVinylDataAtIndex(0)!.text!;
        int square = DecalNamed("Square");
        var team = Editor.GetVinylDataAtIndex(0)!.Clone();
        team.text = "TEAM 1";
        SavedVinylGroupManager.SaveGroup([new() { netId = square }, new() { netId = square }]);
        TapSaved();
        // The saved group has no text of its own, so the number stays, and it stays on top of both
        // shapes.
        Assert.Equal([false, false, true], Layers.Select(static layer => layer!.isText)); // shapes cover no number
        Editor.CancelVinyl();
        SavedVinylGroupManager.SaveGroup([new() { netId = square }, team], isOfPlate: true);
        TapSaved();
        Assert.Equal(["TEAM 1"], Words(Layers));
        // Cancelling takes the tried plate off again and brings back the number that it had
        // replaced.
        Editor.CancelVinyl();
        Assert.Equal([number], Words(Layers));
        TapSaved();
        Steps(2);
        Answer("Buy");
        Assert.Equal(["TEAM 1"], Words(Car.LicensePlateVinyls));
        // Each of these plates has two texts. In the second round "CREW" has to stand where "CLUB"
        // was, which shows that a bought plate replaces the one before it and is not added to it.
        foreach (string slogan in (string[])["CLUB", "CREW"])
        {
            var below = team.Clone();
            below.text = slogan;
            SavedVinylGroupManager.SaveGroup([new() { netId = square }, team, below], isOfPlate: true);
            TapSaved();
            Steps(2);
            Answer("Buy");
            Assert.Equal(["TEAM 1", slogan], Words(Car.LicensePlateVinyls));
        }

        static IEnumerable<string?> Words(IEnumerable<VinylDecalData?> decals) =>
            decals.Where(static decal => decal!.isText).Select(static decal => decal!.text);
    }

    [Fact]
    public void A_body_design_used_on_the_plate_fits_it_and_keeps_the_number()
    {
        Open("Plate");
        string number = Editor.GetVinylDataAtIndex(0)!.text!;
        int shark = DecalNamed("Shark");
        var words = Editor.GetVinylDataAtIndex(0)!.Clone();
        (words.text, words.position, words.scale) = ("CLUB", new(-1.5f, -2.1f, 0), new(0.1f));
        // Both places are meant for the large picture of the body, so on the plate they would lie
        // far outside it if they were taken over unchanged.
        SavedVinylGroupManager.SaveGroup([new() { netId = shark, position = new(-1.5f, -2, 0), scale = new(0.2f) }, words]);
        TapSaved();
        // The number stays lowest, and the design follows in its own order; the motif has no text.
        Assert.Equal([number, null, "CLUB"], Layers.Select(static decal => decal!.text));
        var motif = Editor.GetVinylDataAtIndex(1)!;
        // The motif grows from 0.2 to between 2 and 3.4, about 10 to 17 times, and its middle
        // comes within 1 of the middle of the plate.
        Assert.InRange(motif.scale.X, 2, 3.4f);
        Assert.InRange(new Vector2(motif.position.X, motif.position.Y).Length(), 0, 1);
    }

    [Fact]
    public void Choosing_a_plate_design_restores_the_number_after_trying_saved_plates()
    {
        Open("Plate");
        var team = Editor.GetVinylDataAtIndex(0)!.Clone();
        team.text = "TEAM 1";
        SavedVinylGroupManager.SaveGroup([team], isOfPlate: true);
        for (int i = 0; i < 2; i++)
        {
            TapSaved();
            Steps(2);
            Editor.ClearSelection(); // it is no longer selected when the next one comes
        }
        Assert.Single(Layers);
        var designs = Tool<Choice>();
        for (int i = 0; i < designs.Options.Count; i++)
        {
            designs.Chosen = i;
            Steps(1);
            // Compares the text now on the plate with the one that belongs to the chosen design.
            // Colour, place and size have to come from the design, and the words must not be those
            // of the plate that was only tried.
            var (wanted, number) = (CarValuesManager.NewPlateText(Car.LicensePlateTemplateId)[0]!, Assert.Single(Car.LicensePlateVinyls)!);
            Assert.NotEqual(team.text, number.text);
            Assert.Equal((wanted.color, wanted.position, wanted.scale), (number.color, number.position, number.scale));
        }
        int kept = Car.LicensePlateTemplateId;
        TapSaved();
        string saves = Path.Combine(Folder, "CarConfigs");
        // Without its folder the car cannot be saved, so the design chosen next has to be given up
        // again.
        Directory.Move(saves, saves + " gone");
        designs.Chosen = 0;
        Steps(2);
        Directory.Move(saves + " gone", saves);
        TapSaved();
        Steps(2);
        Answer("Apply");
        // The template is still the last one that could be saved, while the saved plate applied
        // after it did get through.
        Assert.Equal((kept, team.text), (Car.LicensePlateTemplateId, Car.LicensePlateVinyls[0]!.text)); // not the design that could not be saved
    }

    /// <summary>
    /// Evaluated when it is read through, so the result shows the editor at that time and not at
    /// the time of the call.
    /// </summary>
    static IEnumerable<VinylDecalData?> Layers => Enumerable.Range(0, Editor.GetVinylCount()).Select(Editor.GetVinylDataAtIndex);

    static Choice Source
    {
        get
        {
            var choices = new List<Choice>();
            Workshop.Object.FindInChildren(choices);
            // Recognised by its "Saved" option: entry 0 shows the catalogue and entry 1 what the
            // player has saved.
            return choices.First(static choice => choice.Object.IsActive && choice.Options.Contains("Saved"));
        }
    }

    static void TapSaved()
    {
        Source.Chosen = 0;
        Source.Chosen = 1; // reloads the list
        // The newest group is the last in the list. Tap takes the first card with its name.
        Tap(SavedVinylGroupManager.GetAllGroups()[^1].name);
    }

    [Fact]
    public void New_text_is_placed_fully_on_the_bodywork()
    {
        Open("Vinyls");
        var skin = new CarSkin(CarContent.Car(Car.carId), Car, CarMaterial.Paint);
        Editor.PlaceVinyl(References.VinylDatabase!.vinyls.Find(static vinyl => vinyl.isText)!, new() { text = "KESTRAVA CUP" });
        var words = Editor.GetVinylDataAtIndex(0)!;
        var half = VinylPainter.HalfSizeOf(words);
        // The four corners of the text, counted from its middle. A text whose middle alone is on
        // the body would fail at one of them.
        foreach (var corner in (Vector2[])[half, -half, half * new Vector2(1, -1), half * new Vector2(-1, 1)])
            Assert.True(skin.Covers(new Vector2(words.position.X, words.position.Y) + corner), $"{corner}");
    }

    [Fact]
    public void A_saved_group_keeps_the_layer_order_of_the_car()
    {
        Open("Vinyls");
        var editor = Editor;
        int[] motifs = [Motif("Shark"), Motif("Fox")];
        editor.PlaceGroup(motifs.Select(static motif => new VinylDecalData { netId = motif }));
        // The upper layer is selected first and the lower one added, so the order of selection is
        // the reverse of the order on the car. The copy and the saved group both have to follow
        // the car.
        editor.SelectVinylAtIndex(1);
        editor.ToggleGroupSelection(0);
        Assert.Equal(motifs, editor.CopySelection().Select(static decal => decal.netId));
        Press(Workshop.Object, "Save group");
        ConfirmationDialog.Instance!.OnYesClicked();
        Assert.Equal(motifs, SavedVinylGroupManager.GetAllGroups()[^1].vinyls.Select(static decal => decal.netId));

        string noRoom = PersistentDataPathHelper.GetSaveFilePath("saved_vinyl_groups.json.tmp");
        // A folder with the name of the temporary file keeps that file from being written, so
        // saving fails as it would on a full disk.
        Directory.CreateDirectory(noRoom);
        SavedVinylGroupManager.SaveGroup([]);
        // Removed before the check, so that a failure there does not leave the folder behind.
        Directory.Delete(noRoom);
        Assert.Equal(LocalSaveFileUtil.NoRoom, InfoToast.Instance!.infoToastText.Content);

        static int Motif(string name) => References.VinylDatabase!.vinyls.Find(vinyl => vinyl.store!.displayName == name)!.netId;
    }

    [Fact]
    public void A_design_with_edited_or_removed_layers_can_still_be_bought_as_a_whole()
    {
        Open("Vinyls");
        var editor = Editor;
        int shark = DecalNamed("Shark");
        // The angle serves as a name for each layer: 0, 1, 2 and 3.
        editor.PlaceGroup(Enumerable.Range(0, 4).Select(layer => new VinylDecalData { netId = shark, rotation = layer }));
        editor.SelectVinylAtIndex(2);
        editor.EditSelected(static decal => decal.rotation = 90);
        var switches = new List<SwitchLook>();
        Workshop.Object.FindInChildren(switches);
        // The switch widens the selection from one layer to the whole group to which it belongs.
        switches.First(static look => look.Object.IsActive && look.Label == "Group").Button.Press();
        Assert.Equal([0, 1, 2, 3], editor.SelectedIndices);
        editor.RemoveVinylAtIndex(1);
        // Three layers remain and the numbers move up, so the selection has to be counted anew.
        Assert.Equal([0, 1, 2], editor.SelectedIndices);
        editor.Undo();
        Assert.Equal([0, 1, 2, 3], editor.SelectedIndices);
        Steps(2);
        Answer("Buy");
        Steps(2);
        // The edited layer keeps its 90 and the restored one its 1, and the four are bought
        // together in their old order.
        Assert.Equal([0, 1, 90, 3], Car.Vinyls.Select(static decal => decal!.rotation));
    }

    [Fact]
    public void Pressing_again_and_again_buys_only_one_copy_of_a_decal_and_removes_none()
    {
        Open("Vinyls");
        Tap("Shark");
        Steps(30);
        int cash = CurrencyManager.Cash;
        PressAgainAndAgain(Question.Object, Icons.Duplicate, static isDown => Devices.ReportMouse(MouseButton.Left, isDown));
        // Ten presses on the button for a copy may cost one decal and no more.
        int price = cash - CurrencyManager.Cash;
        Answer("Buy");
        Steps(30);
        // The first 350 paid for the decal, and the answer after it paid for its copy.
        Assert.Equal((350, cash - 700, 2), (price, CurrencyManager.Cash, Editor.GetVinylCount()));
        PressAgainAndAgain(Editor.Object, Icons.Delete, static isDown => Devices.ReportKey(Key.Enter, isDown));
        // Ten presses of Enter at the bin must remove nothing, as a paid decal is not given up
        // without a question.
        Assert.Equal(2, Editor.GetVinylCount());

        static void PressAgainAndAgain(SceneObject place, Icon icon, Action<bool> press)
        {
            var buttons = new List<ButtonLook>();
            place.FindInChildren(buttons);
            var button = buttons.First(button => button.Object.IsActive && button.Icon == icon).Control;
            // Puts both the mouse and the focus on the button, so the same loop serves for clicks
            // and for Enter.
            Devices.ReportMouse(button.Area.ScreenPoint(At.Middle), Vector2.One);
            Focus.Set(button);
            for (int i = 0; i < 20; i++)
            {
                // Even rounds press and odd rounds release, so 20 rounds are ten full presses.
                press(i % 2 == 0);
                Steps(6); // 0.4 s between two presses
            }
        }
    }

    [Fact]
    public void A_double_click_on_the_bin_removes_only_one_layer()
    {
        Open("Vinyls");
        int shark = DecalNamed("Shark");
        Editor.PlaceGroup(Enumerable.Range(0, 4).Select(layer => new VinylDecalData { netId = shark, rotation = layer }));
        Steps(60);
        var rows = Editor.Object.FindInChildren<LayerList>()!.Object.FindInChildren<ScrollView>()!.Content.Object;
        // The place is noted once. When the row is gone the next one moves up, and its bin then
        // lies under the same point.
        var bin = Area.Of(rows.Children[0].Children[^1]).ScreenPoint(At.Middle);
        Click();
        Click();
        // Two clicks that follow at once count as one; after a pause of 30 steps the next click at
        // the same place counts again.
        Assert.Equal(3, Editor.GetVinylCount());
        Steps(30);
        Click();
        Assert.Equal(2, Editor.GetVinylCount());

        void Click()
        {
            Devices.ReportMouse(bin, Vector2.Zero);
            Devices.ReportMouse(MouseButton.Left, true);
            Steps(2);
            Devices.ReportMouse(MouseButton.Left, false);
            Steps(2);
        }
    }

    [Fact]
    public void A_livery_change_from_another_computer_closes_the_decal_dialog()
    {
        Open("Vinyls");
        Tap("Shark");
        Steps(2);
        Tap("Fox");
        Steps(2);
        // Changing to the other layer with an unpaid decal opens the dialog.
        Tool<Choice>().Chosen = 1;
        Steps(2);
        Assert.True(ConfirmationDialog.IsOpen);
        // News about the condition leaves the looks alone, so the question is still valid and
        // stays open.
        Car.TakeNews(CarNews.Condition); // the car was only driven there
        Steps(2);
        Assert.True(ConfirmationDialog.IsOpen);
        Car.TakeNews(CarNews.Choice);
        Steps(2);
        Assert.Equal(("Paint", false), (Workshop.PageTitle, ConfirmationDialog.IsOpen)); // "Leave" would bring the decals there
    }

    [Fact]
    public void Trying_a_design_replaces_the_previous_and_leaving_asks_about_unpaid_decals()
    {
        Open("Vinyls");
        var editor = Editor;
        Source.Chosen = 1;
        var designs = References.Content!.Designs;
        // The second design has to take the place of the first, so the number of layers equals
        // that of one design and not the sum of both.
        foreach (var design in designs[..2])
        {
            Tap(design.name);
            Steps(2);
            Assert.Equal(design.vinyls.Count, editor.GetVinylCount());
            editor.SelectVinylAtIndex(0); // to look at it, or to change it
            Assert.Equal(design.name, Ticked());
        }
        Steps(2);
        Answer("Buy");
        Steps(2);
        // With a single layer selected the answer buys that layer alone. The rest of the design is
        // unpaid, so leaving still has to ask.
        Assert.Equal((1, false), (Car.Vinyls.Length, editor.HasSelection));
        Assert.NotNull(Workshop.QuestionBeforeBack);
    }

    [Fact]
    public void Unpaid_decals_stay_visible_when_one_of_them_is_bought()
    {
        const int LongEnough = 100; // for the picture of what is saved
        Open("Vinyls");
        int shark = DecalNamed("Shark");
        Editor.PlaceGroup([new() { netId = shark }, new() { netId = shark, position = new(0.6f, 0.1f, 0) }]);
        Until(static () => Seen().Length > 0, "the decals");
        // A copy of the picture with both decals, to be compared byte by byte after the purchase.
        byte[] both = Seen();
        Editor.SelectVinylAtIndex(0);
        Steps(2);
        Answer("Buy");
        Car.ApplyVisualData(Car.CopyLiveVisual(), notify: true); // as on the road with others, where every change is reported
        // Gives the game at least half a second beside its own frames, in which a picture of the
        // saved decals alone could replace the one in sight.
        for (int i = 0; i < LongEnough; i++)
        {
            Steps(1);
            Thread.Sleep(5);
        }
        Assert.Single(Car.Vinyls);
        Assert.True(both.AsSpan().SequenceEqual(Seen()), "the decal that is not paid yet is gone from the car");

        // Gives an empty array until the picture has at least one byte that is not 0, so a blank
        // sheet does not count as painted.
        static byte[] Seen() => References.CurrentVehicle.CarManager!.carPaintManager.OverlayTexture is var picture && picture != null
            && picture.Pixels.AsSpan().ContainsAnyExcept((byte)0) ? [.. picture.Pixels] : [];
    }

    [Fact]
    public void Leaving_asks_about_a_changed_decal_even_if_it_is_deselected()
    {
        Open("Vinyls");
        Tap("Shark");
        Steps(2);
        Answer("Buy");
        Steps(2);
        Assert.Null(Workshop.QuestionBeforeBack);
        // The same flip is done twice. After the first the decals differ from what is saved, after
        // the second they do not, so what counts is the result and not the number of edits.
        Flip();
        Assert.NotNull(Workshop.QuestionBeforeBack);
        Flip();
        Assert.Null(Workshop.QuestionBeforeBack); // as it was

        static void Flip()
        {
            Editor.SelectVinylAtIndex(0);
            Editor.OnFlipHorizontal();
            // After these two toggles nothing is selected, which the check below confirms. The
            // change must be noticed without a selection.
            Editor.ToggleGroupSelection(0);
            Editor.ToggleGroupSelection(0);
            Assert.False(Editor.HasSelection);
        }
    }

    [Fact]
    public void Leaving_an_empty_plate_asks_only_after_a_change()
    {
        Open("Plate");
        Question.Object.FindInChildren<Button>()!.Press(); // removes the number
        ConfirmationDialog.Instance!.OnYesClicked();
        Open("Wheels");
        // An empty plate is shown with a default text when it is opened again. That text was not
        // written by the player, so it must not count as a change.
        Open("Plate");
        Assert.Equal((1, null), (Editor.GetVinylCount(), Workshop.QuestionBeforeBack)); // the default text
        var designs = Tool<Choice>();
        // Moves on by three entries and starts again from the front at the end of the list.
        designs.Chosen = (designs.Chosen + 3) % designs.Options.Count;
        Steps(2);
        Assert.Null(Workshop.QuestionBeforeBack); // designs are saved at once
        Editor.EditSelected(static decal => decal.text = "TEAM 1");
        Editor.Remember();
        Assert.NotNull(Workshop.QuestionBeforeBack);
    }

    [Fact]
    public void Pressing_the_back_button_twice_loses_no_unpaid_decals()
    {
        Open("Vinyls");
        Tap("Shark");
        Steps(30);
        Focus.Set(PersistentMenuBackButton.Instance!.primaryBackButton.button);
        PressEnter();
        // The second press comes right after the dialog has opened and must not answer it. After
        // 45 more steps the key counts again.
        PressEnter();
        Assert.Equal((true, 1), (ConfirmationDialog.IsOpen, Editor.GetVinylCount()));
        Steps(45);
        PressEnter();
        // Enter closes the dialog, and the player is still in the workshop.
        Assert.Equal((false, "Customize"), (ConfirmationDialog.IsOpen, $"{Menu.CurrentState}"));

        static void PressEnter()
        {
            Devices.ReportKey(Key.Enter, true);
            Steps(3);
            Devices.ReportKey(Key.Enter, false);
            Steps(9);
        }
    }

    [Fact]
    public void A_decal_can_be_placed_on_a_wing_and_on_the_boot_below()
    {
        var skin = new CarSkin(CarContent.Car("trackcoupe"), Car, CarMaterial.Paint);
        // Looks straight down on the car at two places: the first ray meets the wing, the second
        // the boot a little further ahead.
        var (wing, place) = Below(-2.15f);
        var (boot, _) = Below(-1.9f);
        Assert.InRange(wing.Y - boot.Y, 0.15f, 0.4f);
        // The same place in the picture belongs to both surfaces. Without a height the wing is
        // found, and with the height of the boot the point on the boot.
        Assert.True(skin.TryFind(place, out var point));
        Assert.InRange(Vector3.Distance(wing, point), 0, 0.01f);
        Assert.True(skin.TryFind(place, out point, boot.Y)); // its frame began on the boot
        Assert.Equal(boot.Y, point.Y, 0.1f);

        (Vector3 Point, Vector2 Place) Below(float z)
        {
            Assert.True(skin.TryHit(new(0, 3, z), -Vector3.UnitY, out var place, out var point, out _));
            return (point, place);
        }
    }

    [Fact]
    public void A_decal_pulled_sideways_grows_wider_and_keeps_its_height()
    {
        Open("Vinyls");
        Steps(80); // the camera arrives: a decal that lands further ahead lies on a bend of the body, and grows otherwise
        var editor = Editor;
        Tap("Square");
        Steps(90); // the camera turns to it
        var before = editor.GetVinylDataAtIndex(0)!;
        Vector2 middle = new(before.position.X, before.position.Y), corner = new(0.1f, -0.1f);

        Point(middle + corner);
        editor.OnScaleButtonDown();
        // The corner moves from 0.1 to 0.2 beside the middle while its height stays, so the pull
        // doubles in width only.
        Point(middle + corner with { X = 0.2f });
        editor.EndGesture();
        var after = editor.GetVinylDataAtIndex(0)!;
        Assert.InRange(after.scale.X / before.scale.X, 1.516f * 0.95f, 1.516f * 1.05f); // gently: 2 to the power of 0.6
        Assert.InRange(after.scale.Y / before.scale.Y, 0.95f, 1.05f);

        void Point(Vector2 place)
        {
            Assert.True(editor.TryFindPoint(place, out var point));
            var seen = Camera.Main!.WorldToViewport(point);
            // On the screen of the camera y grows upwards, and for the mouse it grows downwards,
            // so y is turned round before it is multiplied by the size of the display.
            Devices.ReportMouse(new Vector2(seen.X, 1 - seen.Y) * Display.Size, Vector2.Zero);
            Steps(2);
        }
    }

    [Fact]
    public void The_frame_of_a_decal_follows_its_edge_around_a_wheel_arch()
    {
        // The given function has no point for one corner of the square, as over an arch. The frame
        // must still consist of points on the edge, where the larger of the two coordinates is 1.
        var frame = DecalHandles.FrameOf(static at => at is { X: < -0.3f, Y: > -0.9f } ? null : new(at, 0), Vector3.Zero);
        Assert.All(frame, static point => Assert.Equal(1, MathF.Max(MathF.Abs(point.X), MathF.Abs(point.Y)), 0.001f));
        // If there is no skin at all, the frame falls back to the point that was passed in.
        Assert.Equal(new Vector3(1), DecalHandles.FrameOf(static _ => null, new(1))[0]);
    }

    /// <summary>
    /// One item for each kind of purchase. It must not belong to the player yet, as the test
    /// expects a question after the tap.
    /// </summary>
    static readonly (string Tab, string Item)[] purchases =
    [
        ("Wheels", "Star"), ("Body kit", "Track"), ("Paint", "Pearl"), ("Brakes", "Carbon discs"),
        ("Lights", "Triple bar"), ("Spoiler", "Race wing"), ("Parts", "Twin pipe"), ("Vinyls", "Shark"),
    ];

    [Fact]
    public void A_cancelled_or_failed_purchase_changes_neither_money_nor_items_nor_car()
    {
        string saves = Path.Combine(Folder, "CarConfigs");
        foreach (var (tab, item) in purchases)
        {
            Open(tab);
            string before = Belongings;
            // The first way to fail: the player declines.
            Try("the player goes back", static () => Question.Object.FindInChildren<Button>()!.Press()); // the way back comes first
            int cash = CurrencyManager.Cash;
            Try("the money is gone", () =>
            {
                // The second way: the wallet is emptied while the question is open. The answer
                // then leads to the store, and on the way back the item and its question have to
                // be there again.
                CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, cash, queueServerDelta: false);
                Answer("Buy");
                Assert.Equal((MenuState.Store, false), (Menu.CurrentState, Question.IsShown));
                Menu.GoBack();
                Steps(2);
                Assert.True(Question.IsShown && before != Belongings, $"{item} does not wait on the car while the player is in the store");
                // Gives the money back before the comparison, which covers the wallet as well.
                CurrencyManager.RefundCurrency(CurrencyType.Cash, cash);
                Question.Object.FindInChildren<Button>()!.Press();
            });
            // The third way: the car cannot be saved, so a payment must not remain without the
            // item.
            Directory.Move(saves, saves + " gone");
            Try("the car's save is gone", static () => Answer("Buy"));
            Directory.Move(saves + " gone", saves);

            void Try(string what, Action answer)
            {
                // Each attempt starts with a tap and has to end with the same belongings, so the
                // next one finds the item for sale again.
                Tap(item);
                Steps(2);
                Assert.True(Question.IsShown, $"{item} is not for sale");
                answer();
                Steps(2);
                Assert.True(before == Belongings, $"{item}, {what}:\n{before}\n{Belongings}");
            }
        }
    }

    [Fact]
    public void A_dragged_colour_is_saved_only_when_the_mouse_is_released()
    {
        Open("Paint");
        Steps(20); // a new page takes no clicks yet
        var picker = Workshop.Object.FindInChildren<Tintwell>()!;
        var field = Workshop.Object.FindInChildren<ColorField>()!;
        string file = Directory.GetFiles(Path.Combine(Folder, "CarConfigs"), "*.json").Single();
        // The file as it was before the drag. It has to stay the same byte by byte while the
        // button is held.
        byte[] saved = File.ReadAllBytes(file);
        Devices.ReportMouse(field.Area.ScreenPoint(new(0.3f, 0.4f)), default);
        Devices.ReportMouse(MouseButton.Left, true);
        Steps(2);
        for (int i = 0; i < 5; i++)
        {
            Devices.ReportMouse(field.Area.ScreenPoint(new(0.4f + i * 0.1f, 0.5f)), new(20, 0));
            Steps(1);
            // The car follows the picker in each frame of the drag, although nothing is written
            // yet.
            Assert.Equal(picker.color, Car.GetPaint(0).color);
        }
        // The pointer leaves the field on two sides, so its place has to be limited to the corner.
        Devices.ReportMouse(field.Area.ScreenPoint(new(-0.2f, 1.3f)), new(-20, 20)); // beyond the corner, where white is
        Steps(1);
        Assert.Equal(NetworkColor.White, Car.GetPaint(0).color);
        Assert.Equal(saved, File.ReadAllBytes(file));
        Devices.ReportMouse(MouseButton.Left, false);
        Steps(2);
        Assert.NotEqual(saved, File.ReadAllBytes(file));
        Assert.False(Question.IsShown);
        var chosen = Car.GetPaint(0).color;
        Menu.GoToMainMenu();
        // Leaving the page must not undo a colour that was saved on release.
        Assert.Equal(chosen, Car.GetPaint(0).color);
    }

    [Fact]
    public void A_colour_changed_by_keyboard_is_saved_only_when_the_control_is_released()
    {
        Open("Paint");
        Steps(20);
        var field = Workshop.Object.FindInChildren<ColorField>()!;
        string file = Directory.GetFiles(Path.Combine(Folder, "CarConfigs"), "*.json").Single();
        byte[] saved = File.ReadAllBytes(file);
        // Takes hold of the control as a player would before using the arrow keys. Until it is let
        // go, the changes belong to one gesture.
        field.Grip.Take();
        Devices.ReportKey(Key.Down, true);
        // No frame has passed since the key was reported, so this is still the old colour.
        var before = Car.GetPaint(0).color;
        for (int i = 0; i < 10; i++)
        {
            Steps(2);
            Assert.Equal(saved, File.ReadAllBytes(file));
        }
        Devices.ReportKey(Key.Down, false);
        Assert.NotEqual(before, Car.GetPaint(0).color);
        field.Grip.LetGo(isMeant: true);
        Steps(2);
        Assert.NotEqual(saved, File.ReadAllBytes(file));
    }

    [Fact]
    public void An_invalid_colour_code_does_not_change_the_paint()
    {
        Open("Paint");
        var code = Tool<Tintwell>().Object.FindInChildren<InputField>()!;
        Type("20A0FF");
        // A wrong digit, a wrong length and an empty text must bring back the last valid code. The
        // fourth is that same code, written with its sign.
        foreach (string slip in (string[])["#GG0000", "#12345", "", "#20A0FF"])
        {
            Type(slip);
            // The field shows six digits, while the paint carries two more for its opacity.
            Assert.Equal(("#20A0FF", "#20A0FFFF"), (code.Text, Car.GetPaint(0).color.ToHex()));
        }

        void Type(string text)
        {
            code.BeginWriting();
            code.Text = text;
            code.EndWriting();
            Steps(2);
        }
    }

    [Fact]
    public void A_new_window_decal_is_placed_on_visible_glass()
    {
        Open("Vinyls");
        Steps(90);
        Tool<Choice>().Chosen = 1;
        Steps(90);
        Tap("Square");
        Steps(90);
        var place = Editor.GetVinylDataAtIndex(0)!.position;
        Assert.True(Editor.TryFindPoint(new(place.X, place.Y), out var point));
        var seen = Camera.Main!.WorldToViewport(point);
        // The place belongs to the window layer, and now it also has to be hit from where the
        // camera stands, so no other part covers it.
        Assert.True(Editor.HitTestUVPosition(new(seen.X, seen.Y), out _), "no glass is seen there");
    }

    [Fact]
    public void The_camera_follows_a_moved_decal_without_turning_or_zooming()
    {
        const float Near = 2;
        Open("Vinyls");
        Tap("Square");
        Steps(120);
        // Sets a distance that the camera would not have chosen by itself, so a return to its
        // usual distance would be noticed.
        References.vehicleOrbitMode!.distance = Near;
        Steps(60);
        var editor = Editor;
        var (before, angle) = (Seen(), Camera.Main!.Transform.Forward);
        var handle = editor.Object.FindInChildren<DecalHandles>()!.Move.Area.ScreenPoint(At.Middle);
        Devices.ReportMouse(handle, default);
        Devices.ReportMouse(MouseButton.Left, true);
        Steps(2);
        Devices.ReportMouse(handle + new Vector2(150, 0), new(150, 0));
        Steps(2);
        // During the drag the camera waits, so the decal is seen to move across the screen.
        Assert.InRange(Vector2.Distance(before, Seen()), 0.1f, 0.15f);
        Devices.ReportMouse(MouseButton.Left, false);
        Steps(120);
        // After the release the camera moves along until the decal is seen where it was before.
        // Direction and distance have to stay as they were.
        Assert.InRange(Vector2.Distance(before, Seen()), 0, 0.03f);
        Assert.InRange(Vector3.Dot(angle, Camera.Main!.Transform.Forward), 0.999f, 1.001f);
        Assert.Equal(Near, References.vehicleOrbitMode.distance);

        Vector2 Seen()
        {
            var decal = editor.GetVinylDataAtIndex(0)!;
            Assert.True(editor.TryFindPoint(new(decal.position.X, decal.position.Y), out var point));
            var seen = Camera.Main!.WorldToViewport(point);
            return new(seen.X, seen.Y);
        }
    }

    [Fact]
    public void The_camera_goes_round_a_decal_without_entering_the_car()
    {
        Open("Vinyls");
        Tap("Square");
        Steps(90);
        var body = CarContent.Car("hatch");
        var view = References.vehicleOrbitMode!;
        for (int i = 0; i < 12; i++)
        {
            var car = References.CurrentVehicle.VehicleManager!.Transform;
            // Twelve directions, 30 degrees apart, make a full turn. The distance of 1.2 is short
            // enough to bring the camera into the body at some of them.
            view.FocusOnPointWithDirection(view.target!.TransformPoint(view.targetOffset), Vector3.Transform(Vector3.UnitZ, Maths.Euler(0, i * 30, 0)), 1.2f);
            Steps(120);
            var eye = car.InverseTransformPoint(Camera.Main!.Transform.Position);
            // Clamping to the box of the body leaves a point inside it unchanged, so a difference
            // means that the camera is outside.
            Assert.NotEqual(eye, Vector3.Clamp(eye, body.Low, body.High));
        }
    }

    [Fact]
    public void Suspension_changes_are_previewed_and_kept_only_when_saved()
    {
        var springs = References.CurrentVehicle.CarManager!.carSuspensionManager!;
        var before = Car.SuspensionSettings;
        Menu.GoSuspension();
        Steps(2);
        var panel = PersistentReferenceHolder.Instance!.suspensionPanel!.Get<SuspensionPanelManager>()!;
        Move();
        // The preview acts on the springs alone, and the values of the car stay as they are until
        // they are saved.
        Assert.Equal(before, Car.SuspensionSettings);
        PersistentMenuBackButton.Instance!.HandlePrimaryPressed();
        ConfirmationDialog.Instance!.OnNoClicked();
        Assert.True(panel.HasPreviewChanges); // work is not lost by one key
        PersistentMenuBackButton.Instance.HandlePrimaryPressed();
        // Yes gives up the preview, and the springs return to the settings of the car.
        ConfirmationDialog.Instance.OnYesClicked();
        Steps(2);
        Assert.Equal(before, springs.GetEffectiveSuspensionSettings());

        Menu.GoSuspension();
        Steps(2);
        Move();
        panel.SaveSettings();
        Assert.Equal(springs.GetEffectiveSuspensionSettings(), Car.SuspensionSettings);
        Assert.NotEqual(before, Car.SuspensionSettings);

        var saved = Car.SuspensionSettings;
        Move(0.9f);
        // Takes the car away while the panel is open with an unsaved preview.
        References.SetCurrentVehicle(null);
        var slider = panel.Object.FindInChildren<Slider>()!;
        float was = slider.Value;
        slider.Value = slider.Minimum;
        Assert.Equal(was, slider.Value); // there is no car to change
        Menu.GoBack();
        Steps(2);
        // The preview has to be undone on the springs of this car even though it is no longer the
        // current one.
        Assert.Equal(saved, springs.GetEffectiveSuspensionSettings());

        // Moves the first slider to a part of its range, 0.8 being four fifths of the way up. The
        // check makes sure that this is a change at all.
        void Move(float part = 0.8f)
        {
            var slider = panel.Object.FindInChildren<Slider>()!;
            slider.Value = slider.Minimum + (slider.Maximum - slider.Minimum) * part;
            Assert.NotEqual(Car.SuspensionSettings, springs.GetEffectiveSuspensionSettings());
        }
    }

    [Fact]
    public void The_front_wheels_show_the_steering_angle_while_it_is_changed()
    {
        var wheel = References.CurrentVehicle.CarManager!.axles[0].leftWheel;
        Menu.GoSuspension();
        Steps(2);
        var sliders = new List<Slider>();
        PersistentReferenceHolder.Instance!.suspensionPanel!.FindInChildren(sliders);
        // The sliders are taken by their order on the panel. While this one is moved, the wheels
        // turn to show its effect.
        sliders[3].Value = 45;
        Steps(10);
        Assert.InRange(wheel.SteerAngle, 30, 60);
        sliders[0].Value = -3; // camber
        Steps(10);
        // As soon as another setting is changed, the wheel has to stand straight again.
        Assert.Equal(0, wheel.SteerAngle);
    }

    [Fact]
    public void A_centimetre_of_ride_height_counts_as_a_change()
    {
        SuspensionSettings built = SuspensionSettings.Default, raised = built, nudged = built;
        raised.front.damping.rideHeight += 0.01f;
        nudged.rear.damping.stiffness += 0.005f;
        // A ride height that differs by 0.01 is a change, while a stiffness that differs by 0.005
        // still counts as the same.
        Assert.Equal((false, true), (SliderData.AreAlike(raised, built), SliderData.AreAlike(nudged, built)));
    }

    static T Tool<T>() where T : Component
    {
        var tools = new List<T>();
        Workshop.Object.FindInChildren(tools);
        // Other pages have tools of the same type, so the first one that is active and enabled is
        // taken. That is why a test opens the page before it asks for a tool.
        return tools.First(static tool => tool.IsActiveAndEnabled);
    }

    /// <summary>
    /// How many of this finish lie in the inventory; one that is on the car is not counted.
    /// </summary>
    static int Spare(MaterialType finish) => InventoryService.GetCount(PaintPanelController.GetStoreForMaterial(finish));

    [Fact]
    public void A_bought_finish_counts_as_one_item_on_any_set_of_rims()
    {
        Open("Paint");
        Tool<Tintwell>().SetSelectedCategory(1, silent: false);
        var panel = Tool<PaintPanelController>();
        var rims = References.CurrentVehicle.CarManager!.carPaintManager;
        int front = rims.GetGroupIndexForType(RendererGroupType.Rim), rear = rims.GetGroupIndexForType(RendererGroupType.Rim, variant: 1);
        int cash = CurrencyManager.Cash;

        // One purchase covers both axles and is the only one in this test.
        Paint(RimApplicationMode.Both, MaterialType.Chrome, pays: 35000);
        Paint(RimApplicationMode.Rear, MaterialType.Gloss);
        Assert.Equal(0, Spare(MaterialType.Chrome)); // the front ones wear it
        Assert.Contains(PaintPanelController.GetStoreForMaterial(MaterialType.Chrome), InventoryPanelManager.FindFitted(Car.ownedCarKey)); // so it is not lost
        Paint(RimApplicationMode.Front, MaterialType.Gloss);
        // Neither axle wears it any longer, so the finish is back in the inventory, once and not
        // twice.
        Assert.Equal(1, Spare(MaterialType.Chrome));
        Paint(RimApplicationMode.Rear, MaterialType.Chrome);
        // The second axle uses the finish that the first already wears, so nothing is asked and
        // the count does not fall below 0.
        Paint(RimApplicationMode.Front, MaterialType.Chrome);
        Assert.Equal(0, Spare(MaterialType.Chrome));
        Paint(RimApplicationMode.Front, MaterialType.Gloss);
        panel.SetRimPaintMode(RimApplicationMode.Both);
        panel.SetRimPaintMode(RimApplicationMode.Front); // a player who only passes "Both" keeps the rear ones as they are
        Assert.Equal(MaterialType.Chrome, Car.GetPaint(rear).material);
        panel.SetRimPaintMode(RimApplicationMode.Both);
        Answer("Apply");
        Steps(2);
        // Once "Both" is confirmed, the rear rims take over the gloss of the front ones, and the
        // finish is free again.
        Assert.Equal((MaterialType.Gloss, MaterialType.Gloss, 1), (Car.GetPaint(front).material, Car.GetPaint(rear).material, Spare(MaterialType.Chrome)));

        void Paint(RimApplicationMode where, MaterialType finish, int pays = 0)
        {
            panel.SetRimPaintMode(where);
            panel.OnMaterialChanged(finish);
            if (pays > 0) Answer("Buy");
            Steps(2);
            Assert.False(Question.IsShown, $"{finish} on {where} is asked about");
            // The expected cash is lowered by the price within the comparison, so it stays correct
            // for the calls that follow.
            Assert.Equal(cash -= pays, CurrencyManager.Cash);
        }
    }

    [Fact]
    public void A_pattern_won_while_it_is_being_tried_is_not_duplicated()
    {
        var textures = References.PaintTextureDatabase!.GetTexturesForGroup(RendererGroupType.Paint);
        var forged = textures.Find(static texture => texture.displayName == "Forged carbon")!;
        Open("Paint");
        var cards = new List<TexturePresetItem>();
        Workshop.Object.FindInChildren(cards);
        // The first card stands for no pattern, so the cards are one ahead of the list of
        // textures.
        cards[textures.IndexOf(forged) + 1].button.Press();
        Answer("Crates");
        // The pattern arrives in the inventory while its preview is still on the car. On the way
        // back it has to be used for that preview, which leaves a count of 0.
        InventoryService.Add(forged, 1);
        Menu.GoBack();
        Steps(2);
        Assert.Equal((false, forged.id, 0), (Question.IsShown, Car.GetPaint(0).customMaterialId, InventoryService.GetCount(forged)));
    }

    [Fact]
    public void Removing_a_pattern_that_was_only_tried_restores_the_paint_colour()
    {
        var textures = References.PaintTextureDatabase!.GetTexturesForGroup(RendererGroupType.Paint);
        Open("Paint");
        var cards = new List<TexturePresetItem>();
        Workshop.Object.FindInChildren(cards);
        var (blue, olive) = (Car.GetPaint(0).color, textures.Find(static texture => texture.displayName == "Camouflage")!.defaultColor);

        Assert.Equal(olive, After("Camouflage"));
        // Stripes bring no colour of their own here, so the blue must come back and not the olive
        // of the pattern tried before.
        Assert.Equal(blue, After("Stripes"));
        After("Camouflage");
        Assert.Equal(blue, After(""));
        After("Camouflage");
        Answer("Buy");
        Assert.Equal(olive, After("")); // paid with the pattern, and owned from then on

        NetworkColor After(string pattern)
        {
            // For an empty name no texture is found, so -1 + 1 = 0 picks the first card, which
            // takes the pattern off.
            cards[textures.FindIndex(texture => texture.displayName == pattern) + 1].button.Press();
            Steps(2);
            return Car.GetPaint(0).color;
        }
    }

    [Fact]
    public void A_spoiler_still_follows_the_body_colour_after_a_finish_was_only_tried_on_it()
    {
        UserDetails.Instance!.Data.SavedColors = ["#FF2010FF"];
        Open("Spoiler");
        Tap("Sport wing");
        Answer("Buy");
        Open("Paint");
        Tool<Tintwell>().SetSelectedCategory(3, silent: false);
        var panel = Tool<PaintPanelController>();
        int spoiler = panel.CurrentPaintIndex;
        panel.OnMaterialChanged(MaterialType.Chrome);
        // Going to another category gives up the finish that was not paid. The spoiler then has to
        // take the new body colour like before, with its gloss.
        Tool<Tintwell>().SetSelectedCategory(0, silent: false);
        Tool<Tintwell>().OnPresetClicked(0);
        Assert.Equal((new NetworkColor("#FF2010FF"), MaterialType.Gloss), (Car.GetPaint(spoiler).color, Car.GetPaint(spoiler).material));
    }

    [Fact]
    public void The_sale_price_of_a_car_includes_its_paint()
    {
        int unpainted = Offer();
        Open("Paint");
        Tool<PaintPanelController>().OnMaterialChanged(MaterialType.Chrome);
        Answer("Buy");
        Assert.Equal((15400, 39900), (unpainted, Offer())); // 70 % of 22,000, and of 35,000 more

        static int Offer() => MarketplaceService.GetFairPrice(References.CurrentVehicle.VehicleManager!).amount;
    }

    [Fact]
    public void A_chosen_colour_stays_while_lights_are_compared_but_is_not_free_for_owned_ones()
    {
        UserDetails.Instance!.Data.SavedColors = ["#FF2010FF", "#10FF20FF"];
        Open("Lights");
        Tool<SelectionPanelController>().SetSelection(2, silent: false);
        Tap("Side neon");
        Steps(2);
        Tool<Tintwell>().OnPresetClicked(0);
        // The colour was chosen for another light, and it has to come along to this one, as it is
        // paid together with it.
        Tap("Full neon");
        Answer("Buy");
        Assert.Equal("#FF2010FF", new NetworkColor(Car.NeonLightColor).ToHex());
        Tap("Wheel neon");
        Steps(2);
        Tool<Tintwell>().OnPresetClicked(1);
        // The green was chosen on a light that was not bought. The owned one has to show the red
        // with which it was paid, also after a detour over no neon at all.
        foreach (string free in (string[])["Full neon", "No Neon", "Full neon"])
        {
            Tap(free);
            Assert.Equal("#FF2010FF", new NetworkColor(Car.NeonLightColor).ToHex());
        }
    }

    [Theory]
    [InlineData(0, "Triple bar", 2600, 260)]
    [InlineData(2, "Full neon", 3800, 380)]
    public void Recolouring_a_light_that_was_just_bought_costs_extra(int type, string light, int price, int recolour)
    {
        UserDetails.Instance!.Data.SavedColors = ["#FF2010FF"];
        int cash = CurrencyManager.Cash;
        Open("Lights");
        Tool<SelectionPanelController>().SetSelection(type, silent: false);
        Tap(light);
        Answer("Buy");
        Assert.Equal(cash - price, CurrencyManager.Cash);
        Steps(2);
        Tool<Tintwell>().OnPresetClicked(0);
        // The light is already owned, so the new colour alone has to bring up a question.
        Assert.True(Question.IsShown);
        Answer("Buy");
        Assert.Equal(cash - price - recolour, CurrencyManager.Cash);
        string worn = Color();
        Restart();
        Until(() => Car != null && Car.ownedCarKey.Length > 0, "the car");
        // The colour that was paid is still there after the restart.
        Assert.Equal(("#FF2010FF", worn), (Color(), Color()));

        string Color() => new NetworkColor(type == 0 ? Car.StrobeLightColor : Car.NeonLightColor).ToHex();
    }

    [Fact]
    public void A_paid_decal_is_kept_while_another_is_tried_in_its_place()
    {
        Open("Vinyls");
        Tap("Shark");
        Steps(2);
        var red = new Vector4(1, 0, 0, 1);
        Editor.EditSelected(decal => decal.color = red);
        Answer("Buy");
        Editor.SelectVinylAtIndex(0);
        Tap("Fox"); // in its place, only to look at
        // The decal tried in its place takes over the colour of the paid one, but it is not paid
        // itself.
        Assert.Equal(red, Editor.GetVinylDataAtIndex(0)!.color);
        Assert.False(Editor.IsVinylCommittedAt(0));
        Tap("Shark");
        Assert.True(Editor.IsVinylCommittedAt(0)); // otherwise it would be paid again
        Tap("Fox");
        // Fox stays unpaid in the place of Shark and is no longer selected, so Star becomes a
        // decal of its own.
        Editor.ClearSelection();
        Tap("Star");
        Steps(2);
        Answer("Buy");
        Restart();
        Until(() => Car != null && Car.ownedCarKey.Length > 0, "the car");
        // Buying Star must not save Fox in passing: the car keeps the Shark that was paid.
        Assert.Equal(["Shark", "Star"], Car.Vinyls.Select(static decal => References.VinylDatabase!.GetVinylByNetId(decal!.netId)!.store!.displayName));
    }

    [Fact]
    public void A_chosen_plate_design_is_saved_at_once()
    {
        Open("Plate");
        Editor.EditSelected(static decal => decal.text = "TEAM 1");
        Editor.Remember();
        var designs = Tool<Choice>();
        designs.Chosen = (designs.Chosen + 3) % designs.Options.Count;
        Steps(2);
        Editor.SelectVinylAtIndex(0);
        // The text was not saved before the design was chosen, and it is kept together with it.
        Assert.Equal(("TEAM 1", null), (Car.LicensePlateVinyls[0]!.text, Workshop.QuestionBeforeBack)); // nothing is left to keep
        int chosen = Car.LicensePlateTemplateId;
        // The entry in the list is not the id itself, so it is translated through the same data
        // that fills the list.
        Assert.Equal(VinylSceneController.GetPlateTemplateDropdownData()[designs.Chosen].Id, chosen);
        Menu.GoToMainMenu();
        Restart();
        Until(() => Car != null && Car.ownedCarKey.Length > 0, "the car");
        Assert.Equal(chosen, Car.LicensePlateTemplateId);
    }

    [Fact]
    public void A_new_shape_on_a_plate_lies_under_its_letters()
    {
        Open("Plate");
        Tap("Square");
        // The shape becomes the lowest layer and the text stays above it, so the plate can still
        // be read.
        Assert.Equal([false, true], Enumerable.Range(0, Editor.GetVinylCount()).Select(static layer => Editor.GetVinylDataAtIndex(layer)!.isText));
    }

    [Fact]
    public void Previews_are_reverted_when_their_page_is_left()
    {
        Open("Paint");
        Tool<Tintwell>().SetSelectedCategory(1, silent: false);
        var rims = References.CurrentVehicle.CarManager!.carRimManager;
        Tool<PaintPanelController>().SetRimPaintMode(RimApplicationMode.Left);
        Steps(2);
        // The preview has to reach both the values of the car and the rims that show them.
        Assert.Equal((1, CarRimManager.RimPaintAxis.LeftRight), (Car.RimPaintAxis, rims.GetRimPaintAxis()));
        Tool<Tintwell>().SetSelectedCategory(0, silent: false);
        Steps(2);
        Assert.Equal((0, CarRimManager.RimPaintAxis.FrontRear), (Car.RimPaintAxis, rims.GetRimPaintAxis()));

        Open("Lights");
        Tool<SelectionPanelController>().SetSelection(2, silent: false);
        Tap("Full neon");
        Answer("Buy");
        Steps(2);
        var before = Car.NeonLightColor;
        // Sets the colour without releasing the control, so it is a preview that nothing has
        // confirmed.
        Tool<Tintwell>().color = new("#FF2010FF"); // while it is being dragged
        Assert.NotEqual(before, Car.NeonLightColor);
        Open("Brakes");
        Assert.Equal(before, Car.NeonLightColor);
    }

    [Fact]
    public void Leaving_the_workshop_keeps_the_uploaded_picture_of_a_new_livery()
    {
        Open("Vinyls");
        Tap("Shark");
        Steps(2);
        Answer("Buy");
        Car.VinylTextureId = "a1b2c3d4"; // the server has its picture now
        // An unpaid decal is on the car when the player leaves, so the looks have to be reverted.
        // The id belongs to the paid decals and must survive that.
        Tap("Star");
        Steps(2);
        Menu.GoToMainMenu();
        Steps(2);
        Assert.Equal(("a1b2c3d4", 1), (Car.VinylTextureId, Car.Vinyls.Length));
    }

    [Fact]
    public void A_saved_transparent_colour_is_opaque_on_a_decal()
    {
        UserDetails.Instance!.Data.SavedColors = ["#FF201033"];
        Open("Vinyls");
        Tap("Square");
        Steps(2);
        Tool<Tintwell>().OnPresetClicked(0);
        // The last two digits change from 33 to FF: the colour is taken over, its transparency is
        // not.
        Assert.Equal("#FF2010FF", new NetworkColor(Editor.GetVinylDataAtIndex(0)!.color).ToHex());
    }

    [Fact]
    public void A_decal_whose_removal_cannot_be_saved_stays_on_the_car()
    {
        Open("Vinyls");
        Tap("Shark");
        Steps(2);
        Answer("Buy");
        Editor.SelectVinylAtIndex(0);
        Steps(2);
        string saves = Path.Combine(Folder, "CarConfigs");
        // The removal cannot be written now, so both the car and the editor have to keep the
        // decal.
        Directory.Move(saves, saves + " gone");
        TakeOff();
        Steps(2);
        Assert.Equal((1, 1), (Car.Vinyls.Length, Editor.GetVinylCount()));
        Directory.Move(saves + " gone", saves);
        Editor.SelectVinylAtIndex(0);
        Steps(2);
        TakeOff();
        Assert.Equal((0, 0, false), (Car.Vinyls.Length, Editor.GetVinylCount(), Editor.CanUndo)); // undoing it would be visible, but gone after a restart

        static void TakeOff()
        {
            Question.Object.FindInChildren<Button>()!.Press();
            Steps(2);
            // The first press must do no more than ask; the decal goes once the answer is yes.
            Assert.Single(Car.Vinyls); // it cost money, and one tap may mean a whole group
            ConfirmationDialog.Instance!.OnYesClicked();
        }
    }

    [Fact]
    public void A_new_window_decal_is_not_placed_on_the_pillar_between_two_panes()
    {
        Open("Vinyls");
        Steps(90);
        Tap("Circle");
        Steps(180);
        Answer("Buy");
        Steps(180); // the whole car is seen again
        var choices = new List<Choice>();
        Workshop.Object.FindInChildren(choices);
        choices.Single(static choice => choice.Object.IsActive && choice.Options.Contains("Windows")).Chosen = 1;
        Steps(180);
        Tap("Circle");
        var place = Editor.GetVinylDataAtIndex(0)!.position;
        // The point is found only where the window layer has glass.
        Assert.True(Editor.TryFindPoint(new(place.X, place.Y), out _)); // otherwise the player would pay for a decal that nobody sees
    }

    [Fact]
    public void A_new_decal_fits_on_the_side_and_replaces_none_of_a_selected_group()
    {
        Open("Vinyls");
        Steps(90);
        Tap("Circle");
        Steps(2);
        var decal = Editor.GetVinylDataAtIndex(0)!;
        // Half the height of the decal with 0.08 added, measured up and down from its middle.
        float reach = decal.scale.Y / 2 + 0.08f; // with some skin around it
        Vector2 low = new(decal.position.X, decal.position.Y - reach), high = new(decal.position.X, decal.position.Y + reach);
        Assert.Equal(Editor.SideOf(high), Editor.SideOf(low)); // otherwise it would hang over the sill
        Answer("Buy");
        Tap("Star");
        Steps(2);
        Answer("Buy");
        // Two toggles select both paid decals as a group. The new one must then be added as layer
        // 2 and be the only one selected.
        Editor.ToggleGroupSelection(0);
        Editor.ToggleGroupSelection(1);
        Tap("Square");
        Assert.Equal((3, 2), (Editor.GetVinylCount(), Assert.Single(Editor.SelectedIndices)));
    }

    [Fact]
    public void When_the_car_is_sold_meanwhile_the_workshop_continues_with_the_next_one()
    {
        Assert.True(CarRegistryHolder.TryGetCarById("coupe", out var model));
        string sold = Car.ownedCarKey, next = CarOwnershipManager.AcquireCar(model);
        Open("Wheels");
        Tap("Aero"); // not paid
        // Takes the car away from the player while an unpaid rim is on it, and saving the user's
        // details makes the game notice.
        CarOwnershipManager.AbandonMintedOwnedCarDocument(sold);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        Until(() => Car != null && Car.ownedCarKey == next, "the other car");
        Steps(2);
        Assert.False(Question.IsShown);
        int stock = Car.FrontWheel.rimId, cash = CurrencyManager.Cash;
        Open("Wheels");
        Tap("Aero");
        Question.Object.FindInChildren<Button>()!.Press();
        // Declining has to bring back the rim of this car, and nothing remembered from the one
        // that was sold.
        Assert.Equal(stock, Car.FrontWheel.rimId);
        Tap("Star");
        Answer("Buy");
        // Reads the file of the new car, so a purchase that was written to the old key would be
        // noticed.
        Assert.Equal((cash - 5200, 3), (CurrencyManager.Cash, CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(next))!.visual!.frontWheel.rimId));
    }

    /// <summary>The other device's choice arrives while the player is working on the car.</summary>
    [Fact]
    public void The_workshop_adopts_changes_made_on_another_device()
    {
        int stock = Car.FrontWheel.rimId;
        Open("Wheels");
        Tap("Star"); // not paid
        // The fuel is this device's own news and is saved here, while the copy from the other
        // device brings a new spoiler.
        Car.CachedFuelLiters = 7;
        Car.SaveFuelStateOnly();
        ChooseElsewhere(static car =>
        {
            car.carValues.visual!.spoilerId = 3;
            car.NoteChosenLooks();
        });
        Assert.False(Question.IsShown);
        Menu.GoBack();
        // The spoiler is taken over, the unpaid rim is gone, and the fuel noted here is still 7.
        Assert.Equal((3, stock, 7), (Car.SpoilerId, Car.FrontWheel.rimId, Car.CachedFuelLiters));

        Menu.GoUpgrade();
        ChooseElsewhere(static car =>
        {
            car.upgrades.AddPurchasedTier(UpgradePartType.Turbo, 1);
            car.NoteChosenBuild();
        });
        var upgrades = PersistentReferenceHolder.Instance!.upgradePanel!.Get<UpgradePanelManager>()!;
        // The purchase that follows is made after the turbo has arrived, and must not write back
        // an older list of upgrades without it.
        upgrades.OnCategorySelected(References.UpgradeDatabase!.allUpgrades.FindIndex(static part => part!.partType == UpgradePartType.Brakes));
        upgrades.BuyUpgrade(1);
        var bought = Saved().upgrades;
        Assert.True(bought.HasPurchasedTier(UpgradePartType.Turbo, 1) && bought.HasPurchasedTier(UpgradePartType.Brakes, 1));

        Menu.GoSuspension();
        var slider = PersistentReferenceHolder.Instance.suspensionPanel!.FindInChildren<Slider>()!;
        slider.Value = slider.Maximum;
        ChooseElsewhere(static car =>
        {
            car.carValues.visual!.spoilerId = 4;
            car.NoteChosenLooks();
        });
        // The preview on the springs is dropped, so they agree with the settings of the car again.
        Assert.Equal(Car.SuspensionSettings, References.CurrentVehicle.CarManager!.carSuspensionManager!.GetEffectiveSuspensionSettings());

        static CarSaveFileData Saved() => CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(Car.ownedCarKey))!;

        static void ChooseElsewhere(Action<CarSaveFileData> choose)
        {
            // Starts from the file as it is now, changes that copy and hands it in as the version
            // of the other device. The answer of Follow tells the live car what kind of news it
            // is.
            var other = Saved();
            choose(other);
            // Only the car values are handed on, so the upgrades have to be put into them first.
            other.carValues.upgrades = other.upgrades;
            Car.TakeNews(CarJsonHandler.Follow(Car.ownedCarKey, other.carValues));
            Steps(2);
        }
    }
}
