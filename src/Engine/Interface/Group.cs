using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Interface;

/// <summary>Fades or locks everything on its object and below.</summary>
public sealed class Group : Component
{
    public float Alpha = 1;

    /// <summary>False: all controls below are disabled.</summary>
    public bool IsInteractable = true;

    /// <summary>False: pointers pass through, and Enter presses nothing.</summary>
    public bool CatchesTouches = true;

    /// <summary>Pointers end here: neither these elements nor what lies behind them reacts, and Enter presses nothing.</summary>
    public bool StopsTouches;

    public bool IgnoresGroupsAbove;
}
