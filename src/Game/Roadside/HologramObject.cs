using Kestrava.Engine.Objects;

namespace Kestrava.Game.Roadside;

/// <summary>A zone that does something for whoever enters it.</summary>
public abstract class HologramObject : Component;
