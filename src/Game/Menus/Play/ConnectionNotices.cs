using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus.Play;

/// <summary>Whatever the way into a room has to say, the player reads: one line after the other, and none behind the loading screen.</summary>
public sealed class ConnectionNotices : Component
{
    const float Readable = 3, LeastReadable = 1.5f; // s; the shorter one when more is to be said
    const int MostWaiting = 3; // older ones are no news any more

    readonly List<string> waiting = [];
    readonly List<string> refusals = []; // of the menu, before he set out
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
            if (shown is not null && Clock.UnscaledTime < freeAt) waiting.Insert(0, shown); // before anybody could read it
            (shown, freeAt) = (null, 0);
            if (wasCovered) return;
            refusals.Clear();
            if (GameState.IsInMenu) refusals.AddRange(waiting.Where(NetworkConnectionManager.IsRefusal));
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

    /// <summary>What was under way is over. Why he is back in the menu he still wants to know.</summary>
    void Arrive()
    {
        int way = waiting.IndexOf(NetworkConnectionManager.OnHisWayBack);
        if (way >= 0 && GameState.IsInMenu) waiting[way] = "You lost the connection.";
        waiting.RemoveAll(static message => message.EndsWith("...", StringComparison.Ordinal));
        if (GameState.IsInMenu) return;
        waiting.Remove(MenuRecovery.Pauses);
        waiting.RemoveAll(refusals.Contains); // he has got further by now
    }
}
