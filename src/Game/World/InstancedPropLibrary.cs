namespace Kestrava.Game.World;

public sealed class InstancedPropLibrary;
