using Kestrava.Engine.Objects;

namespace Kestrava.Game.Foundation.DeveloperTools;

/// <summary>A corner of the ground that the <see cref="GroundMaker"/> above it lays.</summary>
public sealed class Anchor : Component;
