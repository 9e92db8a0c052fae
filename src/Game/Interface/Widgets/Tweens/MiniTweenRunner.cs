using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Interface.Widgets.Tweens;

/// <summary>Steps every running tween once a frame. Two tweens on one property both write it, so kill the old one first.</summary>
public sealed class MiniTweenRunner : Component
{
    static MiniTweenRunner? _instance;

    readonly List<MiniTween> _tweens = new(64);

    public static MiniTweenRunner Instance
    {
        get
        {
            if (_instance != null) return _instance;
            _instance = new SceneObject("[MiniTweenRunner]").Add<MiniTweenRunner>();
            SceneLoader.KeepAlive(_instance.Object);
            return _instance;
        }
    }

    public MiniTween Register(MiniTween tween)
    {
        _tweens.Add(tween);
        return tween;
    }

    public static void KillAllOf(object target, bool complete = false)
    {
        if (_instance == null) return;
        for (int i = 0; i < _instance._tweens.Count; i++)
            if (Equals(_instance._tweens[i].Target, target)) _instance._tweens[i].Kill(complete);
    }

    /// <summary>Runs backwards, so that a tween that starts meanwhile waits for the next frame.</summary>
    protected override void Frame()
    {
        for (int i = _tweens.Count - 1; i >= 0; i--)
        {
            if (!_tweens[i].Step(_tweens[i].IgnoresTimeScale ? Clock.UnscaledFrameTime : Clock.FrameTime)) continue;
            _tweens[i] = _tweens[^1];
            _tweens.RemoveAt(_tweens.Count - 1);
        }
    }
}
