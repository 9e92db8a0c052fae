/*
 * Keeps ready-made sets of pieces for each kind of prop, so that breaking one only moves a set
 * from its stack to the flying list. Prewarm must come first, as it fills the stacks and voices
 * that Spawn and PlaySound index without a check. A set goes back when its prop is restored, when
 * its time is over, or when Spawn runs short.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Roadside.Props;

/// <summary>A pool of pieces for props that break. They are children of the world, and so move with its origin.</summary>
public static class PropDebrisPool
{
    const int OfEachKind = 24, OfEachPole = 6; // about as many as stand together anywhere
    const int Voices = 6;
    const float MinBreakAudioImpactScale = 0.35f;

    static readonly Dictionary<string, Stack<PropDebris>> Pools = new(StringComparer.Ordinal);
    static readonly List<PropDebris> flying = []; // the oldest first
    static readonly AudioSource[] voices = new AudioSource[Voices];
    static SceneObject? _container;
    static int nextVoice;

    /// <summary>Creates the pieces before the drive, so that no hit has to wait for them.</summary>
    public static void Prewarm(SceneObject world, IEnumerable<PropKind> kinds)
    {
        ResetStatics();
        _container = new SceneObject("PropDebrisPool", world);
        foreach (var kind in kinds)
        {
            var pool = Pools[kind.Name] = [];
            for (int i = kind.topple ? OfEachPole : OfEachKind; i > 0; i--) pool.Push(PropDebris.Make(kind, _container));
        }
        for (int i = 0; i < Voices; i++)
            voices[i] = new SceneObject("Crack", _container).Add<AudioSource>(source =>
                (source.SpatialBlend, source.FullWithin, source.SilentBeyond) = (1, 8, 160));
    }

    public static PropDebris Spawn(PropKind kind, Matrix4x4 place, Vector4 tint, ImpactProp owner)
    {
        // An empty stack is refilled with one set taken from a prop broken earlier, so Pop
        // succeeds. That prop may still hold the set, hence Owner has to be compared before it is
        // returned.
        if (Pools[kind.Name].Count == 0) Return(LeastMissedOf(kind));
        var debris = Pools[kind.Name].Pop();
        flying.Add(debris);
        debris.Assemble(owner, place, tint);
        return debris;
    }

    /// <summary>The oldest that is out of view, or the oldest of all.</summary>
    static PropDebris LeastMissedOf(PropKind kind)
    {
        PropDebris? oldest = null;
        foreach (var debris in flying)
        {
            if (debris.Kind.Name != kind.Name) continue;
            if (!debris.IsSeen(PropImpactManager.Instance!)) return debris;
            if (oldest == null) oldest = debris;
        }
        // Not null here: the stack is empty, so the sets of this kind are all in the flying list.
        return oldest!;
    }

    public static void Return(PropDebris debris)
    {
        // A second return of the same set stops here; otherwise it would be stacked twice and
        // serve two props at once.
        if (!flying.Remove(debris)) return;
        debris.Rest();
        Pools[debris.Kind.Name].Push(debris);
    }

    public static void ReturnWhatIsOver(PropImpactManager manager)
    {
        // Runs backwards because Return removes the entry from this list.
        for (int i = flying.Count - 1; i >= 0; i--)
            if (flying[i].IsOver(manager)) Return(flying[i]);
    }

    public static void PlaySound(PropKind kind, in PropImpactHit hit)
    {
        // Voices take turns, so a seventh sound reuses the first one's voice. An impactScale of
        // 0.5 gives 0.675 of the category's volume.
        var voice = voices[nextVoice = (nextVoice + 1) % Voices];
        voice.Transform.Position = hit.hitPoint;
        (voice.Clip, voice.Volume) = (kind.BreakSound, AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.Ambience)
            * Maths.Lerp(MinBreakAudioImpactScale, 1, hit.impactScale));
        voice.Play();
    }

    static PropDebrisPool() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        Pools.Clear();
        flying.Clear();
        _container = null;
    }
}
