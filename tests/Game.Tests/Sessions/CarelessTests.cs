/*
 * Plays 300 random stories of 14 deeds each, which mix the player's presses with failures of the
 * server, the lobby and the account. After a story everything is repaired; the player must then
 * come to rest, get back to the menu and reach a room with Play. The deeds work on the Rooms and
 * Account of the stage and take effect as Run moves its clock. The seed decides each choice, so a
 * failing story can be repeated by its number.
 */
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Tests.Sessions;

/// <summary>A player who presses anything, while the server comes and goes and the account is used elsewhere, too.</summary>
public sealed class CarelessTests : Stage
{
    const string Conflict = "already joined the specified game";
    const int Stories = 300, DeedsInEach = 14;

    public static TheoryData<int> Seeds => [.. Enumerable.Range(0, Stories)];

    (string Name, Action Do)[] Deeds =>
    [
        ("play", Manager.StartPlayNow), ("play", Manager.StartPlayNow), ("join", () => Manager.JoinSpecificRoom("quay", null)),
        ("create", () => Manager.CreateCustomRoom("mine", isPrivate: false, "")),
        ("leave", Manager.LeaveGameAndReturnToMenu), ("leave", Manager.LeaveGameAndReturnToMenu), ("retry", Manager.RetryMenuConnection),
        ("server gone", () =>
        {
            (Rooms.IsDown, Account.CanConnect, Account.IsOpen) = (true, false, false);
            // The server is marked as down before the rooms are cut, so that an attempt to rejoin
            // at once already fails.
            Rooms.CutAll();
            Signal(NetworkCoordinationBus.SignalType.RealtimeUnavailable);
        }),
        ("server back", () => (Rooms.IsDown, Account.CanConnect) = (false, true)), ("rooms gone", Rooms.CutAll),
        ("no more notices", () =>
        {
            if (!Account.IsOpen) Signal(NetworkCoordinationBus.SignalType.RealtimeRecoveryRequired);
        }),
        ("slow lobby", () => Rooms.LobbyAnswersAfter ??= new()), ("lobby answers", AnswerLobby),
        ("room full", () => Refuse(new StartGameResult(ShutdownReason.GameIsFull))),
        ("seat taken", () => Refuse(new(ShutdownReason.Error, Conflict), new(ShutdownReason.Error, Conflict))),
        ("join by code", () => Manager.JoinRoomByPass("jp:Q7")), ("logged out", () => Account.IsIn = false),
        ("signed in elsewhere", () =>
        {
            Account.IsOpen = false;
            Signal(NetworkCoordinationBus.SignalType.SessionReplacementDetected);
        }),
    ];

    /// <summary>
    /// Replaces whatever refusals an earlier deed left for this room.
    /// </summary>
    void Refuse(params StartGameResult[] results) => Rooms.Refusals["quay"] = new(results);

    void AnswerLobby()
    {
        // The field is emptied before the answer is given, because what waits for it may run at
        // once and enter a lobby again. A second call finds null and does nothing.
        var late = Rooms.LobbyAnswersAfter;
        Rooms.LobbyAnswersAfter = null;
        late?.SetResult();
    }

    static void Signal(NetworkCoordinationBus.SignalType type) => NetworkCoordinationBus.RaiseSignal(type, "test");

    [Theory, MemberData(nameof(Seeds))]
    public void The_player_can_leave_and_play_again_after_any_sequence_of_actions(int seed)
    {
        var chance = new Random(seed);
        string story = "";
        Rooms.Listed = [new("quay", 3, 8, new("en", 0))];
        Open();
        GameState.IsInMenu = true;
        for (int i = 0; i < DeedsInEach; i++)
        {
            // "play" and "leave" stand in the list twice, so each is drawn in 2 of 18 cases and
            // the others in 1 of 18.
            var (name, deed) = Deeds[chance.Next(Deeds.Length)];
            story += $"{name}, ";
            deed();
            // A quarter of the deeds follow without any pause, a quarter within 0.25 s in steps of
            // 0.05, and the rest after up to 2 or 12 seconds, so that they fall into different
            // stages of a transition.
            Run(chance.Next(4) switch { 0 => 0, 1 => 0.05 * chance.Next(6), 2 => chance.NextDouble() * 2, _ => chance.NextDouble() * 12 });
        }
        (Rooms.IsDown, Account.CanConnect) = (false, true);
        AnswerLobby();
        // A story may end logged out, and the manager has to be told when the login is back.
        if (!Account.IsIn)
        {
            Account.IsIn = true;
            Manager.HandleAuthReady();
        }
        Run(2);
        Await(() => IsInMenu || IsInWorld, "rest");
        if (IsInWorld) Manager.LeaveGameAndReturnToMenu();
        Await(() => IsInMenu, "leave");
        Manager.StartPlayNow();
        // The server is back by now, so a lonely offline world is not good enough.
        Await(() => IsInWorld && Manager.IsMultiplayer, "play");

        void Await(Func<bool> isSo, string what)
        {
            for (double waited = 0; !(IsCalm && isSo()) && waited < 40; waited += 0.5) Run(0.5);
            Assert.True(IsCalm && isSo(), $"No {what} after {story}{Manager.State}, {Manager.CurrentSessionMode}: {string.Join(" | ", Told.TakeLast(5))}");
        }
    }
}
