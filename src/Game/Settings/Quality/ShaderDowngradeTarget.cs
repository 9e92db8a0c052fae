using Kestrava.Engine.Objects;

namespace Kestrava.Game.Settings.Quality;

/// <summary>While enabled, simplifies the materials of everything below its object at the lowest shader level.</summary>
public sealed class ShaderDowngradeTarget : Component
{
    protected override void Enabled() => ShaderDowngradeRuntime.Register(Object);
    protected override void Disabled() => ShaderDowngradeRuntime.Unregister(Object);
}
