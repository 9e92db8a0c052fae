using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets.Tweens;

namespace Kestrava.Game.Interface.Widgets;

public enum Entrance
{
    /// <summary>Slides in from the side.</summary>
    Panel,
    /// <summary>Grows slightly to its full size.</summary>
    Dialog,
    /// <summary>Drops in from above.</summary>
    Toast,
    /// <summary>Springs up; for things on the driver's screen.</summary>
    PopUp,
}

/// <summary>
/// Animates an element when its object is activated. <see cref="Leave"/> animates it out and then deactivates the object; deactivating it directly skips
/// the animation.
/// </summary>
public sealed class PanelMotion : Component
{
    public Entrance Entrance;

    /// <summary>The side that a panel comes from: −1 left, 1 right.</summary>
    public float Side = -1;

    Area area = null!;
    Group group = null!;
    Vector2 place;
    bool isLeaving;

    protected override void Created()
    {
        area = Area.Of(this);
        group = Get<Group>() is Group own ? own : Object.Add<Group>();
    }

    protected override void Enabled()
    {
        place = area.AnchoredPosition; // it may have been moved since the last time
        group.Alpha = 0;
        float duration = Entrance switch
        {
            Entrance.Dialog => Motion.DialogIn,
            Entrance.Toast => Motion.ToastIn,
            Entrance.PopUp => Motion.PopUpIn,
            _ => Motion.PanelIn,
        };
        Begin(group.TweenFade(1, duration), Ease.OutCubic);
        if (Entrance is Entrance.Dialog or Entrance.PopUp)
        {
            Transform.LocalScale = new(Entrance == Entrance.Dialog ? Motion.DialogFrom : 0.8f);
            Begin(Transform.TweenScale(1, duration), Ease.OutBack);
        }
        else
        {
            area.AnchoredPosition = place + Away;
            Begin(area.TweenAnchorPos(place, duration), Ease.OutCubic);
        }
    }

    Vector2 Away => Entrance == Entrance.Toast ? new(0, Motion.PanelWay) : new(Motion.PanelWay * Side, 0);

    public void Leave()
    {
        if (isLeaving || !IsActiveAndEnabled) return;
        StopAll();
        isLeaving = true;
        Begin(group.TweenFade(0, Motion.PanelOut), Ease.InQuad).OnComplete(() => Object.SetActive(false));
    }

    protected override void Disabled() => StopAll();

    void StopAll()
    {
        isLeaving = false;
        Transform.KillTweens();
        group.KillTweens();
        area.AnchoredPosition = place;
        Transform.LocalScale = Vector3.One;
    }

    static MiniTween Begin(MiniTween tween, Ease ease) => tween.SetEase(ease).SetIgnoreTimeScale(true);
}
