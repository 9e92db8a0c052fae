using Kestrava.Game.Events.Screens;

namespace Kestrava.Game.Events.Online;

/// <summary>The screens of races against others.</summary>
public sealed class OnlineEventUIController : EventUIController
{
    public static OnlineEventUIController? Instance { get; private set; }

    public override ControllerKind Kind => ControllerKind.Online;

    protected override void Created() => Instance = this;
}
