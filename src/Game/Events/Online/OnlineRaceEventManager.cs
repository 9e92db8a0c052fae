namespace Kestrava.Game.Events.Online;

public abstract class OnlineRaceEventManager
{
    public static bool IsLocalExitButtonAvailable { get; private protected set; }
}
