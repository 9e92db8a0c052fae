using Kestrava.Engine.Objects;

namespace Kestrava.Game.Roadside;

/// <summary>Something to find and take.</summary>
public sealed class GiftObject : Component;
