using Kestrava.Engine.Objects;

namespace Kestrava.Game.Roadside;

/// <summary>Measures how far one jumps.</summary>
public sealed class JumpTrapObject : Component;
