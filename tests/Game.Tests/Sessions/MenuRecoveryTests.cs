/*
 * Drives MenuRecovery directly over a real OnlineLine and Lobby, and uses the clock of the stage
 * to check that a return to the menu happens once and that attempts to reconnect can be hurried or
 * ended.
 */
using Kestrava.Engine.Scenes;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Tests.Sessions;

/// <summary>Tests the recovery alone, with a session that only counts how often it ends.</summary>
public sealed class MenuRecoveryTests : Stage
{
    readonly OnlineLine line;
    readonly MenuRecovery recovery;
    int ends;

    public MenuRecoveryTests()
    {
        var lobby = new Lobby(Rooms, "1", Told.Add);
        line = new(Account, lobby, Told.Add);
        recovery = new(line, () => ends++, Told.Add);
    }

    [Fact]
    public void Repeated_requests_to_return_to_the_menu_end_the_session_once()
    {
        SceneLoader.Load("GameplayCore");
        Run(0.1);
        var first = recovery.ReturnToMenuAsync("test");
        Run(0.05);
        // A second request during the return must join the first one and get the same task, or the
        // session would end twice.
        Assert.Same(first, recovery.ReturnToMenuAsync("test"));
        RunUntil(() => first.IsCompleted);
        Assert.Equal((1, true, true), (ends, IsInMenu, line.IsReady));
        Assert.Empty(Told);
    }

    [Fact]
    public void Reconnecting_can_be_triggered_at_once_or_stopped()
    {
        Account.CanConnect = false;
        recovery.GetBackOnline();
        Run(30); // seconds; the next attempt would come at 58
        int before = Account.Attempts;
        recovery.Wake();
        Run(0.1);
        // Exactly one more: Wake brings the waiting attempt forward and does not add a second one.
        Assert.Equal(before + 1, Account.Attempts);
        recovery.StopTrying();
        // Ten minutes are far longer than the pause before the next attempt, so a loop that still
        // ran would show.
        Run(600);
        Assert.Equal((before + 1, false), (Account.Attempts, recovery.IsTrying));
    }
}
