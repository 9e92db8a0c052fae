/*
 * Buys parts through the upgrade screen and then compares the car's save with what should have
 * been bought, fitted or kept. Most tests start a whole game as a rich player, enter the screen
 * with Open, buy with Buy or with reported mouse and key input, and read the result through Saved.
 * The selected owned car key ties these together: it decides which save Saved reads. Two tests
 * work on the saves themselves, one by mending old documents and one by restoring a deleted file.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Saves;
using Kestrava.Game.Social;
using Kestrava.Game.Tests.Menus;

namespace Kestrava.Game.Tests.Garage;

/// <summary>Buying parts on the upgrade screen.</summary>
public sealed class UpgradeTests : WholeGame
{
    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;
    static UpgradePanelManager Screen => PersistentReferenceHolder.Instance!.upgradePanel!.Get<UpgradePanelManager>()!;
    /// <summary>
    /// Evaluated at each use for the key selected at that moment, so it follows the player to
    /// another car and must be read before a save is deleted.
    /// </summary>
    static CarSaveFileData Saved => CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(UserDetails.Instance!.SelectedOwnedCarKey!))!;

    /// <summary>
    /// Passing through the main menu makes each call enter the upgrade screen anew, even if it is
    /// open already.
    /// </summary>
    static void Open()
    {
        Menu.GoToMainMenu();
        Menu.GoUpgrade();
        Steps(2);
    }

    /// <summary>
    /// The category must be selected first, because BuyUpgrade is told just the step and not the
    /// part.
    /// </summary>
    static void Buy(UpgradePartType part, int step)
    {
        Screen.OnCategorySelected((int)part);
        Screen.BuyUpgrade(step);
    }

    [Fact]
    public void Buying_other_parts_keeps_the_drivetrain_and_differential_of_a_car()
    {
        StartGameAsRichPlayer("hatch");
        CurrencyManager.AddCurrency(CurrencyType.Cash, 5_000_000);
        foreach (var car in CarRegistryHolder.GetCarList())
        {
            string key = CarOwnershipManager.AcquireCar(car);
            Assert.NotEqual(SpawnCarResult.Failed, MenuVehicleManager.Instance!.SpawnCarByOwnedKey(key));
            // Spawning takes some frames, and until then there may be no car or still the previous
            // one. Hence the null check and the comparison of keys.
            Until(() => References.CurrentVehicle.CarValuesManager is var values && values != null && values.ownedCarKey == key, car!.carName);
            // The expected numbers come from the car's catalogue entry and not from its save, so a
            // save that was wrong from the beginning is noticed too.
            var built = (car!.differential, car.driveTrain);
            foreach (var part in (UpgradePartType[])[UpgradePartType.Tires, UpgradePartType.Brakes, UpgradePartType.WeightReduction])
            {
                Open();
                Buy(part, 1);
                var fitted = (Saved.carValues.differential, Saved.carValues.driveTrain);
                Assert.Equal((car.carId, built, 1), (car.carId, fitted, Saved.upgrades.GetEquippedTier(part)));
            }

            // another drive, chosen and kept
            int drive = car.driveTrain == 2 ? 1 : 2, step = drive + 1;
            // Step and drive number differ by one. A car with driveTrain 2 gets drive 1 by step 2,
            // while one with 0 or 1 gets drive 2 by step 3. Downforce is then bought to see
            // whether an unrelated purchase undoes the choice.
            Open();
            Buy(UpgradePartType.Drivetrain, step);
            Open();
            Buy(UpgradePartType.Downforce, 1);
            Assert.Equal((car.carId, drive, step, car.differential), (car.carId, Saved.carValues.driveTrain,
                Saved.upgrades.GetEquippedTier(UpgradePartType.Drivetrain), Saved.carValues.differential));
            // The two are the stock step 0 and the step just bought.
            Assert.Equal(2, Saved.upgrades.partUpgrades![(int)UpgradePartType.Drivetrain]!.purchasedTiers!.Count);
            Open();
            Screen.OnCategorySelected((int)UpgradePartType.Drivetrain);
            // Going back to step 0 buys nothing, but must restore both numbers the car was built
            // with.
            Screen.EquipUpgrade(0);
            Assert.Equal((car.carId, built), (car.carId, (Saved.carValues.differential, Saved.carValues.driveTrain)));
        }
    }

    [Fact]
    public void A_double_click_buys_only_one_upgrade_step()
    {
        StartGameAsRichPlayer("hatch");
        Open();
        Screen.OnCategorySelected((int)UpgradePartType.Brakes);
        Steps(60); // the strip has come in
        // One click takes four steps, so the second follows at once and must not buy step 2. After
        // 30 more steps a click counts again.
        Click();
        Click();
        Assert.Equal(1, Saved.upgrades.GetEquippedTier(UpgradePartType.Brakes));
        Steps(30);
        Click();
        Assert.Equal(2, Saved.upgrades.GetEquippedTier(UpgradePartType.Brakes));

        static void Click()
        {
            var buttons = new List<ButtonLook>();
            PersistentReferenceHolder.ConfirmationPanel.Object.FindInChildren(buttons);
            // The button is looked up anew for each click, and Last throws if no active "Buy" is
            // left. The second click therefore does land on a button.
            Devices.ReportMouse(buttons.Last(static button => button.Object.IsActive && button.Label == "Buy").Area.ScreenPoint(At.Middle), Vector2.Zero);
            Devices.ReportMouse(MouseButton.Left, true);
            Steps(2);
            Devices.ReportMouse(MouseButton.Left, false);
            Steps(2);
        }
    }

    [Fact]
    public void After_buying_the_best_part_the_next_offer_is_not_a_lesser_one()
    {
        StartGameAsRichPlayer("hatch");
        Open();
        foreach (var (part, best) in new[] { (UpgradePartType.Differential, 3), (UpgradePartType.Drivetrain, 3) })
        {
            Buy(part, best);
            Steps(60);
            // F takes up whatever the screen offers after the purchase. If that were a lesser
            // part, the equipped step would drop below 3.
            Devices.ReportKey(Key.F, true);
            Steps(2);
            Devices.ReportKey(Key.F, false);
            Steps(2);
            Assert.Equal(best, Saved.upgrades.GetEquippedTier(part));
        }
    }

    [Fact]
    public void A_player_whose_car_is_sold_while_upgrading_continues_with_the_next_car()
    {
        StartGameAsRichPlayer("hatch");
        string sold = UserDetails.Instance!.SelectedOwnedCarKey!, kept = CarOwnershipManager.AcquireCar(CarRegistryHolder.GetCarList()[0]);
        // The order matters: the car to be sold comes last, so it is the selected one when the
        // notification arrives. Different parts on the two cars make them distinguishable
        // afterwards.
        foreach (var (key, part) in new[] { (kept, UpgradePartType.Tires), (sold, UpgradePartType.Brakes) })
        {
            UserDetails.Instance.SelectedOwnedCarKey = key;
            MenuVehicleManager.Instance!.SpawnCarByOwnedKey(key);
            WaitFor(key);
            Open();
            Buy(part, 1);
        }
        // CarName carries the owned car key here, not a name for display.
        NotificationManager.Instance!.ProcessNotification(new() { Type = "car_sold", Payload = new APIManager.CarSoldPayload { CarName = sold, Price = 1 } });
        WaitFor(kept);
        // Open is not called again, since the screen that stayed open must now serve the remaining
        // car.
        Buy(UpgradePartType.WeightReduction, 1);
        // Tires 1 shows that the kept car is selected, brakes 0 that the sold car's part did not
        // come along, and weight reduction 1 that the new purchase went to the kept car.
        Assert.Equal((1, 0, 1), (Saved.upgrades.GetEquippedTier(UpgradePartType.Tires), Saved.upgrades.GetEquippedTier(UpgradePartType.Brakes),
            Saved.upgrades.GetEquippedTier(UpgradePartType.WeightReduction)));

        static void WaitFor(string key) =>
            Until(() => References.CurrentVehicle.CarValuesManager is var values && values != null && values.ownedCarKey == key, key);
    }

    /// <summary>
    /// Differential and drivetrain in an old save: the steps that were bought, in this order, and the number of the car.
    /// Then what is kept, and the mended number.
    /// </summary>
    static readonly (string Car, UpgradePartType Part, int[] Bought, int Number, int[] Kept, int Mended)[] misfitted =
    [
        ("pickup", UpgradePartType.Drivetrain, [0, 1], 0, [0], 1),
        ("pickup", UpgradePartType.Differential, [0, 2], 3, [0], 2),
        ("suv", UpgradePartType.Drivetrain, [0, 2], 1, [0], 2),
        ("supercar", UpgradePartType.Differential, [0, 5], 5, [0], 5),
        ("pickup", UpgradePartType.Drivetrain, [0, 1, 3], 2, [0, 3], 2), // all-wheel drive can only have been bought
        ("pickup", UpgradePartType.Differential, [0, 2, 3], 4, [0, 3], 4), // unclear, so it stays
        ("hatch", UpgradePartType.Drivetrain, [0, 2], 1, [0, 2], 1),
    ];

    [Fact]
    public void Unpaid_parts_in_old_saves_are_reset_to_the_stock_parts()
    {
        StartGameAsRichPlayer("hatch");
        // In the first row a pickup has drivetrain steps 0 and 1 bought but drive number 0.
        // Reading must drop step 1, equip step 0 and set the number to 1.
        foreach (var (car, part, bought, number, kept, mended) in misfitted)
        {
            Assert.True(CarRegistryHolder.TryGetCarById(car, out var model));
            string key = CarJsonHandler.BuildOwnedCarKey(car, CarJsonHandler.CreateInstanceId());
            var document = new CarSaveFileData { ownedCarKey = key, carValues = model.ToCarValuesData() };
            document.upgrades.partUpgrades![(int)part] = new() { equippedTier = bought[^1], purchasedTiers = [.. bought] };
            if (part == UpgradePartType.Drivetrain) document.carValues.driveTrain = number;
            else document.carValues.differential = number;
            // Without its edition mark the document passes for an old save. The text must match
            // what the serializer writes, or the Replace changes nothing.
            string old = CarJsonHandler.SerializeWrapper(document).Replace(",\"edition\":1", "");

            for (int start = 0; start < 2; start++) // once mended it stays so
            {
                var read = CarJsonHandler.DeserializeWrapper(old)!;
                var fitted = read.upgrades.partUpgrades![(int)part]!;
                int now = part == UpgradePartType.Drivetrain ? read.carValues.driveTrain : read.carValues.differential;
                Assert.Equal((car, mended, kept[^1]), (car, now, fitted.equippedTier));
                Assert.Equal(kept, fitted.purchasedTiers!);
                // The second round reads the mended document as it was written back, and must find
                // nothing more to change.
                old = CarJsonHandler.SerializeWrapper(read);
            }
        }
    }

    [Fact]
    public void Upgrades_are_restored_when_the_server_copy_has_no_parts_list()
    {
        StartGameAsRichPlayer("coupe");
        // Tires appear twice to reach step 2 by way of step 1, so that a list with several bought
        // steps has to be restored.
        foreach (var part in (UpgradePartType[])[UpgradePartType.Tires, UpgradePartType.Tires, UpgradePartType.Differential])
        {
            Open();
            Buy(part, Saved.upgrades.GetEquippedTier(part) + 1);
        }
        string[] bought = Parts();
        // Taken before the file is deleted. The call below gets these values alone and no list of
        // parts.
        var values = Saved.carValues;
        CarJsonHandler.DeleteCarFile(UserDetails.Instance!.SelectedOwnedCarKey!);
        Assert.True(CarJsonHandler.TryReplaceCarValuesFromServer(UserDetails.Instance.SelectedOwnedCarKey!, values));
        Assert.Equal(bought, Parts());

        string[] Parts() => [.. Saved.upgrades.partUpgrades!.Select(static part => $"{part!.equippedTier} of {string.Join(' ', part.purchasedTiers!)}")];
    }
}
