using Kestrava.Engine.Objects;

namespace Kestrava.Game.Foundation.DeveloperTools;

/// <summary>Marks a corner of the ground that the <see cref="GroundMaker"/> above it creates.</summary>
public sealed class Anchor : Component;
