/*
 * Steps the whole game for benchmarks, in the order OpenMenu, DriveOut, FollowTheRoad. Waiting
 * goes through Live, which runs a frame and then calls Lived, so a benchmark can hook in its own
 * work or change Frame for all of them.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Game;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Benchmarks.World;

/// <summary>The whole game, stepped by hand: from its start through the menu onto the road.</summary>
static class Outing
{
    /// <summary>Seconds.</summary>
    public static float Frame { get; set; } = 1 / 60f;

    /// <summary>Called after each frame.</summary>
    public static Action Lived { get; set; } = static () => Thread.Sleep(1);

    /// <summary>The menu of a player who owns a car and knows the game.</summary>
    public static void OpenMenu()
    {
        // The first start provides the user details to which the intro step and the car are
        // written; the second comes up with a player who has them.
        Start();
        UserDetails.Instance!.IntroFlowStep = IntroFlowStep.Complete;
        CarRegistryHolder.TryGetCarById("hatch", out var hatch);
        UserDetails.Instance.SelectedOwnedCarKey = CarOwnershipManager.AcquireCar(hatch);
        GameLoop.Quit();
        Start();
        Until(static () => References.CurrentVehicle.CarManager != null);
        Live(2);
    }

    /// <summary>
    /// Needs the open menu. It returns when a vehicle is in use and the loading screen is gone.
    /// </summary>
    public static void DriveOut()
    {
        NetworkConnectionManager.Instance!.StartPlayNow();
        Until(static () => VehicleManager.UsedInstance != null && !LoadingScreenSingleton.Instance!.isVisible);
    }

    static void Start()
    {
        GameLoop.Begin();
        GameStart.Begin();
        Until(static () => MainMenuStartupGate.IsReady);
    }

    /// <param name="from">where to start, as a fraction of the road around the island</param>
    /// <param name="speed">km/h</param>
    public static void FollowTheRoad(float from, float seconds, float speed)
    {
        var line = BakedWorld.Placements.Tours.First(static one => one.Name == "Grand Tour").Line;
        var car = VehicleManager.UsedInstance!;
        // Kinematic while the pose is set by hand, so that physics does not move the car as well.
        car.vehicleRigidbody.IsKinematic = true;
        int next = (int)(from * line.Length);
        var place = line[next++];
        // Aiming at a point at least 8 m away, except near the end of the line, keeps the heading
        // steady. At 120 km/h the car advances 33.3 m/s, or 0.56 m in a sixtieth of a second.
        for (float time = 0; time < seconds; time += Frame)
        {
            while (next < line.Length - 2 && Vector3.Distance(line[next], place) < 8) next++;
            var way = Vector3.Normalize(line[next] - place);
            place += way * speed / 3.6f * Frame;
            // Converted in each frame, since the world origin may shift during the drive.
            car.Transform.SetPose(WorldOriginManager.LocalFromWorld(place), Maths.LookRotation(way));
            Live(Frame);
        }
        car.vehicleRigidbody.IsKinematic = false;
    }

    /// <summary>
    /// A time shorter than a frame still runs one, and Live(Frame) runs exactly one.
    /// </summary>
    public static void Live(float seconds)
    {
        for (float time = 0; time < seconds; time += Frame)
        {
            GameLoop.Step(Frame);
            Lived();
        }
    }

    static void Until(Func<bool> isSo)
    {
        while (!isSo()) Live(Frame);
    }
}
