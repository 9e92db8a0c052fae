/*
 * Checks what a game believes, shows and announces about friendships, with each player in a
 * PeerWorld of one PeerTown. A test changes a world through Do, lets town.Run pass time and carry
 * messages to the others, and reads the result through Ask. Singletons such as
 * FriendManager.Instance are read inside Do or Ask, so that they belong to that player's world.
 * The lambdas there are static and capture nothing: values go in as arguments and come out as
 * results.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Friends;
using Kestrava.Game.Social.Room;
using Kestrava.Realtime;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.Social;

/// <summary>What games in one room tell each other about friendships, and which messages must not be believed.</summary>
public sealed class FriendTests : IDisposable
{
    readonly PeerTown town = new(RoadQuality.Everyday);
    readonly PeerWorld ann, bob;

    /// <summary>
    /// xUnit makes a new instance for each test, so each one starts with a fresh town. The wait
    /// covers one direction only: Bob's world knows Ann's character, which his RPC calls need.
    /// Tests that need Bob's character in Ann's world wait for it themselves.
    /// </summary>
    public FriendTests()
    {
        (ann, bob) = (Enter("ann"), Enter("bob"));
        Assert.True(town.RunUntil(() => bob.Ask(static () => CharacterManager.FindByUserId("ann") != null)));
    }

    public void Dispose() => town.Dispose();

    /// <summary>
    /// The order matters: the templates and the FriendManager come first, then the account, and
    /// Spawn last, because it takes UserDetails.Instance. The half second passes for the whole
    /// town, so entering somebody in the middle of a test moves the other worlds on too.
    /// </summary>
    PeerWorld Enter(string userId)
    {
        var world = town.Enter(userId, static () =>
        {
            new SceneObject("people").Add<CharacterRegistryHolder>(holder => holder.characterRegistry = CharacterContent.Register());
            CharacterTemplate.Register();
            new SceneObject("friends").Add<FriendManager>();
        });
        world.Do(static (string id) => UserDetails.Instance = new() { Account = new() { UserId = id, Username = id } }, userId);
        town.Run(0.5);
        world.Do(static () => CharacterTemplate.Spawn(1, UserDetails.Instance));
        return world;
    }

    string WhatBobIsToAnn => ann.Ask(static () => FriendManager.Instance!.GetFriendStatus("bob").ToString());

    [Fact]
    public void A_player_cannot_accept_their_own_friend_request()
    {
        ann.Do(static () => FriendManager.Instance!.AddOrUpdateReceivedRequest("1", "bob", "Bob"));
        bob.Do(static () => CharacterManager.FindByUserId("ann")!.RPC_BecameFriends("bob"));
        // Half a second is enough for an RPC to take effect, as
        // A_player_can_end_only_their_own_friendships shows. A status that is still Incoming
        // therefore means that Bob's claim was ignored, not that it is late.
        town.Run(0.5);
        Assert.Equal(nameof(FriendStatus.Incoming), WhatBobIsToAnn);
    }

    [Fact]
    public void Join_buttons_ignore_clicks_right_after_the_friend_list_changes()
    {
        ann.Do(static () =>
        {
            FriendListManager.Build(Canvas.New("menu").Area);
            FriendManager.Instance!.OnFriendRequestAccepted("1", "bob", "Bob");
            FriendManager.Instance.OnFriendRequestAccepted("2", "cem", "Cem");
        });
        Assert.True(CanJoinCemAfter(0.5));
        // This changes the list again, so the buttons close once more. The runs add up: the two
        // reads below come 0.1 s and 0.6 s after the change.
        ann.Do(static () => FriendManager.Instance!.ApplyFriendPresence(new() { FriendId = "cem", AppOnline = true }));
        Assert.False(CanJoinCemAfter(0.1));
        Assert.True(CanJoinCemAfter(0.5));

        bool CanJoinCemAfter(double seconds)
        {
            town.Run(seconds);
            return ann.Ask(static () =>
            {
                var rows = new List<FriendListItemUI>();
                Engine.Scenes.SceneLoader.FindAll(rows);
                return rows.Find(static row => row.UserId == "cem")!.joinButton.WasSeen;
            });
        }
    }

    [Fact]
    public void A_friend_coming_online_does_not_disturb_the_list_of_requests() => Assert.Equal((true, false), ann.Ask(static () =>
    {
        var menu = Canvas.New("menu").Area;
        FriendPanelManager.Build(menu);
        FriendManager.Instance!.OnFriendRequestAccepted("1", "bob", "Bob");
        FriendManager.Instance.AddOrUpdateReceivedRequest("2", "cem", "Cem");
        FriendPanelManager.Instance!.SwitchToRequestsTab();
        // Cem's row is kept from here on. Bob's presence must leave this very object open to
        // touches, while Dora's request, which does change the list of requests, closes it. That
        // second half shows that the check is able to fail.
        var row = menu.Object.FindInChildren<FriendRequestItem>();
        FriendManager.Instance.ApplyFriendPresence(new() { FriendId = "bob", AppOnline = true });
        bool couldPress = CanPress();
        FriendManager.Instance.AddOrUpdateReceivedRequest("3", "dora", "Dora");
        return (couldPress, CanPress());

        bool CanPress() => row != null && Focus.IsOpenToTouches(row.Object);
    }));

    [Fact]
    public void A_friend_request_notification_closes_when_answered_or_withdrawn()
    {
        ann.Do(static () => NotificationPanel.Build(Canvas.New("notices").Area));
        foreach (string asker in (string[])["bob", "cem"])
        {
            ann.Do(static (string user) => FriendManager.Instance!.AddOrUpdateReceivedRequest($"from {user}", user, user), asker);
            town.Run(0.1);
            Assert.Equal($"{asker} sent you a friend request", ann.Ask(News));
            // Bob's request is withdrawn and Cem's is accepted. The id has to be the one built
            // above from the asker's name, here "from bob".
            if (asker == "bob") ann.Do(static () => FriendManager.Instance!.RemoveReceivedRequest("from bob", "bob"));
            else ann.Do(static () => FriendManager.Instance!.OnFriendRequestAccepted("from cem", "cem", "Cem"));
            town.Run(0.1);
            Assert.Equal("", ann.Ask(News));
        }
    }

    [Fact]
    public void Repeated_friend_requests_stop_showing_notifications()
    {
        ann.Do(static () => NotificationPanel.Build(Canvas.New("notices").Area));
        // Nine requests from Bob with the ids 0 to 8, each withdrawn before the next; three of
        // them come up. Cem's request afterwards still does, so the limit counts for one asker and
        // not for all together.
        Assert.Equal(3, Enumerable.Range(0, 9).Count(number => ComesUp("bob", $"{number}")));
        Assert.True(ComesUp("cem", "of somebody else"));

        bool ComesUp(string asker, string request)
        {
            ann.Do(static ((string User, string Request) from) =>
                FriendManager.Instance!.AddOrUpdateReceivedRequest(from.Request, from.User, from.User), (asker, request));
            town.Run(0.1);
            bool isAsked = ann.Ask(News).Length > 0;
            ann.Do(static (string request) => FriendManager.Instance!.RemoveReceivedRequest(request, null), request);
            town.Run(0.1);
            return isAsked;
        }
    }

    [Fact]
    public void Chat_and_money_transfers_show_the_receivers_current_name()
    {
        // Both panels are given the outdated "Rob" beside the id "bob" and must show the Username
        // of Bob's account, so his character has to be in Ann's world first.
        Assert.True(town.RunUntil(() => ann.Ask(static () => CharacterManager.FindByUserId("bob") != null)));
        Assert.Equal("bob", ann.Ask(static () => ChatUIController.Build(Canvas.New("road").Area).chatTargetSelector
            .EnsureDirectTarget("Rob", default, "bob")!.DisplayName)); // Bob was called "Rob" when he wrote
        ann.Do(static () => PlayerDetailPanel.Build(Canvas.New("road").Area).sendMoneyPanel.Open("bob", "Rob"));
        town.Run(0.1);
        Assert.Equal("bob", ann.Ask(static () => PlayerDetailPanel.Instance!.sendMoneyPanel.receiverText.Content));
    }

    /// <summary>The details open in the place of the list, so a second click hits whatever button is first there.</summary>
    [Fact]
    public void A_double_click_on_a_friend_does_not_end_the_friendship()
    {
        Assert.True(town.RunUntil(() => ann.Ask(static () => CharacterManager.FindByUserId("bob") != null)));
        string[] first = ann.Ask(static () =>
        {
            var details = PlayerDetailPanel.Build(Canvas.New("road").Area);
            details.Show(CharacterManager.FindByUserId("bob"), false);
            string ofStranger = details.actions.Children[0].Get<ButtonLook>()!.Label;
            // The friendship changes which button comes first, so Show is called again: the place
            // that held "Add" must now hold "Message", not a button that ends the friendship.
            FriendManager.Instance!.OnFriendRequestAccepted("1", "bob", "Bob");
            details.Show(CharacterManager.FindByUserId("bob"), false);
            return new[] { ofStranger, details.actions.Children[0].Get<ButtonLook>()!.Label };
        });
        Assert.Equal(["Add", "Message"], first);
    }

    /// <summary>Two players press "Add" for each other at the same moment.</summary>
    [Fact]
    public void A_click_on_Add_does_not_reject_a_request_that_arrives_just_then()
    {
        Assert.True(town.RunUntil(() => ann.Ask(static () => CharacterManager.FindByUserId("bob") != null)));
        ann.Do(static () =>
        {
            PlayerDetailPanel.Build(Canvas.New("road").Area).Show(CharacterManager.FindByUserId("bob"), false);
            FriendManager.Instance!.AddOrUpdateReceivedRequest("1", "bob", "Bob");
        });
        // The label changes to "Reject" at once, but WasSeen is still false, so a click that was
        // aimed at "Add" does not count yet. A second later it is true.
        Assert.Equal("Reject False", ann.Ask(FriendButton));
        town.Run(1);
        Assert.Equal("Reject True", ann.Ask(FriendButton));

        static string FriendButton()
        {
            var button = PlayerDetailPanel.Instance!.addFriendButton;
            return $"{button.Get<ButtonLook>()!.Label} {button.WasSeen}";
        }
    }

    [Fact]
    public void An_accepted_friend_request_is_announced_once()
    {
        string[] said = ann.Ask(static () =>
        {
            InfoToast.Build(Canvas.New("toast").Area);
            // The elements run in order, each on the state left by the one before: Eve's claim has
            // no request behind it and stays silent, Bob's first acceptance is announced, and the
            // same one again is not.
            return (string[])[
                Hear(static friends => friends.OnBecameFriends("eve")), // claimed by Eve herself
                Hear(static friends => friends.OnFriendRequestAccepted("1", "bob", "Bob")),
                Hear(static friends => friends.OnFriendRequestAccepted("1", "bob", "Bob")),
            ];
        });
        Assert.Equal(["", "You and Bob are friends now", ""], said);

        static string Hear(Action<FriendManager> news)
        {
            var toast = InfoToast.Instance!.infoToastText;
            // Cleared first, so that text left by the call before is not taken for news. No time
            // passes until it is read, so the announcement must be set within the call itself.
            toast.Content = "";
            news(FriendManager.Instance!);
            return toast.Content;
        }
    }

    [Fact]
    public void Friend_requests_accepted_together_are_each_announced()
    {
        ann.Do(static () =>
        {
            InfoToast.Build(Canvas.New("toast").Area);
            FriendManager.Instance!.OnFriendRequestAccepted("1", "bob", "Bob");
            FriendManager.Instance!.OnFriendRequestAccepted("2", "eve", "Eve");
        });
        // The toast holds one text at a time. If Eve's replaced Bob's at once, the first wait
        // would fail, and the name given to Assert.True tells which one was missed.
        foreach (string name in (string[])["Bob", "Eve"])
            Assert.True(town.RunUntil(() => ann.Ask(static () => InfoToast.Instance!.infoToastText.Content) == $"You and {name} are friends now"), name);
    }

    static string News() => NotificationPanel.Instance!.Current?.Main ?? "";

    [Fact]
    public void A_friend_who_joins_the_room_is_announced_after_the_loading_screen()
    {
        ann.Do(static () =>
        {
            NotificationPanel.Build(Canvas.New("notices").Area);
            FriendManager.Instance!.OnFriendRequestAccepted("1", "bob", "Bob");
            FriendManager.Instance.OnFriendRequestAccepted("2", "cem", "Cem");
        });
        ann.Do(static () => Templates.Build(LoadingScreen.Build).Get<LoadingScreenSingleton>()!.isVisible = true);
        Enter("cem");
        town.Run(1);
        Assert.Equal("", ann.Ask(News)); // announced only on the road, where Ann can go there
        ann.Do(static () => LoadingScreenSingleton.Instance!.isVisible = false);
        town.Run(0.1);
        Assert.Equal("Cem joined your room", ann.Ask(News));
        // Another notification is shown and declined. That must not use up Cem's news, which is
        // the current one 0.1 s later.
        ann.Do(static () =>
        {
            NotificationPanel.Instance!.Show(NotificationType.NotificationYesNoTime1, "Race?", "", NotificationIcon.None, 10, showDeclineButton: true);
            NotificationPanel.Instance.TriggerDecline();
        });
        town.Run(0.1);
        Assert.Equal("Cem joined your room", ann.Ask(News));
    }

    [Fact]
    public void A_player_can_end_only_their_own_friendships()
    {
        ann.Do(static () =>
        {
            FriendManager.Instance!.OnFriendRequestAccepted("1", "bob", "Bob");
            FriendManager.Instance.OnFriendRequestAccepted("2", "cem", "Cem");
        });
        bob.Do(static () =>
        {
            // Bob names Cem here, whose friendship with Ann is not his to end; only the second
            // call is about his own. One friend left of two, and None for Bob, show that just that
            // one took effect.
            CharacterManager.FindByUserId("ann")!.RPC_FriendRemoved("cem");
            CharacterManager.FindByUserId("ann")!.RPC_FriendRemoved("bob");
        });
        town.Run(0.5);
        Assert.Equal((nameof(FriendStatus.None), 1), (WhatBobIsToAnn, ann.Ask(static () => FriendManager.Instance!.GetAllFriends().Count)));
    }
}
