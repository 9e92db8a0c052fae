namespace Kestrava.Game.Roadside;

/// <summary>A place where a car is served: filled up, washed, repaired, tuned.</summary>
public class TuningHologram : HologramObject;
