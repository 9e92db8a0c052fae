/*
 * Surrounds the listener with a steady breeze, surf on two sources, and bird or cricket clips on
 * three sources that take turns. Created makes them silent; Frame then sets volumes and places
 * around the ears, and does nothing without ears. LookForTheSea probes one spot per frame and
 * publishes loudness and direction after a full round, while LetTheSurfBeHeard glides towards the
 * last result. While the car's interior sound is in use, one factor turns everything down.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Sounds.Road;
using Kestrava.Game.World;
using Kestrava.Game.World.Daytime;

namespace Kestrava.Game.Sounds.Nature;

/// <summary>Ambient sounds of the island: surf from the direction of the sea, a breeze, birds by day and crickets by night.</summary>
public sealed class IslandSounds : Component
{
    const int Birds = 8, Crickets = 3; // clips of each
    /// <summary>
    /// The breeze needs a factor far above 1 because WindVoice is faint at BreezeSpeed: (13 / 60)
    /// to the power of 2.5 is about 0.02.
    /// </summary>
    const float BirdsLoud = 0.11f, CricketsLoud = 0.28f, SurfLoud = 0.28f, BreezeLoud = 6.2f;
    const float BreezeSpeed = 13; // m/s
    const float ThroughGlass = 0.3f;

    const int Directions = 12, Rings = 6;
    const float FirstRing = 12, NextRing = 1.8f; // metres, and the factor from each ring to the next: the sea can be heard from 230 m
    const float SurfNear = 30; // m at which it is half as loud as in the water
    const float SurfBeside = 0.7f; // radians on both sides of the nearest water, so that a beach sounds wide
    const float Follows = 0.8f; // a second

    readonly AudioClip[] birds = [.. Enumerable.Range(0, Birds).Select(static i => AudioClip.Baked($"sounds/nature/bird-{i}"))];
    readonly AudioClip[] crickets = [.. Enumerable.Range(0, Crickets).Select(static i => AudioClip.Baked($"sounds/nature/cricket-{i}"))];
    readonly AudioSource[] surf = new AudioSource[2], callers = new AudioSource[3];
    AudioSource breeze = null!;
    int look, caller;
    float nearest = float.PositiveInfinity, surfLoud, heardSurf;
    Vector3 way = Vector3.UnitZ, seaward = Vector3.UnitZ, heardWay = Vector3.UnitZ;
    double nextCall;

    public static void Build() => new SceneObject("Nature").Add<IslandSounds>();

    protected override void Created()
    {
        for (int i = 0; i < surf.Length; i++) surf[i] = AddSource("surf", new SurfVoice((uint)i + 1));
        for (int i = 0; i < callers.Length; i++) callers[i] = AddSource("caller", null);
        breeze = AddSource("breeze", new WindVoice(3) { MetresPerSecond = BreezeSpeed });
        (breeze.SpatialBlend, breeze.Width) = (0, 1);
    }

    AudioSource AddSource(string name, Voice? voice) => new SceneObject(name, Object).Add<AudioSource>(source =>
    {
        (source.Voice, source.SpatialBlend, source.FullWithin, source.SilentBeyond) = (voice, 1, 12, 100);
        (source.Output, source.Volume) = (GameMixer.Current.Ambience, 0);
    });

    protected override void Frame()
    {
        if (AudioListener.Ears is not { } ears) return;
        var car = References.CurrentVehicle.CarManager;
        float open = car != null && car.carSoundManager.GetUseInterior() ? ThroughGlass : 1;
        if (References.HasWaterLevel) LookForTheSea(ears.Position);
        Play(breeze, BreezeLoud * open);
        LetTheSurfBeHeard(ears.Position, open);
        if (Clock.Time >= nextCall) LetSomethingCall(ears.Position, open);
    }

    /// <summary>Casts one ray per frame. After a full round, the nearest water is known.</summary>
    void LookForTheSea(Vector3 ears)
    {
        const float high = 400; // m, above all hills
        // Integer division keeps one ring for 12 looks: 0 to 11 probe at 12 m, 12 to 23 at 21.6 m,
        // 60 to 71 at about 227 m.
        float metres = FirstRing * MathF.Pow(NextRing, look / Directions);
        var to = Vector3.Transform(Vector3.UnitZ, Maths.Euler(0, 360f / Directions * look, 0));
        var from = (ears + metres * to) with { Y = References.WaterLevelY + high };
        // Only ground hit below the water level counts as sea; a ray that hits nothing counts as
        // land.
        bool isSea = PhysicsWorld.Raycast(from, -Vector3.UnitY, 2 * high, out var hit, GroundedPlacementUtility.GroundMask)
            && hit.Point.Y < References.WaterLevelY;
        if (isSea && metres < nearest) (nearest, way) = (metres, to);
        // A round without water leaves nearest infinite, so the loudness becomes 0, while way
        // keeps its old direction for the fade. At 12 m the loudness is 0.28 * 30 / 42 = 0.2.
        if (++look < Directions * Rings) return;
        (surfLoud, seaward) = (SurfLoud * SurfNear / (SurfNear + nearest), way);
        (look, nearest) = (0, float.PositiveInfinity);
    }

    void LetTheSurfBeHeard(Vector3 ears, float open)
    {
        // The exponential makes the glide independent of the frame rate: about 55 % of the gap
        // closes in a second.
        float part = 1 - MathF.Exp(-Follows * Clock.FrameTime);
        heardSurf += (surfLoud * open - heardSurf) * part;
        // The tiny offset keeps opposite directions from cancelling to a zero vector, which has no
        // direction to normalize.
        heardWay = Vector3.Normalize(heardWay + (seaward - heardWay) * part + new Vector3(0, 0, 1e-4f));
        for (int i = 0; i < surf.Length; i++)
        {
            var side = Quaternion.CreateFromAxisAngle(Vector3.UnitY, i == 0 ? SurfBeside : -SurfBeside);
            // Both sources stay FullWithin (12 m) from the ears however far the water is; its
            // distance enters through heardSurf.
            surf[i].Transform.Position = ears + surf[i].FullWithin * Vector3.Transform(heardWay, side);
            Play(surf[i], heardSurf);
        }
    }

    static void Play(AudioSource source, float volume)
    {
        source.Volume = volume;
        if (volume < 0.003f) source.Stop();
        else if (!source.IsPlaying) source.Play();
    }

    void LetSomethingCall(Vector3 ears, float open)
    {
        bool isNight = NetworkTimeController.IsNight;
        var chance = Random.Shared;
        // Taking turns lets a call ring out while the next starts elsewhere.
        var source = callers[caller++ % callers.Length];
        float metres = 10 + 25 * chance.NextSingle();
        var way = Vector3.Transform(Vector3.UnitZ, Maths.Euler(0, 360 * chance.NextSingle(), 0));
        source.Transform.Position = ears + metres * way + new Vector3(0, isNight ? 0 : 5, 0);
        source.Volume = open * (isNight ? CricketsLoud : BirdsLoud);
        source.PlayOneShot(isNight ? crickets[chance.Next(Crickets)] : birds[chance.Next(Birds)], 1, 0.92f + 0.16f * chance.NextSingle());
        // The product of two random numbers favours short pauses: by day 1.5 to 9.5 s, on average
        // 3.5 s; by night at most 3.5 s.
        nextCall = Clock.Time + 1.5f + (isNight ? 2 : 8) * chance.NextSingle() * chance.NextSingle();
    }
}
