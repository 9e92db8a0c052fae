using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Foundation;

/// <summary>Makes the game's catalogues available in <see cref="References"/>. Only the first one in a run has an effect.</summary>
public sealed class GlobalReferencesInstaller : Component
{
    [Needed] public GameContent content = null!;

    protected override void Created() => References.Content ??= content;
}
