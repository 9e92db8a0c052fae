using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus.Play;

/// <summary>Whatever the way into a room has to say, the player reads.</summary>
public sealed class ConnectionNotices : Component
{
    const float Readable = 3; // s

    protected override void Started()
    {
        if (NetworkConnectionManager.Instance is var sessions && sessions != null) sessions.OnConnectionError += Show;
    }

    static void Show(string message)
    {
        if (InfoToast.Instance is var toast && toast != null) toast.ShowToast(message, InfoToast.ToastType.Info, Readable);
    }
}
