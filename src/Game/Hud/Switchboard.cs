/*
 * Holds a row of icon buttons that both act and show a state. Add creates a button, passes its
 * clicks and holds on as events that name the icon, and sets the first state. Later the owner sets
 * states through the indexer; a press alone changes nothing here.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud;

public enum LampState { Off, On, Locked }

/// <summary>The car's switches, which also show their state: green is on, red is locked.</summary>
public sealed class Switchboard : Component
{
    readonly Dictionary<Icon, IconSign> signs = [];

    public event Action<Icon>? Pressed;
    public event Action<Icon, bool>? Held;

    /// <summary>Raised when a switch has changed its state.</summary>
    public event Action? Changed;

    /// <summary>
    /// Works only for icons that Add has registered; the dictionary throws for any other.
    /// </summary>
    public LampState this[Icon icon]
    {
        set
        {
            // No state is stored besides the sign's colour, so comparing colours tells whether it
            // changed, and setting the same state twice raises nothing.
            var before = signs[icon].Color;
            signs[icon].Color = value switch
            {
                LampState.On => Ink.Success,
                LampState.Locked => Ink.Falling,
                _ => Ink.Light.WithAlpha(185),
            };
            if (icon == Icons.Lock) signs[icon].Icon = value == LampState.Locked ? Icons.Lock : Icons.Unlock; // for players who cannot tell green from red
            if (signs[icon].Color != before) Changed?.Invoke();
        }
    }

    internal void Add(Area row, Icon icon, LampState state, Hint key)
    {
        var button = row.Pressable("Switch", PressGround.None, 0);
        button.Area.SizeDelta = DrivingWidgets.ForFingers ? new(48) : new(42, 44);
        (button.Get<Column>()!.Align, button.Get<Column>()!.Gap) = (0.5f, 0);
        button.Clicked += () => Pressed?.Invoke(icon);
        button.Object.Add<HeldButton>().Changed += isHeld => Held?.Invoke(icon, isHeld);
        // The sign has to be registered before the next line, since the indexer looks it up. A
        // switch without a key gets a slightly larger icon.
        signs[icon] = button.Area.Icon(icon, key != default ? 19 : 21);
        this[icon] = state;
        if (key != default) button.Area.Child<KeyLetters>("Key", letters => letters.Hint = key);
    }
}
