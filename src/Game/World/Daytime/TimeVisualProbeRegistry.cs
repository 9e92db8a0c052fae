/*
 * Publishes the reflection probe and cubemaps of the TimeVisualProbeSet that was enabled last.
 * Registering and unregistering both go through Set, which replaces the owner and the three values
 * together before it raises ProbesChanged, so a handler that reads the properties already sees the
 * new state.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.World.Daytime;

/// <summary>Holds the reflection probe of the loaded world and its prepared cubemaps for day and night. The last registration wins.</summary>
public static class TimeVisualProbeRegistry
{
    static object? owner;

    public static ReflectionProbe? TargetReflectionProbe { get; private set; }
    public static Texture? DayReflectionCubemap { get; private set; }
    public static Texture? NightReflectionCubemap { get; private set; }

    /// <summary>
    /// Raised with three nulls when the current owner unregisters, so handlers must accept null.
    /// </summary>
    public static event Action<ReflectionProbe?, Texture?, Texture?>? ProbesChanged;

    public static void Register(object source, ReflectionProbe? targetReflectionProbe, Texture? dayReflectionCubemap, Texture? nightReflectionCubemap) =>
        Set(source, targetReflectionProbe, dayReflectionCubemap, nightReflectionCubemap);

    public static void Unregister(object source)
    {
        // A set that has been replaced by a newer one leaves the newer one's entry alone and
        // raises no event.
        if (ReferenceEquals(source, owner)) Set(null, null, null, null);
    }

    static void Set(object? source, ReflectionProbe? probe, Texture? day, Texture? night)
    {
        (owner, TargetReflectionProbe, DayReflectionCubemap, NightReflectionCubemap) = (source, probe, day, night);
        ProbesChanged?.Invoke(probe, day, night);
    }
}

/// <summary>Registers its object's reflection probe and cubemaps while it is enabled.</summary>
public sealed class TimeVisualProbeSet : Component
{
    public ReflectionProbe? targetReflectionProbe;
    public Texture? dayReflectionCubemap, nightReflectionCubemap;

    protected override void Enabled()
    {
        // An assigned probe takes precedence over the object's own. One found here stays in the
        // field for later enabling.
        if (targetReflectionProbe == null) targetReflectionProbe = Get<ReflectionProbe>();
        TimeVisualProbeRegistry.Register(this, targetReflectionProbe, dayReflectionCubemap, nightReflectionCubemap);
    }

    protected override void Disabled() => TimeVisualProbeRegistry.Unregister(this);
}
