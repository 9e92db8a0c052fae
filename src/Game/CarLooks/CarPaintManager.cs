using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks;

public enum RendererGroupType { Paint, Rim, Caliper, Window, Exterior, Interior, Leather }

/// <summary>The pages of the paint shop. A group with <see cref="None"/> goes by its type.</summary>
public enum PaintCategory { None, Body, Wheels, Interior, Custom }

/// <summary>Surfaces of a car that are painted together. Paint slot i of the car's values belongs to group i.</summary>
public sealed class RendererGroup
{
    public string GroupName = "";
    public RendererGroupType groupType;
    public PaintCategory category;
    public byte variant;
    public Material? sharedMaterial; // of all that belongs to the group
}

/// <summary>The paintable surfaces of a car.</summary>
public sealed class CarPaintManager : Component
{
    public RendererGroup[] rendererGroups = [];

    /// <summary>The groups have their materials.</summary>
    public bool propertiesInitialized { get; private set; }
    public event Action<CarPaintManager>? OnInitialized;

    public void Initialize(params RendererGroup[] groups)
    {
        rendererGroups = groups;
        propertiesInitialized = true;
        OnInitialized?.Invoke(this);
    }

    public static PaintCategory GetGroupCategory(RendererGroup group) =>
        group.category != PaintCategory.None ? group.category : group.groupType switch
        {
            RendererGroupType.Paint or RendererGroupType.Window or RendererGroupType.Exterior => PaintCategory.Body,
            RendererGroupType.Rim or RendererGroupType.Caliper => PaintCategory.Wheels,
            _ => PaintCategory.Interior,
        };
}
