using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>A spoiler on a car.</summary>
public sealed class SpoilerPart : Component
{
    public MeshRenderer[] deformableMeshFilters = []; // can be dented
    public bool allowDentDeformation = true;
}
