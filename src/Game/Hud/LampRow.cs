/*
 * Draws the switches as one row of coloured icons on glass, looking up each state at every paint
 * and asking the layout for a width that grows with the number of lamps.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Hud;

public enum LampState { Off, On, Locked }

/// <summary>The car's switches as lamps: green is on, red is locked.</summary>
public sealed class LampRow : Graphic, IContent
{
    const float Step = 42, Ends = 6, Height = 44;

    public IReadOnlyList<Icon> Lamps =
        [Icons.SignalLeft, Icons.Headlight, Icons.Hazard, Icons.Ignition, Icons.Lock, Icons.Cruise, Icons.Drift, Icons.SignalRight];

    readonly Dictionary<Icon, LampState> states = [];

    public LampState this[Icon lamp]
    {
        // A lamp that was never set reads as Off, because Off is the zero value of the enum.
        get => states.GetValueOrDefault(lamp);
        set => states[lamp] = value;
    }

    /// <summary>
    /// The eight default lamps need 8 × 42 + 12 = 348 units.
    /// </summary>
    public float NaturalWidth => Lamps.Count * Step + 2 * Ends;
    public float HeightAt(float width) => Height;

    protected override void Draw(Pen pen)
    {
        pen.Glass(pen.Bounds, Surfaces.Card, 0.6f);
        for (int i = 0; i < Lamps.Count; i++)
        {
            var color = this[Lamps[i]] switch { LampState.On => Ink.Success, LampState.Locked => Ink.Falling, _ => Ink.Light.WithAlpha(180) };
            pen.Icon(Lamps[i], Ends + (i + 0.5f) * Step, pen.Height / 2, 21, color);
        }
    }
}
