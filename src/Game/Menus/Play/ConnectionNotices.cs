using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus.Play;

/// <summary>Shows messages about joining a room one after the other, so that each can be read and none is lost behind the loading screen.</summary>
public sealed class ConnectionNotices : Component
{
    const float Readable = 3, LeastReadable = 1.5f; // seconds; the shorter one if more messages are waiting
    const int MostWaiting = 3; // older ones are out of date

    readonly List<string> waiting = [];
    readonly List<string> refusals = []; // shown in the menu before the player left it
    string? shown;
    double freeAt; // s, unscaled
    bool isCovered;

    protected override void Started()
    {
        NetworkConnectionManager.Instance?.OnConnectionError += Tell;
    }

    void Tell(string message)
    {
        if (waiting.Contains(message)) return;
        if (waiting.Count == MostWaiting) waiting.RemoveAt(0);
        waiting.Add(message);
    }

    protected override void Frame()
    {
        bool wasCovered = isCovered;
        isCovered = LoadingScreenSingleton.Instance is { isVisible: true };
        if (isCovered)
        {
            if (shown is not null && Clock.UnscaledTime < freeAt) waiting.Insert(0, shown); // nobody has had time to read it
            (shown, freeAt) = (null, 0);
            if (wasCovered) return;
            refusals.Clear();
            if (GameState.IsInMenu && NetworkConnectionManager.Instance is { } sessions) refusals.AddRange(waiting.Where(sessions.IsRefusal));
            return;
        }
        if (wasCovered) Arrive();
        if (NetworkConnectionManager.Instance?.State == NetworkConnectionManager.ConnectionState.Connected)
        {
            waiting.Remove(NetworkConnectionManager.PlaysOffline);
            InfoToast.Withdraw(OnlineLine.Reconnects);
        }
        if (waiting.Count == 0 || Clock.UnscaledTime < freeAt) return;
        shown = waiting[0];
        waiting.RemoveAt(0);
        InfoToast.Show(shown, Readable);
        freeAt = Clock.UnscaledTime + MathF.Max(LeastReadable, InfoToast.ReadingTime(shown));
    }

    /// <summary>Removes messages about progress that is over. If the player is back in the menu, they still want to know why.</summary>
    void Arrive()
    {
        int way = waiting.IndexOf(NetworkConnectionManager.ReturnsToMenu);
        if (way >= 0 && GameState.IsInMenu) waiting[way] = "You lost the connection.";
        waiting.RemoveAll(static message => message.EndsWith("...", StringComparison.Ordinal));
        if (GameState.IsInMenu) return;
        waiting.Remove(MenuRecovery.Pauses);
        waiting.RemoveAll(refusals.Contains); // outdated, because the player has got into a room
    }
}
