/*
 * Carries the emissive materials of the loaded world to the code that lights them at dusk. An
 * enabled AssetAddressReference registers itself with its two arrays; the static registry keeps
 * them for listeners that subscribe later and raises Loaded for those already there. Disabling the
 * component clears the entry and raises Unloaded, but only while that component is still the
 * owner.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.World.Daytime;

/// <summary>Holds the loaded world's emissive materials and their colours at night. The last registration wins.</summary>
public static class AssetAddressRuntimeRegistry
{
    /// <summary>
    /// The reset drops the event subscribers too, so a listener from before it hears nothing more
    /// until it subscribes again.
    /// </summary>
    static AssetAddressRuntimeRegistry() => Statics.ResetWith(static () =>
        (ActiveOwner, EmissionMaterials, EmissionAuthoredColors, Loaded, Unloaded) = (null, null, null, null, null));

    public static object? ActiveOwner { get; private set; }
    public static Material[]? EmissionMaterials { get; private set; }
    public static Vector4[]? EmissionAuthoredColors { get; private set; }

    public static event Action<object, Material[]?, Vector4[]?>? Loaded;
    public static event Action<object>? Unloaded;

    public static void Register(object source, Material[]? emissionMaterials, Vector4[]? emissionAuthoredColors)
    {
        (ActiveOwner, EmissionMaterials, EmissionAuthoredColors) = (source, emissionMaterials, emissionAuthoredColors);
        Loaded?.Invoke(source, emissionMaterials, emissionAuthoredColors);
    }

    public static void Unregister(object source)
    {
        // If a new piece registers before the old one is disabled, the old one's late call must
        // neither wipe the newer entry nor raise Unloaded.
        if (!ReferenceEquals(source, ActiveOwner)) return;
        (ActiveOwner, EmissionMaterials, EmissionAuthoredColors) = (null, null, null);
        Unloaded?.Invoke(source);
    }
}

/// <summary>Registers the emissive materials of a piece of the world, which light up at dusk.</summary>
public sealed class AssetAddressReference : Component
{
    public static readonly PropertyId EmissionColorId = "_EmissionColor";

    public Material[] emissionMaterials = [];
    public Vector4[] emissionAuthoredColors = []; // one for each material

    protected override void Enabled() => AssetAddressRuntimeRegistry.Register(this, emissionMaterials, emissionAuthoredColors);
    protected override void Disabled() => AssetAddressRuntimeRegistry.Unregister(this);
}
