using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Hud;

/// <summary>Reports when a button is pressed and when it is released.</summary>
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
