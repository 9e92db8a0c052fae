using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Sound;
using Kestrava.Game.Characters;
using Kestrava.Game.Sounds.Road;

namespace Kestrava.Game.Sounds;

/// <summary>Plays a footstep that fits the ground each time a foot comes down.</summary>
public sealed class Footsteps : Component
{
    const int Variants = 4;
    const float Loudness = 0.8f, Softest = 0.35f, Hard = 5; // m/s at which a foot comes down with all its weight

    readonly AudioClip[][] steps = [.. Enum.GetNames<Ground>().Select(static ground => Enumerable.Range(0, Variants)
        .Select(i => AudioClip.Baked($"sounds/people/{ground.ToLowerInvariant()}-{i}")).ToArray())];

    [Needed] public Animator Animator = null!;
    [Needed] public AudioSource Source = null!;

    int last;

    public static void Add(SceneObject person, Animator animator)
    {
        var source = person.Add<AudioSource>();
        (source.SpatialBlend, source.FullWithin, source.SilentBeyond, source.Output) = (1, 4, 40, GameMixer.Current.Ambience);
        person.Add<Footsteps>(steps => (steps.Animator, steps.Source) = (animator, source));
    }

    protected override void Enabled() => Animator.FootDown += Tread;
    protected override void Disabled() => Animator.FootDown -= Tread;

    void Tread(float speed)
    {
        last = (last + 1 + Random.Shared.Next(Variants - 1)) % Variants; // never the same twice in a row
        var ground = Grounds.Below(Transform.Position, Object.FindInParents<Rigidbody>());
        Source.PlayOneShot(steps[(int)ground][last], Loudness * Math.Clamp(speed / Hard, Softest, 1),
            0.94f + 0.12f * Random.Shared.NextSingle());
    }
}
