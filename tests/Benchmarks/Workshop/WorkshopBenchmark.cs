/*
 * Runs the game without a window and reports how much work the workshop menu causes. Run saves
 * into a temporary folder, starts with a car already owned, opens the customize panel and walks
 * through three categories, measuring taps in two and the opening and scrolling of a list in the
 * third. Steps drives the game loop by hand on the calling thread, and Worked reads the running
 * total in Measure.Worked before and after an action, so an action must step the frames whose cost
 * it wants counted.
 */
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Interface;
using Kestrava.Game;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus;
using Kestrava.Game.Saves;
using Kestrava.Game.Workshop;
using Kestrava.Game.Workshop.Panels;

namespace Kestrava.Benchmarks.Workshop;

/// <summary>What the menu's workshop costs without drawing: parts tapped one after the other, and its longest list pulled from end to end.</summary>
static class WorkshopBenchmark
{
    const float Frame = 1f / 60;

    public static void Run()
    {
        Storage.DataFolder = Directory.CreateTempSubdirectory("kestrava").FullName;
        StartWithCar("hatch");
        MenuTransitionManager.Instance!.GoCustomize();
        Steps(60);
        var workshop = PersistentReferenceHolder.Instance!.customizePanel!.Get<CustomizePanelManager>()!;
        var list = workshop.Object.FindInChildren<CustomizationPartsManager>()!;

        workshop.SelectCategory((int)CustomizationCategoryType.Wheel);
        Steps(60);
        MeasureTaps("rims", list);
        workshop.SelectCategory((int)CustomizationCategoryType.BodyKit);
        Steps(60);
        MeasureTaps("bumpers", list);

        workshop.SelectCategory((int)CustomizationCategoryType.CarParts);
        Thread.Sleep(600); // players take at least as long to get there
        var places = new List<PlaceLook>();
        workshop.Object.FindInChildren<CarPartsPanelController>()!.Object.FindInChildren(places);
        Measure.Tell("opening the list of flags", Worked(() =>
        {
            // The last place found is pressed, so the panel must hold at least one. The two frames
            // belong to the measurement because the press alone does not cover what the list does
            // in the frames after it.
            places[^1].Object.FindInChildren<Button>()!.Press();
            Steps(2);
        }), "ms", 100);
        Steps(60);
        MeasureScrolling(list.scrollRect);
        GameLoop.Quit();
        Directory.Delete(Storage.DataFolder, recursive: true);
    }

    /// <summary>
    /// Starts the game twice: the first start provides the user details to fill in and save, the
    /// second comes up with them. It returns only once the current vehicle has a non-empty key, so
    /// callers can open the workshop at once.
    /// </summary>
    internal static void StartWithCar(string id)
    {
        Start();
        UserDetails.Instance!.IntroFlowStep = IntroFlowStep.Complete;
        UserDetails.Instance.Progress.Xp = 100_000_000;
        CurrencyManager.AddCurrency(CurrencyType.Cash, 1_000_000);
        if (CarRegistryHolder.TryGetCarById(id, out var model)) CarOwnershipManager.AcquireCar(model);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        GameLoop.Quit();
        Start();
        while (References.CurrentVehicle.CarValuesManager is not { ownedCarKey.Length: > 0 }) Steps(1);
    }

    static void Start()
    {
        GameLoop.Begin();
        GameStart.Begin();
        while (!MainMenuStartupGate.IsReady) Steps(1);
    }

    /// <summary>From the tap to the end of the frame in which the part is on the car.</summary>
    static void MeasureTaps(string what, CustomizationPartsManager list)
    {
        var cards = new List<CustomizationListItemUI>();
        list.Object.FindInChildren(cards);
        // The query runs lazily, so the cards are pressed one after the other while ToList
        // collects the times. At least one card must be active, or Max throws.
        var times = cards.Where(static card => card.Object.IsActive).Select(static card => Worked(() =>
        {
            card.Object.Get<Button>()!.Press();
            Steps(2);
        })).ToList();
        Measure.Tell($"slowest tap on one of {times.Count} {what}", times.Max(), "ms", 100);
    }

    static void MeasureScrolling(ScrollView view)
    {
        var times = new List<double>();
        // The list is pulled over its hidden width in 300 steps and back in 300 more. With 3000
        // units hidden, a step is 10: frame 300 stands at 3000, frame 450 at 1500 and frame 600 at
        // 0 again.
        float end = view.Content.Size.X - Area.Of(view).Size.X, step = end / 300;
        for (int i = 0; i <= 600; i++)
        {
            float way = step * (i <= 300 ? i : 600 - i);
            times.Add(Worked(() =>
            {
                view.Content.AnchoredPosition = view.Content.AnchoredPosition with { X = -way };
                Steps(1);
            }));
        }
        Measure.Tell($"slowest frame while scrolling {end:0} units of flags", times.Max(), "ms", 16);
        Measure.Tell("median of these frames", times.Order().ElementAt(times.Count / 2), "ms", 4);
    }

    internal static double Worked(Action work)
    {
        double start = Measure.Worked;
        work();
        return Measure.Worked - start;
    }

    internal static void Steps(int count)
    {
        // Simulated time only, with no waiting: 60 steps are one second for the game, however
        // quickly they run.
        for (int i = 0; i < count; i++) GameLoop.Step(Frame);
    }
}
