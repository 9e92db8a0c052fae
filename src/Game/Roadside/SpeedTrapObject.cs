using Kestrava.Engine.Objects;

namespace Kestrava.Game.Roadside;

/// <summary>Measures how fast one passes.</summary>
public sealed class SpeedTrapObject : Component;
