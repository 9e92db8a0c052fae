using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

/// <summary>A place off the road where routes may end: its outline, and where cars come in and go out.</summary>
public sealed class NavDestinationArea : Component
{
    public SplineContainer? Boundary;
    public SceneObject[] Entrances = [];
    public SceneObject[] Exits = [];

    protected override void Created()
    {
        if (Boundary == null) Boundary = Object.Get<SplineContainer>();
    }
}
