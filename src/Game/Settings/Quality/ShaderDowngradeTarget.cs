using Kestrava.Engine.Objects;

namespace Kestrava.Game.Settings.Quality;

/// <summary>Whatever is below its object looks cheaper at the lowest shader level, as long as this is enabled.</summary>
public sealed class ShaderDowngradeTarget : Component
{
    protected override void Enabled() => ShaderDowngradeRuntime.Register(Object);
    protected override void Disabled() => ShaderDowngradeRuntime.Unregister(Object);
}
