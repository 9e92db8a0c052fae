using System.Diagnostics;
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Hud;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Tests;

namespace Kestrava.Benchmarks.World;

/// <summary>A player's first minutes without a window: every screen of the menu, the way out, a fast drive, the phone. No frame may be felt.</summary>
static class EveningBenchmark
{
    const float Frame = 1 / 60f;
    const double Felt = 8; // ms of the game's own work
    const float Speed = 120 / 3.6f;

    public static void Run()
    {
        string folder = Storage.DataFolder = Directory.CreateTempSubdirectory("kestrava").FullName;
        var slow = new List<(double Time, string Where, string Story)>();
        string where = "";
        FrameWatch.Felt += (time, story) => slow.Add((time, where, story));
        FrameWatch.Worked = static () => Measure.Worked;
        CompileAhead.Begin();
        Start();
        UserDetails.Instance!.IntroFlowStep = IntroFlowStep.Complete;
        CarRegistryHolder.TryGetCarById("hatch", out var hatch);
        UserDetails.Instance.SelectedOwnedCarKey = CarOwnershipManager.AcquireCar(hatch);
        GameLoop.Quit();
        Start();
        Until(static () => References.CurrentVehicle.CarManager != null);
        Live(2);

        FrameWatch.Limit = Felt;
        for (var screen = MenuState.Garage; screen <= MenuState.Friends; screen++)
        {
            if (screen == MenuState.EditProfile) continue;
            where = $"menu, {screen}";
            MenuTransitionManager.Instance!.NavigateTo(screen);
            Live(0.5f);
            MenuTransitionManager.Instance.GoToMainMenu();
            Live(0.3f);
        }
        FrameWatch.Limit = 0; // behind the loading screen nobody feels anything
        NetworkConnectionManager.Instance!.StartPlayNow();
        Until(static () => VehicleManager.UsedInstance != null && !LoadingScreenSingleton.Instance!.isVisible);
        FrameWatch.Limit = Felt;
        where = "the first seconds on the road";
        Live(5);
        where = "120 km/h";
        FollowTheRoad(from: 0, seconds: 60);
        where = "120 km/h through town";
        FollowTheRoad(from: 7 / 16f, seconds: 60);
        where = "the phone";
        CanvasElementsManager.Instance!.TogglePhoneUI();
        Live(1);
        FrameWatch.Limit = 0;

        foreach (var (time, at, story) in slow.OrderByDescending(static one => one.Time).Take(25)) Console.WriteLine($"    {time,6:0.0} ms, {at}: {story}");
        Measure.Tell("slowest frame of the first minutes", slow.Count == 0 ? 0 : slow.Max(static one => one.Time), "ms", Felt);
        Measure.Tell("frames that one may feel", slow.Count, "", 0);
        Measure.Tell("memory then", Process.GetCurrentProcess().WorkingSet64 / 1e6, "MB", 600);
        GameLoop.Quit();
        Folders.Remove(folder);
    }

    static void Start()
    {
        GameLoop.Begin();
        GameStart.Begin();
        Until(static () => MainMenuStartupGate.IsReady);
    }

    static void FollowTheRoad(float from, float seconds)
    {
        var line = BakedWorld.Placements.Tours.First(static one => one.Name == "Grand Tour").Line;
        var car = VehicleManager.UsedInstance!;
        car.vehicleRigidbody.IsKinematic = true;
        int next = (int)(from * line.Length);
        var place = line[next++];
        for (float time = 0; time < seconds; time += Frame)
        {
            while (next < line.Length - 2 && Vector3.Distance(line[next], place) < 8) next++;
            var way = Vector3.Normalize(line[next] - place);
            place += way * Speed * Frame;
            car.Transform.SetPose(WorldOriginManager.LocalFromWorld(place), Maths.LookRotation(way));
            GameLoop.Step(Frame);
            Thread.Sleep(2);
        }
        car.vehicleRigidbody.IsKinematic = false;
    }

    static void Live(float seconds)
    {
        for (float time = 0; time < seconds; time += Frame)
        {
            GameLoop.Step(Frame);
            Thread.Sleep(1);
        }
    }

    static void Until(Func<bool> isSo)
    {
        while (!isSo()) Live(Frame);
    }
}
