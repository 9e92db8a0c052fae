/*
 * Checks the session manager from the player's side: where they end up, what they are told and how
 * long it takes. Most tests prepare Rooms and Account, call Open, press something on Manager and
 * move the simulated clock with Run or RunUntil; then they compare Told, the manager's state and
 * the requests that Rooms has recorded. RunUntil gives back the seconds it needed, which serve to
 * check pauses and limits. What is set before Open already applies to the first connection, and
 * what is set later meets a game that has begun. Drive and KillServer prepare the tests of lost
 * connections.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Menus.Play;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Room;
using Kestrava.Realtime;

namespace Kestrava.Game.Tests.Sessions;

public sealed class SessionTests : Stage
{
    /// <summary>
    /// In capitals, while CarelessTests has the same words in small letters: the conflict must be
    /// recognised either way.
    /// </summary>
    const string Conflict = "You have ALREADY JOINED THE SPECIFIED GAME.";

    /// <summary>The player pressed Play at once, and the loading screen appeared before the message could be read.</summary>
    [Theory]
    [InlineData("Connecting to server, please wait...", false, false)]
    [InlineData("This room is full. Please pick another room.", true, false)]
    [InlineData("Your run was interrupted and does not count.", false, true)]
    public void Only_messages_that_still_apply_are_shown_after_the_loading_screen(string message, bool isRefusal, bool isRead)
    {
        Open();
        var notices = InfoToast.Build(Canvas.New("toast").Area).Object;
        notices.Add<ConnectionNotices>();
        var loading = new SceneObject("loading").Add<LoadingScreenSingleton>(static screen => screen.canvas = new("cover"));
        GameState.IsInMenu = true;
        Run(0.1);
        if (isRefusal) Manager.Refuse(message);
        else Manager.ReportConnectionError(message);
        Run(0.1);
        Assert.True(InfoToast.IsSeen);
        loading.Show();
        // The message disappears under the loading screen, and its time must not run out there
        // unseen if it still applies afterwards.
        Run(6);
        Assert.False(InfoToast.IsSeen);
        // The player is in the world when the screen goes. News about connecting or about a full
        // room is of no use there, but the interrupted run still matters.
        GameState.IsInMenu = false;
        loading.Hide();
        Run(0.2);
        Assert.Equal(isRead, InfoToast.IsSeen);
        // Lets a message of the first part go, so that the next check sees the new one.
        Run(6);
        Manager.ReportConnectionError("Connection lost. Returning to menu...");
        Run(0.1);
        Assert.True(InfoToast.IsSeen);
        loading.Show();
        Run(0.2);
        GameState.IsInMenu = true;
        loading.Hide();
        Run(0.2);
        // "Returning to menu..." is no longer true once the player is there, so the message comes
        // back in other words.
        Assert.Equal("You lost the connection.", InfoToast.Instance!.infoToastText.Content);
    }

    [Fact]
    public void The_offline_mode_message_is_dropped_once_the_player_is_online_again()
    {
        Open();
        InfoToast.Build(Canvas.New("toast").Area).Object.Add<ConnectionNotices>();
        RunUntil(() => Manager.State == NetworkConnectionManager.ConnectionState.Connected);
        Run(0.1);
        Manager.ReportConnectionError("You lost the connection.");
        Manager.ReportConnectionError("Playing in offline mode."); // shown a moment ago, and still waiting
        Run(10);
        // The toast keeps its last text, so if the waiting message had been shown, it would stand
        // here.
        Assert.Equal("You lost the connection.", InfoToast.Instance!.infoToastText.Content);
    }

    /// <summary>
    /// Each room has 8 seats, so 8 players make a full one. A private room has the number 1 in its
    /// properties.
    /// </summary>
    static SessionInfo Room(string name, int players, string? language = "en", int isPrivate = 0) => new(name, players, 8, new(language, isPrivate));

    /// <summary>
    /// The results are used up one per request, and after the last one the room lets the player in.
    /// Another call for the same room replaces what is left.
    /// </summary>
    void Refuse(string room, params StartGameResult[] results) => Rooms.Refusals[room] = new(results);

    [Fact]
    public void The_menu_opens_even_if_ending_the_session_fails()
    {
        Open();
        SceneLoader.Load("GameplayCore");
        Run(0.1);
        var line = new OnlineLine(null, new(Rooms, "1", Told.Add), Told.Add);
        // The function given here throws in place of ending the session. The returned task is
        // ignored, since only the menu matters.
        new MenuRecovery(line, static () => { }, Told.Add).ReturnToMenuAsync("road", static () => throw new InvalidOperationException("lost"));
        RunUntil(() => IsInMenu);
    }

    // ---- alone

    [Fact]
    public void An_offline_player_can_start_and_leave_repeatedly()
    {
        Open(isOnline: false);
        for (int time = 0; time < 3; time++)
        {
            Manager.StartPlayNow();
            Assert.InRange(RunUntil(() => IsInWorld && IsCalm), 0, 2);
            // Playing alone also runs in a room, with a fixed name and one player, so Runner is
            // there offline, too.
            Assert.Equal((true, 1, "OfflineRoom"), (Manager.IsSingleplayer, Manager.PlayerCount, Manager.Runner!.SessionName));
            // Another press on the road must change nothing and only give a message.
            Manager.StartPlayNow();
            Assert.Equal("Already in a game session.", Told[^1]);

            Manager.LeaveGameAndReturnToMenu();
            Manager.LeaveGameAndReturnToMenu(); // pressed twice
            Assert.InRange(RunUntil(() => IsInMenu && IsCalm), 0, 2);
            // The room must be closed before the next round, which starts another one under the
            // same name.
            Assert.False(RoomRunner.IsRunning);
        }
    }

    // ---- into rooms

    [Fact]
    public void Play_now_tries_the_fullest_rooms_of_the_language_then_others_then_opens_one()
    {
        Rooms.Listed = [Room("few", 2), Room("many", 6), Room("foreign", 7, "de"), Room("full", 8), Room("secret", 3, isPrivate: 1)];
        Refuse("many", new StartGameResult(ShutdownReason.GameIsFull));
        Refuse("few", new StartGameResult(ShutdownReason.GameNotFound));
        Refuse("foreign", new StartGameResult(ShutdownReason.GameIsFull));
        Open();
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld && IsCalm);
        // In the player's language "many" (6) comes before "few" (2), and "foreign" (7) follows
        // although it is the fullest of the three. "full" and "secret" are not asked at all.
        Assert.Equal(["many", "few", "foreign"], Rooms.SeatsAsked[..3]);
        // The one remaining request is for a new room, whose name is a code of six characters.
        Assert.Matches("^[a-z0-9]{6}$", Assert.Single(Rooms.SeatsAsked[3..]));
        Assert.Contains("No room in your language. Joining a room with a different language.", Told);
        Assert.True(Manager.IsMultiplayer);
        Assert.Equal(new SessionProperties("en", 0), Rooms.LastWish!.Properties);
        int looks = Rooms.LobbiesEntered.Count;
        Run(10);
        Assert.Equal(looks, Rooms.LobbiesEntered.Count); // the lobby is not entered again while driving
    }

    [Fact]
    public void Play_now_retries_a_room_when_the_connection_drops_during_the_request()
    {
        Rooms.Listed = [Room("quay", 7)];
        Rooms.LostWishes = 1;
        Open();
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld && IsCalm);
        Assert.True(Manager.IsMultiplayer);
        // The lost request says nothing about the room, so the same one is asked again before any
        // other.
        Assert.Equal(["quay", "quay"], Rooms.SeatsAsked);
    }

    [Fact]
    public void Play_now_does_not_wait_long_for_the_list_of_rooms()
    {
        Open();
        // This answer never comes, so Play has to go on without the list within the 4 seconds
        // below.
        Rooms.LobbyAnswersAfter = new();
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld && IsCalm, most: 4);
        Assert.True(Manager.IsMultiplayer);
    }

    /// <summary>As in a network that lets only web pages through.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_player_who_cannot_reach_any_room_plays_offline(bool isRoomListed)
    {
        // With a listed room it is joining that fails, and without one it is opening a new room.
        if (isRoomListed) Rooms.Listed = [Room("quay", 7)];
        // The account still works, so the player is logged in and only the rooms are missing.
        Rooms.IsOutOfReach = true;
        Open();
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld && IsCalm);
        Assert.True(Manager.IsSingleplayer);
        Assert.Contains("Playing in offline mode.", Told);
    }

    [Fact]
    public void A_player_refused_by_the_server_is_told_why_and_plays_offline()
    {
        const string Full = "The server is full. Please tell its owner.";
        (Account.IsIn, Account.CanConnect, Account.Refused) = (false, false, Full);
        Open();
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld && IsCalm);
        Assert.True(Manager.IsSingleplayer);
        // The refusal is the only message; the usual "Playing in offline mode." does not follow
        // it.
        Assert.Equal([Full], Told);
    }

    [Fact]
    public void A_player_with_another_version_than_the_server_is_told_and_plays_offline()
    {
        Rooms.Listed = [Room("quay", 7)];
        // Unlike a full room, this must not lead to a new room, since the same server would refuse
        // that as well.
        Refuse("quay", new StartGameResult(ShutdownReason.OtherVersion));
        Open();
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld && IsCalm);
        Assert.True(Manager.IsSingleplayer);
        Assert.Equal(["Game and server have different versions. Please update both.", "Playing in offline mode."], Told[^2..]);
    }

    [Fact]
    public void A_player_who_picked_a_full_room_is_told_and_can_pick_again()
    {
        Rooms.Listed = [Room("quay", 7)];
        Refuse("quay", new StartGameResult(ShutdownReason.GameIsFull));
        Open();
        Manager.JoinSpecificRoom("quay", null);
        RunUntil(() => Told.Contains("This room is full. Please pick another room."));
        // The menu must be usable again within a second. Only one refusal was prepared, so the
        // second press gets in.
        Assert.InRange(RunUntil(() => IsCalm && Manager.IsLobbyReady), 0, 1);
        Manager.JoinSpecificRoom("quay", null);
        RunUntil(() => IsInWorld);
    }

    [Fact]
    public void One_loading_screen_covers_the_whole_change_of_rooms()
    {
        Open();
        var loading = LoadingScreen.Build().Get<LoadingScreenSingleton>()!;
        Manager.JoinSpecificRoom("quay", null);
        RunUntil(() => IsInWorld && IsCalm && !loading.isVisible);
        // Holds the player in the menu, halfway between the rooms, for as long as the lobby does
        // not answer.
        Rooms.LobbyAnswersAfter = new();
        _ = Manager.ChangeRoomsAsync("pier", null);
        RunUntil(() => IsInMenu);
        Run(2);
        // Being in the menu for 2 seconds must not take the screen away, because the change is not
        // finished yet.
        Assert.True(loading.isVisible);
        Rooms.LobbyAnswersAfter.SetResult();
        RunUntil(() => IsInWorld && IsCalm && !loading.isVisible);
        Assert.Equal("pier", Manager.Runner!.SessionName);
    }

    [Theory]
    [InlineData(null, false)]
    [InlineData("jp", false)] // where the friend drove
    [InlineData(null, true)] // the old room is empty
    public void A_player_returns_to_their_old_room_when_a_friends_room_is_closed(string? region, bool wasAlone)
    {
        var gone = new StartGameResult(ShutdownReason.GameNotFound);
        Refuse("pier", gone);
        Open();
        Manager.CreateCustomRoom("quay", isPrivate: true, "quay");
        RunUntil(() => IsInWorld && IsCalm);
        // The old room no longer exists, so the player has to open it again under the same name
        // and not just join it.
        if (wasAlone) Rooms.Closed.Add("quay");
        _ = Manager.ChangeRoomsAsync("pier", region);
        RunUntil(() => Told.Contains("This room is no longer available. Please pick another room."));
        RunUntil(() => IsInWorld && IsCalm);
        // The room, its code and the region must be the old ones, even if the friend's room was
        // looked for in "jp".
        Assert.Equal(("quay", "quay", "eu"), (Manager.Runner!.SessionName, Manager.CodeForFriends, Manager.ConnectedRegionCode));
        // A private room that is opened again must stay hidden from others.
        Assert.Equal(("eu", false), (Rooms.LastWish!.Settings!.FixedRegion, Rooms.LastWish.IsVisible));
    }

    /// <summary>Rooms for players who drive alone all have the same name, so two players who fail in this way would meet there.</summary>
    [Fact]
    public void An_offline_player_gets_a_new_room_when_a_friends_room_is_closed()
    {
        Refuse("pier", new StartGameResult(ShutdownReason.GameNotFound));
        // With the rooms down, Play leads into the offline world, from which the player then tries
        // to follow a friend.
        Rooms.IsDown = true;
        Open();
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld && Manager.IsSingleplayer);
        Rooms.IsDown = false;
        _ = Manager.ChangeRoomsAsync("pier", "eu");
        RunUntil(() => Told.Contains("This room is no longer available. Please pick another room."));
        RunUntil(() => IsInWorld && IsCalm);
        // A new code, and not the "OfflineRoom" that the player came from.
        Assert.Matches("^[a-z0-9]{6}$", Manager.Runner!.SessionName);
    }

    [Fact]
    public void A_change_of_rooms_is_cancelled_when_the_account_signs_in_elsewhere()
    {
        Drive();
        var loading = LoadingScreen.Build().Get<LoadingScreenSingleton>()!;
        _ = Manager.ChangeRoomsAsync("pier", null);
        // The signal comes before the change has had a single frame, so the way into the next room
        // is still ahead and has to be stopped.
        NetworkCoordinationBus.RaiseSignal(NetworkCoordinationBus.SignalType.SessionReplacementDetected, "session_replaced");
        RunUntil(() => IsInMenu && IsCalm);
        Run(5);
        // Besides the return to the menu, the block on reconnecting must be in place, and the
        // loading screen of the cancelled change must be gone.
        Assert.Equal((true, true, false), (IsInMenu, NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect, loading.isVisible));
    }

    [Fact]
    public void Joining_a_room_is_retried_when_the_servers_answer_is_lost()
    {
        Rooms.Listed = [Room("quay", 7)];
        Refuse("quay", new StartGameResult(ShutdownReason.ServerGone));
        Open();
        Manager.JoinSpecificRoom("quay", null);
        // One lost answer is made good within 2 seconds and without another press.
        Assert.InRange(RunUntil(() => IsInWorld), 0, 2);
        Assert.Equal(["quay", "quay"], Rooms.SeatsAsked);
    }

    [Fact]
    public void The_message_for_a_closed_room_mentions_a_code_only_if_one_was_typed()
    {
        // Two refusals, one for each of the two ways of joining below.
        Refuse("Q7", new(ShutdownReason.GameNotFound), new(ShutdownReason.GameNotFound));
        Open();
        Manager.JoinSpecificRoom("Q7", null); // a friend's
        RunUntil(() => Told.Contains("This room is no longer available. Please pick another room.") && IsCalm && Manager.IsLobbyReady);
        Manager.JoinRoomByPass("Q7");
        RunUntil(() => Told.Contains("No room in this region has this code."));
    }

    [Fact]
    public void A_player_who_tries_codes_too_fast_is_told_to_wait()
    {
        Refuse("Q7", new StartGameResult(ShutdownReason.TooManyTries));
        Open();
        Manager.JoinRoomByPass("Q7");
        RunUntil(() => Told.Contains("Too many attempts. Please wait a minute."));
        // The general message must not be added to the precise one.
        Assert.DoesNotContain("Failed to join. Please try again.", Told);
    }

    [Fact]
    public void Taking_over_a_lost_session_is_retried_with_growing_pauses()
    {
        Rooms.Listed = [Room("quay", 1)];
        Refuse("quay", new(ShutdownReason.Error, Conflict), new(ShutdownReason.Error, Conflict));
        Open();
        Manager.JoinSpecificRoom("quay", null);
        // Play is pressed while the join is still waiting, which must not start a second one.
        Manager.StartPlayNow(); // an impatient player
        Assert.Equal("Starting game, please wait...", Told[^1]);
        // Two conflicts cost pauses of 0.3 and 0.6 s, and the third request succeeds. The upper
        // limit leaves half a second for the join itself.
        Assert.InRange(RunUntil(() => Manager.IsMultiplayer), 0.9, 1.4); // 0.3 + 0.6
        Assert.Contains("Taking over previous session...", Told);
        // The text alone does not make a conflict; the reason must be Error, too.
        Assert.False(NetworkConnectionManager.IsSameAccountJoinConflict(new(ShutdownReason.GameIsFull, Conflict)));
    }

    [Fact]
    public void A_private_room_can_be_joined_by_code_from_another_region()
    {
        Open();
        // A new room is opened in the player's own region, so a code that names another one is
        // refused, and the message offers the right form.
        Manager.CreateCustomRoom("ignored", isPrivate: true, "jp:Q7");
        RunUntil(() => Told.Contains("Private room code region 'jp' does not match your current region 'eu'. Share 'eu:Q7' instead."));
        // A region of one letter is not valid, and the wrong code must not move the player out of
        // "eu".
        Manager.JoinRoomByPass("j:Q7");
        Assert.Equal(("Private room code is invalid. Use format code or region:code.", "eu"), (Told[^1], Manager.ConnectedRegionCode));
        // Capitals and spaces around the colon are accepted.
        Manager.JoinRoomByPass("JP : Q7");
        RunUntil(() => IsInWorld && IsCalm);
        // MayCreate is false, so that a wrong code leads to an error and not to a new, empty room.
        Assert.Equal(("Q7", "jp", false), (Rooms.LastWish!.SessionName, Manager.ConnectedRegionCode, Rooms.LastWish.MayCreate));

        Manager.LeaveGameAndReturnToMenu();
        RunUntil(() => IsInMenu && IsCalm);
        // The friend's room is given in small letters, but the code to pass on keeps the form in
        // which the player typed it.
        Manager.JoinSpecificRoom("q7", null); // back through a friend
        RunUntil(() => IsInWorld && IsCalm);
        Assert.Equal("Q7", Manager.CodeForFriends);
    }

    [Theory]
    [InlineData(true, "eu:Q7")]
    [InlineData(false, "")]
    public void The_player_list_shows_the_code_of_a_private_room_only(bool isPrivate, string code)
    {
        Open();
        Manager.CreateCustomRoom("track", isPrivate, "Q7");
        RunUntil(() => IsInWorld && IsCalm);
        var screen = Canvas.New("Road", 1).Area;
        var list = PlayerListController.Build(screen, PlayerDetailPanel.Build(screen));
        list.Object.SetActive(true);
        // A public room shows neither text nor field, although a code was given when it was
        // opened. For a private one the region is put in front, so that the code works from
        // elsewhere.
        Assert.Equal((code, isPrivate), (list.codeText.Content, list.codeText.Object.IsActive));
    }

    [Theory]
    [InlineData(" eu:ABC12 ", "eu", "ABC12")]
    [InlineData("EU : ABC12", "eu", "ABC12")]
    [InlineData("ASİA:ABC12", "asia", "ABC12")]
    [InlineData("ｅｕ：ＡＢＣ１２", "eu", "ABC12")]
    [InlineData("ABC12", "", "ABC12")]
    [InlineData("eu:AB:C", "eu", "AB:C")]
    [InlineData(":ABC", "", ":ABC")]
    [InlineData("eu:", null, null)]
    [InlineData(" ", null, null)]
    public void Private_room_codes_are_parsed_into_region_and_room(string text, string? region, string? room)
    {
        Assert.Equal(room is not null, NetworkConnectionManager.TryParsePrivateRoomShareCode(text, out string foundRegion, out string foundRoom));
        if (room is not null) Assert.Equal((region, room), (foundRegion, foundRoom));
    }

    [Fact]
    public void Generated_room_codes_contain_no_ambiguous_characters()
    {
        // The pattern takes i, l, 1, o and 0 out of the letters and digits, which leaves 31
        // characters. A hundred codes are tried because each one is random.
        for (int i = 0; i < 100; i++) Assert.Matches("^[a-z0-9-[il1o0]]{6}$", CreatePanelManager.GenerateCode());
    }

    // ---- regions

    [Fact]
    public void A_late_lobby_answer_does_not_undo_a_switch_of_region()
    {
        // The first lobby is left waiting. Entries after the field is set to null below are
        // answered at once.
        var late = Rooms.LobbyAnswersAfter = new();
        UserDetails.Instance!.LanguageCode = "de"; // a language that the region does not have
        Open();
        Assert.Equal(NetworkConnectionManager.ConnectionState.Connecting, Manager.State);
        Rooms.LobbyAnswersAfter = null;
        var choice = LanguageRegionManager.Instance!.SwitchToRegion("jp");
        RunUntil(() => choice.IsCompleted);
        // Only now does the first region answer, when the player is already in the second one.
        late.SetResult();
        Run(1);
        // The language follows the region: "jp" does not offer "de", so "ja" is used.
        Assert.Equal(("jp", true, "ja"), (Manager.ConnectedRegionCode, Manager.IsLobbyReady,
            LanguageRegionManager.Instance!.CurrentMatchmakingLanguage?.Code));
        Assert.Equal("Japan", LanguageRegionManager.Instance.EffectiveRegion.Name);
        Assert.Equal("jp", UserDetails.Instance!.LastConnectedRegionCode);
    }

    [Fact]
    public void The_last_region_picked_wins()
    {
        Open();
        // The lobby in "jp" does not answer until after "eu" was picked and entered, so the older
        // choice is the last to finish.
        var late = Rooms.LobbyAnswersAfter = new();
        var first = LanguageRegionManager.Instance!.SwitchToRegion("jp");
        Run(0.5);
        Rooms.LobbyAnswersAfter = null;
        var second = LanguageRegionManager.Instance.SwitchToRegion("eu");
        Run(0.5);
        late.SetResult();
        RunUntil(() => first.IsCompleted && second.IsCompleted);
        Assert.Equal(("Europe", "eu", true), (LanguageRegionManager.Instance.CurrentRegion.Name, Manager.ConnectedRegionCode, Manager.IsLobbyReady));
    }

    [Fact]
    public void A_region_picked_while_the_menu_reconnects_is_used()
    {
        Open();
        var own = Rooms.LobbyAnswersAfter = new();
        Manager.LeaveGameAndReturnToMenu();
        // Waits for the moment when the menu is open but its own connection still hangs on the
        // first answer.
        RunUntil(() => !Manager.IsMenuTransitionInProgress && Manager.State == NetworkConnectionManager.ConnectionState.Connecting);
        // A second source, so that the menu's answer and that of the picked region can be given
        // one after the other.
        var picked = Rooms.LobbyAnswersAfter = new();
        Told.Clear();
        var choice = LanguageRegionManager.Instance!.SwitchToRegion("jp");
        Run(0.5);
        own.SetResult();
        Run(0.5);
        picked.SetResult();
        RunUntil(() => choice.IsCompleted);
        Run(1);
        Assert.Equal(("Japan", "jp", true), (LanguageRegionManager.Instance.CurrentRegion.Name, Manager.ConnectedRegionCode, Manager.IsSessionReady));
        // The menu's own attempt was overtaken, which is no failure, so the player must not read
        // of one.
        Assert.Empty(Told);
    }

    [Theory]
    [InlineData(true, false)]
    [InlineData(true, true)] // a friend drives there
    [InlineData(false, false)] // the player is not logged in
    public void A_player_stays_in_their_region_when_another_one_is_unreachable(bool isIn, bool hasFriend)
    {
        Account.IsIn = Account.CanConnect = isIn;
        Open();
        // The state differs between the cases, since a player who is not logged in has no
        // connection to return to.
        var before = (Manager.State, Manager.ConnectedRegionCode);
        Told.Clear();
        Rooms.IsDown = true;
        if (hasFriend) Manager.JoinSpecificRoom("track", "jp");
        else _ = LanguageRegionManager.Instance!.SwitchToRegion("jp");
        RunUntil(() => Told.Count > 0);
        // The rooms come back after the failure was reported, so that the way back to the player's
        // own region can succeed.
        Rooms.IsDown = false;
        RunUntil(() => IsCalm && (Manager.State, Manager.ConnectedRegionCode) == before);
        // The failed attempt must not stay behind as the player's choice.
        Assert.Equal("Auto", LanguageRegionManager.Instance!.CurrentRegion.Name);
    }

    [Theory]
    [InlineData(ShutdownReason.GameNotFound, "No room in this region has this code.")]
    [InlineData(ShutdownReason.ServerGone, "Failed to join. Please try again.")]
    [InlineData(ShutdownReason.NotAuthenticated, "Authentication required to join a room.")]
    public void A_player_stays_in_their_region_when_joining_a_room_in_another_one_fails(ShutdownReason reason, string read)
    {
        // Nine equal refusals, because some reasons are tried again and a later attempt must not
        // succeed.
        Refuse("Q7", [.. Enumerable.Repeat(new StartGameResult(reason), 9)]);
        Open();
        Manager.JoinRoomByPass("jp:Q7");
        RunUntil(() => Told.Contains(read) && IsCalm && Manager.IsLobbyReady);
        // Both the connection and the choice shown to the player must be as before.
        Assert.Equal(("eu", "Auto"), (Manager.ConnectedRegionCode, LanguageRegionManager.Instance!.CurrentRegion.Name));
    }

    [Theory]
    [InlineData("eu")]
    [InlineData("auto")]
    public void A_player_who_joined_a_friend_in_another_region_can_switch_back(string own)
    {
        Open();
        var regions = LanguageRegionManager.Instance!;
        var choice = regions.SwitchToRegion(own);
        RunUntil(() => choice.IsCompleted);
        Manager.JoinSpecificRoom("track", "jp");
        RunUntil(() => IsInWorld && IsCalm);
        Manager.LeaveGameAndReturnToMenu();
        RunUntil(() => IsInMenu && IsCalm && Manager.IsLobbyReady);
        // After the visit the menu stays in the friend's region and says so, whatever the player
        // had chosen before.
        Assert.Equal(("jp", "jp"), (Manager.ConnectedRegionCode, regions.CurrentRegion.Code));
        choice = regions.SwitchToRegion(own);
        RunUntil(() => choice.IsCompleted);
        // "auto" has to lead to the nearest region again and not to "jp", where the player was
        // last.
        Assert.Equal(("eu", own), (Manager.ConnectedRegionCode, regions.CurrentRegion.Code));
    }

    /// <summary>
    /// The limit lies between 23 and 25 hours. The player's country is "DE" in each case, so "FR"
    /// stands for a last visit from somewhere else. If the last region is the nearest anyway, the
    /// choice stays at "auto".
    /// </summary>
    [Theory]
    [InlineData("jp", 23, "DE", "jp", "jp")] // and the choice shows it, so that the player finds friends there
    [InlineData("eu", 23, "DE", "eu", "auto")]
    [InlineData("jp", 25, "DE", "eu", "auto")] // too old, so the nearest
    [InlineData("jp", 1, "FR", "eu", "auto")] // the player has moved
    public void The_last_region_is_reused_if_recent_and_the_country_is_the_same(string last, int hoursAgo, string country, string expected, string choice)
    {
        var details = UserDetails.Instance!;
        (details.LastConnectedRegionCode, details.LastConnectedRegionCountryIso2, details.CurrentCountryIso2) = (last, country, "DE");
        details.LastConnectedRegionUtc = Clock.UtcNow.AddHours(-hoursAgo).ToString("o");
        Open();
        Run(0.1);
        // The first lobby counts, so the game must not go through another region before it reaches
        // the right one.
        Assert.Equal((expected, choice), (Rooms.LobbiesEntered[0], LanguageRegionManager.Instance!.CurrentRegion.Code));
    }

    // ---- when things break

    void Drive()
    {
        Open();
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld && IsCalm);
        // What was said on the way in is dropped, so that tests can compare the whole of Told with
        // what follows.
        Told.Clear();
    }

    const double LongestHope = 16; // s for which a server may come back

    void KillServer()
    {
        (Rooms.IsDown, Account.CanConnect, Account.IsOpen) = (true, false, false);
        // The rooms are cut after the flags are set, or the game could rejoin at once.
        // Account.IsOpen is not set back by the tests, because reconnecting has to do that.
        Rooms.CutAll();
    }

    [Fact]
    public void Damaged_island_files_are_not_reported_as_a_lost_connection()
    {
        Open();
        Told.Clear();
        // Puts a scene that fails to load in place of the land, while the connection itself stays
        // good.
        SceneLoader.Register("Land", static () => { }, static () => Task.FromException(new FileNotFoundException("There is no manifest")));
        Manager.StartPlayNow();
        RunUntil(() => Told.Count > 0 && IsInMenu && IsCalm);
        Assert.Contains("The island's files are damaged or out of date.", Told);
        Assert.DoesNotContain("Connection lost. Returning to menu...", Told);
    }

    [Fact]
    public void After_a_server_crash_the_player_returns_to_the_menu_and_reconnects()
    {
        Drive();
        KillServer();
        Assert.InRange(RunUntil(() => IsInMenu && IsCalm), 0, LongestHope);
        Assert.Equal(["Connection lost. Returning to menu...", "Playing in offline mode."], Told);

        Account.Attempts = 0;
        Run(57);
        Assert.Equal(3, Account.Attempts); // after 4, 8 and 16 seconds; the first came at once
        // The attempts come at 4, 12 and 28 seconds and the next one at 58, so 57 seconds show
        // three and 60 show four.
        Run(3);
        Assert.Equal(4, Account.Attempts);
        Assert.Single(Told, "Offline. Retrying again in a few minutes.");
        (Rooms.IsDown, Account.CanConnect) = (false, true);
        // The pauses have grown to minutes by now, so this is long enough to include the next
        // attempt.
        Run(303);
        Assert.True(Manager.IsSessionReady && !Manager.IsMenuRetryLoopActive);

        Manager.StartPlayNow(); // and the next loss is noticed as the first was
        RunUntil(() => IsInWorld && IsCalm);
        KillServer();
        Assert.InRange(RunUntil(() => IsInMenu && IsCalm), 0, LongestHope);
    }

    [Fact]
    public void A_player_is_told_when_the_server_was_updated_to_another_version()
    {
        Drive();
        // The last room asked for is the one the player is in. The refusal waits there for the
        // attempt to rejoin after the cut.
        Rooms.Refusals[Rooms.SeatsAsked[^1]] = new([new(ShutdownReason.OtherVersion)]);
        Rooms.CutAll();
        RunUntil(() => IsInMenu && IsCalm);
        Assert.Equal("Game and server have different versions. Please update both.", Told[0]);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)] // the login has expired meanwhile
    public void A_failed_join_does_not_stop_the_menu_from_reconnecting(bool isIn)
    {
        Open();
        (Rooms.IsDown, Account.CanConnect, Account.IsOpen, Account.IsIn) = (true, false, false, isIn);
        // The join has to fall into the pause between two attempts, when the loop is waiting.
        RunUntil(() => Manager.State == NetworkConnectionManager.ConnectionState.Offline && Manager.IsMenuRetryLoopActive);
        Manager.JoinSpecificRoom("track", null); // a friend's, as it seems
        Run(1);
        (Rooms.IsDown, Account.CanConnect) = (false, true);
        // The next attempt can be minutes away, so the usual limit would be too short.
        RunUntil(() => Manager.IsSessionReady, 400);
    }

    [Theory]
    [InlineData(2)] // the player returns while the game still tries to reconnect
    [InlineData(20)]
    public void A_connection_lost_in_the_background_is_explained_in_the_menu(double seconds)
    {
        Drive();
        GameLoop.Pause(true);
        Run(1);
        // The server ends while the game is paused, so the loss is noticed in the background or on
        // the return.
        KillServer();
        // 20 seconds are more than the 16 for which the game hopes to get back into the room, so
        // in that case the hope is over when the player returns.
        Run(seconds);
        GameLoop.Pause(false);
        RunUntil(() => IsInMenu && IsCalm);
        Assert.Equal("Connection lost while the game was in the background.", Told[0]);
    }

    /// <summary>Otherwise a free place on the road would be chosen before these cars are known.</summary>
    [Fact]
    public void All_parked_cars_are_loaded_when_a_player_enters_a_room()
    {
        const string ParkedCar = "parked car";
        RoomRunner.AddTemplate(ParkedCar, static () => new SceneObject(ParkedCar), fetch: static () => { });
        Open();
        Rooms.Listed = [Room("harbour", 1)];
        var bob = Rooms.Open("harbour").Join("bob");
        Run(0.1);
        bob.Receive();
        // Bob announces the cars before the player joins, so they belong to what the room already
        // holds.
        for (int i = 0; i < 7; i++) bob.Peer.Announce(bob.Peer.Prepare(StableHash.Of(ParkedCar), [new()]));
        Manager.StartPlayNow();
        // There is no further Run after this, because the cars must be there as soon as the world
        // counts as entered.
        RunUntil(() => IsInWorld && IsCalm);
        var met = new List<NetworkedObject>();
        SceneLoader.FindAll(met);
        Assert.Equal(7, met.Count(static one => one.Object.Name == ParkedCar));
    }

    [Fact]
    public void A_player_whose_room_ends_rejoins_it_without_a_message()
    {
        Drive();
        var me = RoomRunner.LocalPlayer;
        for (int i = 0; i < 3; i++)
        {
            Rooms.CutAll();
            // Drive asked for one seat and each cut adds one, so there are i + 2 requests after
            // the cut number i.
            Assert.InRange(RunUntil(() => !RoomRunner.IsBetweenRooms && Rooms.SeatsAsked.Count == i + 2), 0, 0.5);
            Run(1);
            Assert.True(IsInWorld && IsCalm && Manager.IsMultiplayer);
            // The player keeps their number, and the count of 1 shows that the former self does
            // not stay in the room as a second player.
            Assert.Equal((me, 1), (RoomRunner.LocalPlayer, RoomRunner.Players.Count));
        }
        Assert.Single(Rooms.SeatsAsked.Distinct());
        Assert.Empty(Told);
        // After three quick returns, a real loss must still end in the menu and not in endless
        // attempts.
        KillServer();
        Assert.InRange(RunUntil(() => IsInMenu && IsCalm), 0, LongestHope);
    }

    /// <summary>
    /// The game keeps the player on the road for up to 16 seconds: 12 are within that time and 17
    /// are beyond it.
    /// </summary>
    [Theory]
    [InlineData(12, false, true)]
    [InlineData(17, false, false)]
    [InlineData(12, true, true)] // the server restarts
    public void A_player_stays_in_the_room_during_a_short_connection_loss(double seconds, bool hasServerEnded, bool staysOnRoad)
    {
        Drive();
        (Rooms.IsOutOfReach, Rooms.IsDown) = (true, hasServerEnded);
        Rooms.CutAll();
        Run(seconds);
        Rooms.IsOutOfReach = Rooms.IsDown = false;
        Run(1);
        // A short loss must pass without a word, while a long one has to take the player off the
        // road with a message.
        Assert.Equal((staysOnRoad, staysOnRoad), (IsInWorld && !RoomRunner.IsBetweenRooms, Told.Count == 0));
    }

    [Fact]
    public void A_chat_message_stays_in_its_field_while_the_connection_is_lost()
    {
        Drive();
        Rooms.Open(Manager.Runner!.SessionName).Join("bob");
        new SceneObject("chat").Add<ChatService>();
        var window = ChatUIController.Build(Canvas.New("road").Area);
        window.SetChatVisibility(true);
        Run(1);
        Rooms.IsOutOfReach = true;
        Rooms.CutAll();
        Run(1);
        window.inputField.Text = "Are you there?";
        window.SendMessage();
        // The message is neither taken from the field nor put into the history as if it had been
        // sent.
        Assert.Equal(("Are you there?", 0), (window.inputField.Text, ChatService.Instance!.GetHistory().Count));
        Rooms.IsOutOfReach = false;
        Run(2);
        // The text is still in the field, so it goes out now without being typed again.
        window.SendMessage();
        Assert.Equal(("", 1), (window.inputField.Text, ChatService.Instance.GetHistory().Count));
    }

    /// <summary>The server ends after so many frames of a start. The player must be in the menu or alone in the world, and nothing may keep waiting.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(3)]
    [InlineData(4)]
    [InlineData(5)]
    [InlineData(6)]
    [InlineData(8)]
    [InlineData(10)]
    public void A_server_crash_while_joining_never_leaves_the_player_stuck(int frames)
    {
        Open();
        Manager.StartPlayNow();
        // A frame is taken as 0.05 s, so the server ends between 0 and 0.5 s after the press.
        Run(frames * 0.05);
        KillServer();
        RunUntil(() => IsCalm && (IsInMenu || IsInWorld && Manager.IsSingleplayer), most: LongestHope);
        Run(3);
        // Checked again after 3 seconds, because something left waiting could still move the
        // player out of a state that was only passed through.
        Assert.True(IsCalm && (IsInMenu || IsInWorld && Manager.IsSingleplayer));
        if (IsInWorld) return;
        // From the menu, Play must lead into the world even though the server is still gone, which
        // can only be the offline one.
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld && IsCalm, most: 20);
    }

    [Fact]
    public void A_player_returns_to_the_menu_when_the_world_does_not_finish_loading()
    {
        // This empty scene never delivers the layout, so the player is in the world but loading
        // does not finish.
        SceneLoader.Register("Layout", static () => { });
        Open();
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld);
        // The time counts from the moment the player is in the world, and the wait is given up
        // after about 15 seconds.
        Assert.InRange(RunUntil(() => IsInMenu && IsCalm), 14, 17);
        Assert.Contains("Timed out waiting for map layout data.", Told);
        Assert.False(RoomRunner.IsRunning);
    }

    /// <summary>The menu had failed to reconnect, and was waiting for its next attempt.</summary>
    [Fact]
    public void Play_goes_online_at_the_first_press_after_a_long_connection_loss()
    {
        Open();
        (Rooms.IsDown, Account.CanConnect, Account.IsOpen, Account.IsIn, Account.HasRunOut) = (true, false, false, false, true);
        // Two minutes bring the menu into one of its long pauses, so Play cannot rely on the next
        // attempt coming soon.
        Run(120);
        Assert.Equal(NetworkConnectionManager.ConnectionState.Offline, Manager.State);
        Manager.StartPlayNow();
        Run(3);
        (Rooms.IsDown, Account.CanConnect) = (false, true); // a laptop needs a moment for its network
        // The first press has to survive the 3 seconds without a network and then succeed quickly,
        // with no second press.
        RunUntil(() => IsInWorld && IsCalm, most: 5);
        Assert.True(Manager.IsMultiplayer);
    }

    [Theory]
    [InlineData(false, false)]
    [InlineData(true, false)] // otherwise the two machines would throw each other out
    [InlineData(false, true)]
    public void After_a_sign_in_elsewhere_the_game_reconnects_only_when_asked_to(bool isLeaving, bool hasTokenRunOut)
    {
        Drive();
        // In this case the signal comes while the player is already on the way to the menu.
        if (isLeaving) Manager.LeaveGameAndReturnToMenu();
        NetworkCoordinationBus.RaiseSignal(NetworkCoordinationBus.SignalType.SessionReplacementDetected, "session_replaced");
        RunUntil(() => IsInMenu && IsCalm);
        Assert.Equal("Signed in on another device. Press Play to reconnect.", Told[^1]);
        Account.Attempts = 0;
        Run(60);
        // A whole minute without one attempt shows that the game does not try to take the account
        // back by itself.
        Assert.Equal((0, true), (Account.Attempts, NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect));
        Account.IsIn = !hasTokenRunOut;
        Manager.StartPlayNow();
        RunUntil(() => IsInWorld && IsCalm);
        // Pressing Play lifts the block, so that later losses are handled in the usual way again.
        Assert.True(Manager.IsMultiplayer && !NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect);
    }

    [Theory]
    [InlineData(3, false)] // a laptop needs a moment for its network
    [InlineData(60, true)]
    public void Reclaiming_the_account_shows_the_loading_screen_and_may_end_offline(double secondsWithout, bool isAlone)
    {
        Drive();
        NetworkCoordinationBus.RaiseSignal(NetworkCoordinationBus.SignalType.SessionReplacementDetected, "session_replaced");
        RunUntil(() => IsInMenu && IsCalm);
        var loading = new SceneObject("loading").Add<LoadingScreenSingleton>(static screen => screen.canvas = new("cover"));
        Account.CanConnect = false;
        Manager.StartPlayNow();
        // No time has passed since the press, so the screen must appear at once and not only when
        // the connection is made.
        Assert.True(loading.isVisible);
        // The case of 60 seconds is cut to 20 here. Since CanConnect then stays false, the game
        // must have given up by the end of the 5 seconds below.
        Run(Math.Min(secondsWithout, 20));
        Account.CanConnect = !isAlone;
        RunUntil(() => IsInWorld && IsCalm, most: 5);
        // Whoever ends up alone must have read so last, and whoever gets online must not.
        Assert.Equal((isAlone, isAlone), (Manager.IsSingleplayer, Told[^1] == "Playing in offline mode."));
    }
}
