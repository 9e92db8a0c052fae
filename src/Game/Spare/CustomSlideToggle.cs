/*
 * Keeps an on/off state and slides a knob to the matching side. Setting IsOn changes the text or
 * icon at once and stores a target position, which Frame approaches; SetIsOnInstantly skips the
 * slide. Only a click raises the event, so code can set the state without notifying listeners.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Spare;

/// <summary>A switch with a sliding knob that shows a text or an icon.</summary>
public sealed class CustomSlideToggle : Component, IPointerClick
{
    /// <summary>The knob. It moves half its own width to either side.</summary>
    public Area? checkmark;
    public float lerpSpeed = 5;
    public bool useTextForCheckmark;
    public Text? checkmarkText;
    public string onText = "", offText = "";
    public IconSign? checkmarkIcon;
    public Icon? toggleOffSprite, toggleOnSprite;

    public event Action<bool>? OnValueChanged;

    bool _isOn;
    Vector2 _targetCheckmarkPosition;

    /// <summary>Setting it makes the knob slide, but does not raise <see cref="OnValueChanged"/>.</summary>
    public bool IsOn
    {
        get => _isOn;
        set
        {
            _isOn = value;
            UpdateToggleVisuals();
            UpdateTargetCheckmarkPosition();
        }
    }

    public void SetIsOnInstantly(bool value)
    {
        IsOn = value;
        if (checkmark != null) checkmark.AnchoredPosition = _targetCheckmarkPosition;
    }

    protected override void Created() => SetIsOnInstantly(_isOn);

    public void PointerClicked(PointerEvent e)
    {
        // The state changes before the event, so listeners that read IsOn see the new value.
        IsOn = !_isOn;
        OnValueChanged?.Invoke(_isOn);
    }

    protected override void Frame()
    {
        // Each frame covers a share of the remaining way, a tenth at speed 5 and 0.02 s, so the
        // knob slows as it arrives. The clamp keeps a long frame from overshooting.
        if (checkmark != null)
            checkmark.AnchoredPosition = Vector2.Lerp(checkmark.AnchoredPosition, _targetCheckmarkPosition, Maths.Clamp01(Clock.UnscaledFrameTime * lerpSpeed));
    }

    void UpdateToggleVisuals()
    {
        // If the new state has no icon, the former icon stays.
        if (useTextForCheckmark)
        {
            if (checkmarkText != null) checkmarkText.Content = _isOn ? onText : offText;
        }
        else if (checkmarkIcon != null && (_isOn ? toggleOnSprite : toggleOffSprite) is { } icon) checkmarkIcon.Icon = icon;
    }

    void UpdateTargetCheckmarkPosition()
    {
        // A knob 40 wide goes to 20 when on and to −20 when off.
        if (checkmark != null) _targetCheckmarkPosition = new(checkmark.SizeDelta.X * (_isOn ? 0.5f : -0.5f), 0);
    }
}
