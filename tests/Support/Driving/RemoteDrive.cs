using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Realtime;

namespace Kestrava.Tests.Driving;

/// <summary>Ann weaves along a plain at full throttle and brakes now and then; Bob sees her car over a connection of some quality.</summary>
public sealed class RemoteDrive : IDisposable
{
    const int Ticks = 60; // in a second

    /// <summary>What Bob sees in one frame.</summary>
    /// <param name="Off">m between the car as Bob sees it and the path that Ann really drove</param>
    /// <param name="Behind">s since Ann's car was where Bob sees it</param>
    /// <param name="Away">m from where Ann's car is at this moment</param>
    /// <param name="Uneven">m/s by which the car seems faster than it really was at that place; negative if slower</param>
    public readonly record struct Sight(float Time, float Speed, float Off, float Behind, float Away, float Uneven);

    static class Plain
    {
        public static CarManager? Car => SceneLoader.FindFirst<CarManager>();

        public static void Open()
        {
            GameState.IsInMenu = false;
            var models = new GameContent().Cars;
            new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
            CarTemplate.Register(models, areSeen: false);
            new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(9000, 10, 9000), new(0, -5, 0)));
        }

        public static void Drive(float time)
        {
            bool brakes = time % 8 > 6.5f;
            (InputManager.GasInput, InputManager.BrakeInput) = (brakes ? 0 : 1, brakes ? 1 : 0);
            InputManager.HorizontalInput = 0.5f * MathF.Sin(time * 1.7f);
        }
    }

    readonly PeerTown town;
    readonly PeerWorld ann, bob;
    readonly List<Vector3> driven = [], seen = [];

    public RemoteDrive(RoadQuality road, bool showsPresent = false)
    {
        town = new(road);
        (ann, bob) = (town.Enter("ann", Plain.Open), town.Enter("bob", Plain.Open));
        town.Run(1);
        ann.Do(static () => TestDrive.SpawnCar("coupe", new(30, 0.05f, 20)).vehicleManager.EnableLocalDriverMode());
        if (!town.RunUntil(() => bob.Ask(static () => Plain.Car != null))) throw new InvalidOperationException("Bob sees no car");
        FirstSeen = PlaceAt(bob);
        bob.Do(static isOn => MotionSync.ShowsPresent = isOn, showsPresent);
    }

    public Vector3 FirstSeen { get; }

    /// <summary>All that Ann has sent, and all that Bob was sent.</summary>
    public (long Up, long Down) Bytes => (ann.Connection.Up.Bytes, bob.Connection.Down.Bytes);

    static Vector3 PlaceAt(PeerWorld world) => world.Ask(static () => Plain.Car!.Transform.Position);

    public void Drive(float seconds)
    {
        for (int frame = 0; frame < seconds * Ticks; frame++)
        {
            ann.Do(Plain.Drive, driven.Count / (float)Ticks);
            town.Run(1.0 / Ticks);
            driven.Add(PlaceAt(ann));
            seen.Add(PlaceAt(bob));
        }
    }

    /// <summary>Ann's game freezes for a moment.</summary>
    public void Hang(float seconds) => town.Run(seconds, without: ann);

    /// <summary>The speed in m/s with which Ann's car would hit Bob's.</summary>
    public float Push => bob.Ask(static () => Plain.Car!.carRigidbody.Velocity.Length());

    /// <summary>What Bob saw in every frame after the first seconds.</summary>
    public List<Sight> Compare(float after = 2)
    {
        var sights = new List<Sight>();
        for (int frame = (int)(after * Ticks); frame < seen.Count; frame++)
        {
            var (off, at) = Nearest(seen[frame], frame);
            int before = Math.Max((int)at, 1);
            float speed = Vector3.Distance(driven[before], driven[before - 1]) * Ticks;
            float seenSpeed = Vector3.Distance(seen[frame], seen[frame - 1]) * Ticks;
            sights.Add(new(frame / (float)Ticks, speed, off, (frame - at) / Ticks, Vector3.Distance(seen[frame], driven[frame]),
                seenSpeed - speed));
        }
        return sights;
    }

    /// <summary>How far a place lies from the way driven in the last second, and when it was passed.</summary>
    (float Off, float At) Nearest(Vector3 place, int now)
    {
        var best = (Off: float.MaxValue, At: 0f);
        for (int i = Math.Max(now - Ticks, 1); i <= now; i++)
        {
            var way = driven[i] - driven[i - 1];
            float share = way.LengthSquared() < 1e-8f ? 0 : Math.Clamp(Vector3.Dot(place - driven[i - 1], way) / way.LengthSquared(), 0, 1);
            float off = Vector3.Distance(place, driven[i - 1] + way * share);
            if (off < best.Off) best = (off, i - 1 + share);
        }
        return best;
    }

    public void Dispose() => town.Dispose();
}
