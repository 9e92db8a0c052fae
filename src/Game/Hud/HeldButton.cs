using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Hud;

/// <summary>Tells while a button is held down.</summary>
public sealed class HeldButton : Component, IPointerDown, IPointerUp
{
    bool isHeld;

    public event Action<bool>? Changed;

    public void PointerDown(PointerEvent e) => Hold(true);
    public void PointerUp(PointerEvent e) => Hold(false);
    protected override void Disabled() => Hold(false);

    void Hold(bool held)
    {
        if (isHeld == held) return;
        isHeld = held;
        Changed?.Invoke(held);
    }
}
