using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks;

/// <summary>A bumper, skirt or fender on a car.</summary>
public sealed class BodyKitPart : Component
{
    public MeshRenderer[] deformableMeshFilters = []; // what a blow can dent
    public SocketSurfaceBinding[] socketBindings = [];
}
