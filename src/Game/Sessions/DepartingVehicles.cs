using Kestrava.Engine.Time;
using static Kestrava.Game.Sessions.Manager.NetworkConnectionManager;

namespace Kestrava.Game.Sessions;

/// <summary>The cars that a player still has to settle before he leaves a room. They keep nobody for long.</summary>
sealed class DepartingVehicles
{
    const int NonOwnedAuthorityReleaseTimeoutMs = 1500;

    readonly HashSet<uint> pending = [];
    Signal<bool>? allSettled;

    public async Task WaitFor(List<uint> ids, string timeoutMessage)
    {
        Forget();
        if (ids.Count == 0) return;
        pending.UnionWith(ids);
        var own = allSettled = new();
        await WaitForTaskWithTimeoutAsync(own.Task, NonOwnedAuthorityReleaseTimeoutMs, timeoutMessage);
        if (allSettled == own) Forget();
    }

    public void Settle(uint id)
    {
        if (pending.Remove(id) && pending.Count == 0) allSettled?.TrySetResult(true);
    }

    public void Forget()
    {
        pending.Clear();
        allSettled = null;
    }
}
