using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Foundation;

/// <summary>Puts the catalogues where everybody finds them. The first one in a run does it for good.</summary>
public sealed class GlobalReferencesInstaller : Component
{
    [Needed] public GameContent content = null!;

    protected override void Created() => References.Content ??= content;
}
