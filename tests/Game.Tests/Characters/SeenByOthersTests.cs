/*
 * Runs several games side by side over a simulated connection and checks what one of them sees of
 * a character that belongs to another. Do and Ask run code inside one game, so the same static
 * helper, Ann, finds her own character in one and the copy of it in the other. Time passes only
 * through the town, which lets two games be compared at one moment. Animation is stepped by hand
 * where the feet matter, in Watch.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Social.Room;
using Kestrava.Realtime;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.Characters;

/// <summary>Ann walks, and Bob watches her over an average connection.</summary>
public sealed class SeenByOthersTests : IDisposable
{
    const float Lifted = 0.045f; // metres of the ball of the foot over the ground
    /// <summary>
    /// Half a second at 60 frames a second.
    /// </summary>
    const int FirstSteps = 30;

    /// <summary>
    /// The test framework makes a new instance of the class for each test, so no town is shared
    /// between them.
    /// </summary>
    readonly PeerTown town = new(RoadQuality.Everyday);

    public void Dispose() => town.Dispose();

    /// <summary>
    /// Finds the first character of the game in which it is called, so it relies on there being
    /// just one. It is null before she appears and after she has left.
    /// </summary>
    static CharacterManager Ann => SceneLoader.FindFirst<CharacterManager>()!;

    /// <summary>
    /// Handed to Enter for each game, since a game that only watches needs the models and templates
    /// too.
    /// </summary>
    static void Prepare()
    {
        new SceneObject("people").Add<CharacterRegistryHolder>(holder => holder.characterRegistry = CharacterContent.Register());
        CharacterTemplate.Register();
        new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(400, 10, 400), new(0, -5, 0)));
    }

    static bool IsDressed()
    {
        Thread.Sleep(1); // bodies are loaded in the background
        // Asked again and again while time runs. A pattern with var matches null as well, so the
        // comparison after it is what covers the time before the character has arrived.
        return SceneLoader.FindFirst<CharacterManager>() is var ann && ann != null && ann.characterVisualSwapper!.IsContentLoaded;
    }

    [Fact]
    public void A_removed_character_model_is_replaced_by_another()
    {
        var ann = town.Enter("ann", Prepare);
        town.Run(0.5);
        // Model numbers run from 1 to Count, so this one is just past the last. A body must be
        // loaded all the same.
        ann.Do(static () => CharacterTemplate.Spawn(CharacterContent.Count + 1));
        Assert.True(town.RunUntil(() => ann.Ask(IsDressed), 60));
    }

    [Fact]
    public void Other_players_see_the_looks_steps_and_emotes_of_a_character()
    {
        var (ann, bob) = (town.Enter("ann", Prepare), town.Enter("bob", Prepare));
        town.Run(0.5);
        ann.Do(static () =>
        {
            CharacterTemplate.Spawn(5).SetCharacterVisibleState(true);
            Ann.RequestSetRegionColor(4, new(200, 10, 20, 255));
        });
        Assert.True(town.RunUntil(() => bob.Ask(IsDressed), 60));
        town.Run(0.5);
        Assert.Equal((5, 200), bob.Ask(static () => (Ann.CharacterModelId, (int)Ann.CharacterRegionColors[4].r)));

        ann.Do(static () => Ann.RPC_PlayEmote(3));
        town.Run(0.5);
        Assert.Equal(3, bob.Ask(static () => Ann.characterAnimator.currentEmoteIndex));
        // This game enters after the emote began, so it has to learn of it from the state of the
        // character and not from the moment of the call.
        var late = town.Enter("cid", Prepare);
        Assert.True(town.RunUntil(() => late.Ask(static () => IsDressed() && Ann.characterAnimator.currentEmoteIndex == 3), 60));
        town.Vanish(late);

        // Both rounds start with emote 3 playing: the first from above, the second from the call
        // at the end of the round.
        for (int twice = 0; twice < 2; twice++)
        {
            ann.Do(static () => VirtualControls.SetAxis("Vertical", Ann, 0.28f));
            town.Run(1 / 60.0); // so short a step fits between two packets, the first or the second one
            ann.Do(static () => VirtualControls.SetAxis("Vertical", Ann, 0));
            town.Run(0.5);
            // No emote is −1. Bob must see it end although the stick was back at zero after one
            // frame.
            Assert.Equal(-1, bob.Ask(static () => Ann.characterAnimator.currentEmoteIndex));
            ann.Do(static () => Ann.RPC_PlayEmote(3));
            town.Run(0.5);
        }

        // The last round left an emote playing, so walking has to end it here too.
        ann.Do(static () => VirtualControls.SetAxis("Vertical", Ann, 0.28f));
        town.Run(1);
        Assert.Equal(-1, bob.Ask(static () => Ann.characterAnimator.currentEmoteIndex));
        Assert.True(bob.Ask(static () => Ann.characterAnimator.animator!.Moving));
        var (steps, slip) = Watch(bob);
        Assert.True(steps >= 7, $"{steps} steps in four seconds");
        Assert.InRange(slip, 0, 0.05f);
        // No time passes between the two questions. She walks towards +Z, so the difference is how
        // far the copy lags; below zero it would be ahead of her.
        float behind = ann.Ask(static () => Ann.Transform.Position.Z) - bob.Ask(static () => Ann.Transform.Position.Z);
        Assert.InRange(behind, 0, 0.8f);
    }

    /// <summary>
    /// A field, because the static lambdas cannot capture a local. The reference is weak, so the
    /// test itself does not keep her alive.
    /// </summary>
    static WeakReference? memory;

    [Fact]
    public void A_player_who_left_is_freed_from_the_memory_of_other_games()
    {
        var (ann, bob) = (town.Enter("ann", Prepare), town.Enter("bob", Prepare));
        town.Run(0.5);
        ann.Do(static () => CharacterTemplate.Spawn(5).SetCharacterVisibleState(true));
        Assert.True(town.RunUntil(() => bob.Ask(IsDressed), 60));
        // Name tags refer to characters, so they are part of what has to let go of her. The check
        // below makes sure that one exists before she leaves.
        bob.Do(static () => new SceneObject("names").Add<NameTags>());
        bob.Do(static () => memory = new(Ann));
        town.Run(0.5);
        Assert.True(bob.Ask(static () => SceneLoader.FindFirst<TagController>() != null));
        town.Vanish(ann);
        Assert.True(town.RunUntil(() => bob.Ask(static () => Ann == null)));
        town.Run(0.5);
        // After the collection the object is alive only if something in the process still refers
        // to it.
        Assert.False(bob.Ask(static () =>
        {
            GC.Collect();
            return memory!.IsAlive;
        }));
    }

    /// <summary>
    /// Four seconds of walking: how often a foot came down, and how far it slid at worst while it stood there. People off screen are not animated, so the
    /// test does it; her first steps are left out, because the animation only starts with them.
    /// </summary>
    (int Steps, float Slip) Watch(PeerWorld watcher)
    {
        float worst = 0;
        int steps = 0;
        watcher.Do(static () => Ann.characterAnimator.animator!.IsEnabled = false);
        // Where a foot came down, or null while it is lifted. Index 0 is side −1 and index 1 is
        // side 1.
        var planted = new Vector3?[2];
        // Negative frames are animated but not measured; 240 frames from zero on make the four
        // seconds.
        for (int i = -FirstSteps; i < 240; i++)
        {
            town.Run(1 / 60.0);
            var feet = watcher.Ask(static () =>
            {
                Ann.characterAnimator.animator!.Step(1 / 60f);
                return new[] { BallOf(-1), BallOf(1) };
            });
            for (int side = 0; side < 2 && i >= 0; side++)
            {
                if (feet[side].Y > Lifted)
                {
                    planted[side] = null;
                    continue;
                }
                // Must come before the next line, which fills in the entry. A foot already down at
                // frame 0 counts as a step.
                if (planted[side] is null) steps++;
                var stands = planted[side] ??= feet[side];
                // Taking over the present height leaves only the sliding along the ground: 0.03 m
                // in X and 0.04 m in Z give 0.05 m.
                worst = MathF.Max(worst, (feet[side] - stands with { Y = feet[side].Y }).Length());
            }
        }
        return (steps, worst);
    }

    static Vector3 BallOf(int side)
    {
        var body = Ann.characterAnimator.animator!;
        return body.Transform.TransformPoint(body.Bones.Joints[Skeleton.Of(Limb.Toes, side)]);
    }
}
