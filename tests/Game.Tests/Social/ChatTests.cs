/*
 * Runs several players' games in one simulated town and checks who gets which chat line, what
 * survives a lost connection, and how the chat window handles unread lines and unfinished text. A
 * test acts inside one player's game through Do or Ask, where the static instances are that
 * player's own, and calls town.Run so that messages can travel before results are read. The
 * delegates passed in are static: outside values go in as arguments and results come back from
 * Ask. Most delivery checks compare the history written by Heard, in which an asterisk marks a
 * player's own lines.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Saves;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Friends;
using Kestrava.Realtime;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.Social;

/// <summary>Ann, Bob and Cem share a room and talk.</summary>
public sealed class ChatTests : IDisposable
{
    readonly PeerTown town = new(RoadQuality.Everyday);
    readonly PeerWorld ann, bob, cem;

    public ChatTests()
    {
        (ann, bob, cem) = (Enter("ann"), Enter("bob"), Enter("cem"));
        // Lets all three finish joining, so that a test's first message does not depend on who was
        // quicker.
        town.Run(0.5);
    }

    public void Dispose() => town.Dispose();

    PeerWorld Enter(string userId)
    {
        var world = town.Enter(userId, static () =>
        {
            new SceneObject("friends").Add<FriendManager>();
            new SceneObject("chat").Add<ChatService>();
        });
        // The name carries an unclosed markup tag, while the expected histories go by the user id.
        world.Do(static (string id) => UserDetails.Instance = new() { Account = new() { UserId = id, Username = $"<b>{id}" } }, userId);
        return world;
    }

    /// <summary>"dm:ann:bob/ann: hello" for each line that arrived.</summary>
    static string Heard(PeerWorld world) => world.Ask(static () =>
        string.Join("; ", ChatService.Instance!.GetHistory().Select(static line =>
            $"{line.Channel.ConversationKey}/{line.SenderUserId}{(line.IsSelf ? "*" : "")}: {line.Text}")));

    [Fact]
    public void Chat_messages_reach_only_the_players_they_are_meant_for()
    {
        // The text holds a colon, which also separates the parts of a conversation key, and must
        // arrive whole.
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "a:b"));
        town.Run(0.3);
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "bob"), "psst"));
        town.Run(0.3);
        // Only Bob's game learns of the friendship, and Ann's own list stays empty. The friends
        // line still reaches him, so it is the receiver's list that decides.
        bob.Do(static () => FriendManager.Instance!.OnFriendRequestAccepted("1", "ann", "Ann"));
        cem.Do(static () => FriendManager.Instance!.AddOrUpdateReceivedRequest("2", "ann", "Ann")); // only asked, so no friend yet
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Friends(), "dear friends"));
        town.Run(0.3);
        Assert.Equal("global/ann*: a:b; dm:ann:bob/ann*: psst; friends/ann*: dear friends", Heard(ann));
        Assert.Equal("global/ann: a:b; dm:ann:bob/ann: psst; friends/ann: dear friends", Heard(bob));
        Assert.Equal("global/ann: a:b", Heard(cem));
    }

    /// <summary>
    /// Leaves Bob with one line that arrived and one sent just after his connection was
    /// interrupted. It does not run the town after the second line, so the caller decides what
    /// happens while that line is on its way.
    /// </summary>
    void WriteToBobAsHisLineBreaks()
    {
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "bob"), "ready?"));
        town.Run(0.3);
        PeerTown.Interrupt(bob, 100);
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "bob"), "where are you?"));
    }

    [Fact]
    public void Messages_sent_during_a_connection_loss_arrive_once_after_it()
    {
        WriteToBobAsHisLineBreaks();
        // Bob writes while he is cut off. His line must show in his own history at once and reach
        // the others later.
        bob.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "in the tunnel"));
        town.Run(0.3);
        PeerTown.Lose(bob);
        town.Run(1);
        // Ann's second line is still missing here, which proves that it was lost on the way and
        // that the return below delivers it.
        Assert.Equal("dm:ann:bob/ann: ready?; global/bob*: in the tunnel", Heard(bob));
        town.Return(bob);
        // Somebody else joins just as Bob returns, which must not make the room deliver any line
        // twice.
        Enter("dan");
        town.Run(1);
        // The history is in order of arrival. Ann's missed line comes last, although she wrote it
        // before Bob wrote his.
        Assert.Equal("dm:ann:bob/ann: ready?; global/bob*: in the tunnel; dm:ann:bob/ann: where are you?", Heard(bob));
        Assert.Equal("dm:ann:bob/ann*: ready?; dm:ann:bob/ann*: where are you?; global/bob: in the tunnel", Heard(ann));
        Assert.Equal("global/bob: in the tunnel", Heard(cem));
    }

    [Fact]
    public void Missed_messages_arrive_once_after_rejoining_through_the_menu()
    {
        WriteToBobAsHisLineBreaks();
        town.Run(1);
        // Bob leaves the room himself and then joins through a new connection under the same user
        // id, whereas the test above returns with town.Return.
        bob.Do(static () => RoomRunner.Leave());
        town.Run(1);
        bob.Do(static (Connection next) => RoomRunner.Join(next), town.Room.Join("bob"));
        town.Run(1);
        // The first line was already in his history and may not be repeated, and the second must
        // be made up for.
        Assert.Equal("dm:ann:bob/ann: ready?; dm:ann:bob/ann: where are you?", Heard(bob));
    }

    [Fact]
    public void A_reconnected_player_gets_no_messages_from_before_they_first_joined()
    {
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "Dan is late"));
        town.Run(1);
        // Dan enters after the first line was sent, and that moment is the limit for what he may
        // ever be given.
        var dan = Enter("dan");
        town.Run(12);
        PeerTown.Interrupt(dan, 100);
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "where is he?"));
        town.Run(0.3);
        PeerTown.Lose(dan);
        town.Run(1);
        town.Return(dan);
        town.Run(1);
        // Returning brings the line he missed while away, but not "Dan is late", which is older
        // than his first visit.
        Assert.Equal("global/ann: where is he?", Heard(dan));
    }

    [Fact]
    public void After_a_server_restart_late_players_still_receive_earlier_messages()
    {
        town.Restart();
        town.Return(ann);
        town.Run(1);
        // Bob and Cem are still away, so this line can only reach them afterwards. They were here
        // before the restart and must not be treated as newcomers, who get nothing from before
        // they joined.
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "anybody?"));
        town.Run(1);
        town.Return(bob);
        town.Return(cem);
        town.Run(1);
        Assert.Equal(("global/ann: anybody?", "global/ann: anybody?"), (Heard(bob), Heard(cem)));
    }

    [Theory]
    [InlineData("Cem must ")]
    [InlineData("")] // about to begin
    public void A_direct_message_is_not_sent_to_everyone_when_its_receiver_leaves(string begun)
    {
        ann.Do(static begun =>
        {
            var window = ChatUIController.Build(Canvas.New("road").Area);
            window.OpenChatAndFocusChannel(ChatChannel.Direct("ann", "bob"), "Bob", default, "bob");
            window.inputField.Text = begun;
            // The receiver leaves between opening the chat and sending. If the window fell back to
            // the global channel now, the rest of the text would go out to everybody.
            window.OnRemotePlayerLeft(default, "bob");
            window.inputField.Text += "not know";
            window.SendMessage();
        }, begun);
        town.Run(0.3);
        // Cem takes no part in the direct chat, so any line in his history would mean that the
        // message went to the whole room.
        Assert.Equal("", Heard(cem));
    }

    [Fact]
    public void Reopening_the_chat_keeps_the_channel_of_an_unfinished_message()
    {
        ann.Do(static () =>
        {
            var window = ChatUIController.Build(Canvas.New("road").Area);
            window.OpenChatAndFocusChannel(ChatChannel.Friends(), "", default, "");
            window.inputField.Text = "Cem must ";
            // Hidden with text still in the field. The global line that follows must not pull the
            // window away from the friends channel.
            window.SetChatVisibility(false);
        });
        bob.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "hello"));
        town.Run(0.3);
        // "Cem must " has 9 characters, so a selection starting at 9 puts the cursor behind the
        // text, ready to go on.
        Assert.Equal(("friends", 9), ann.Ask(static () =>
        {
            var window = ChatUIController.Instance!;
            window.SetChatVisibility(true);
            return (window.CurrentChannel.ConversationKey, window.inputField.Selection.Start);
        }));
    }

    [Fact]
    public void The_gamepads_cancel_button_closes_the_chat()
    {
        Assert.False(ann.Ask(static () =>
        {
            var window = ChatUIController.Build(Canvas.New("road").Area);
            window.SetChatVisibility(true);
            // One step passes with the window open before the press, and another after it, because
            // input is handled while the game steps.
            GameLoop.Step(0.02f);
            Devices.ReportPad(PadButton.East, true);
            GameLoop.Step(0.02f);
            return ChatUIController.IsOpen;
        }));
    }

    [Fact]
    public void Chat_tabs_fit_their_labels_after_a_change_of_language()
    {
        var (tab, word) = ann.Ask(static () =>
        {
            var window = ChatUIController.Build(Canvas.New("road").Area);
            window.SetChatVisibility(true);
            GameLoop.Step(0.02f);
            // The language changes while the window is inactive, so the tabs have to be fitted
            // anew when it is shown again.
            window.place.SetActive(false); // hidden while the settings are open
            Wording.Speak(Words.In("tr"), LanguageManager.CultureOf("tr"));
            window.place.SetActive(true);
            GameLoop.Step(0.02f);
            // Item 1 is the friends tab, after the global one. The tab must be wider than its word
            // by more than 8, or the label would touch its edges.
            return (window.chatTargetSelector.Items[1].button.Area.Width, Pen.WidthOf("FRIENDS", Letters.LabelBold));
        });
        Assert.True(tab > word + 8, $"{tab} for {word}");
    }

    [Fact]
    public void The_receivers_name_in_the_chat_prompt_is_not_translated()
    {
        string shown = ann.Ask(static () =>
        {
            Wording.Speak(Words.In("de"), LanguageManager.CultureOf("de"));
            var window = ChatUIController.Build(Canvas.New("road").Area);
            // "Fox" is an ordinary word that a translation could replace. Dan need not be in the
            // room, because only the prompt is read.
            window.OpenChatAndFocusChannel(ChatChannel.Direct("ann", "dan"), "Fox", default, "dan");
            return Wording.Of(window.inputField.Placeholder);
        });
        // The quote marks kept around untranslated text are taken out, so that only the visible
        // wording is compared.
        Assert.Equal("Schreib an Fox", shown.Replace(Wording.Quote, ""));
    }

    [Theory]
    [InlineData("good race, thanks")] // both halves fit a sentence of the game
    [InlineData("<3 ۱۲,۳۴۵ <3")]
    public void Chat_messages_are_not_translated(string said)
    {
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area).SetChatVisibility(true));
        bob.Do(static said => ChatService.Instance!.SendMessage(ChatChannel.Global(), said), said);
        town.Run(1);
        var (width, written) = ann.Ask(static () =>
        {
            // The same row is measured with German chosen and then with no language. A translated
            // message would almost surely change its width.
            Wording.Speak(Words.In("de"), LanguageManager.CultureOf("de"));
            var row = ChatUIController.Instance!.messagePool[0];
            float width = row.NaturalWidth;
            Wording.Speak(null);
            return (width, row.NaturalWidth);
        });
        // Two empty rows would be equally wide too, so the second value demands that something was
        // written.
        Assert.Equal((written, true), (width, written > 0));
    }

    [Fact]
    public void Messages_received_while_another_screen_is_open_count_as_unread()
    {
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area));
        town.Run(0.1);
        // Switches off the window's parent, as another screen would. The chat service goes on
        // receiving, so the line must be in the history and also count as unread.
        ann.Do(static () => ChatUIController.Instance!.place.Parent!.SetActive(false));
        bob.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "where are you?"));
        town.Run(1);
        Assert.Equal(("global/bob: where are you?", 1), (Heard(ann), ann.Ask(static () => ChatUIController.Instance!.unread.Count)));
    }

    [Fact]
    public void Opening_the_chat_keeps_other_players_messages_unread()
    {
        Enter("dan");
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area));
        town.Run(0.5);
        // Ann's own line to Dan must not count as unread, nor give him a tab in the expected list.
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "dan"), "there is room for two"));
        town.Run(0.5);
        bob.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "bob"), "help"));
        town.Run(0.5);
        cem.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "cem"), "hello"));
        town.Run(0.5);
        // Cem wrote last, and his line is read once the window opens. Bob's conversation was not
        // shown, so it keeps its 1 even though he has left.
        Assert.Equal("bob 1, cem 0", ann.Ask(static () =>
        {
            ChatUIController.Instance!.OnRemotePlayerLeft(default, "bob"); // Bob has left, with a message still unread
            ChatUIController.Instance!.SetChatVisibility(true);
            return string.Join(", ", ChatUIController.Instance.chatTargetSelector.Items.Where(static tab => tab.UserId.Length > 0)
                .Select(static tab => $"{tab.UserId} {tab.UnreadCount}"));
        }));
    }

    [Fact]
    public void Opening_a_direct_chat_keeps_the_other_channels_unread()
    {
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area));
        town.Run(0.5);
        cem.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "a race at eight?"));
        town.Run(0.5);
        Assert.Equal("global 1, friends 0, dm:ann:bob 0", ann.Ask(static () =>
        {
            // Opening goes straight to the direct channel. The global line was never on screen, so
            // its tab must still show 1.
            ChatUIController.Instance!.OpenChatAndFocusChannel(ChatChannel.Direct("ann", "bob"), "bob", default, "bob");
            return string.Join(", ", ChatUIController.Instance.chatTargetSelector.Items.Select(static tab =>
                $"{tab.Channel.ConversationKey} {tab.UnreadCount}"));
        }));
    }

    [Fact]
    public void Unread_messages_stay_unread_after_a_visit_to_the_menu()
    {
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area));
        town.Run(0.5);
        bob.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "bob"), "my new car!"));
        cem.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "a race at eight?"));
        town.Run(0.5);
        // The window is destroyed and later built anew, so the unread state has to outlive it.
        ann.Do(static () => ChatUIController.Instance!.place.Parent!.Destroy());
        town.Run(0.1);
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area));
        town.Run(0.1);
        Assert.Equal((2, "bob"), ann.Ask(static () =>
        {
            var window = ChatUIController.Instance!;
            // Cem's leaving must not clear the global line he wrote. That line shows only in the
            // count of 2, because the global tab has no user id to add to the "bob" that is
            // compared.
            window.OnRemotePlayerLeft(default, "cem");
            return (window.unread.Count, string.Concat(window.chatTargetSelector.Items.Where(static tab => tab.UnreadCount > 0).Select(static tab => tab.UserId)));
        }));
    }

    [Fact]
    public void A_message_to_a_player_who_left_is_not_sent_and_stays_in_its_field()
    {
        string unsaid = ann.Ask(static () =>
        {
            var window = ChatUIController.Build(Canvas.New("road").Area);
            // Dan never entered the room, so there is nobody to deliver to.
            window.OpenChatAndFocusChannel(ChatChannel.Direct("ann", "dan"), "Dan", default, "dan");
            window.inputField.Text = "still there?";
            window.SendMessage();
            return window.inputField.Text;
        });
        town.Run(0.3);
        // The text must stay in the field for the player to reuse, and Ann's own history must stay
        // empty, or she would believe it was sent.
        Assert.Equal(("still there?", ""), (unsaid, Heard(ann)));
    }

    [Fact]
    public void Messages_from_muted_players_and_forged_senders_are_dropped()
    {
        bob.Do(static () => ChatService.Instance!.ToggleMute("ann"));
        ann.Do(static () =>
        {
            ChatService.Instance!.SendMessage(ChatChannel.Global(), "hello");
            UserDetails.Instance!.Account.UserId = "cem"; // a modified game may claim anything
            // Bob muted "ann" and not "cem", so his empty history shows that the false name is
            // dropped as well as the muted one. Cem, who muted nobody, gets only the honest line.
            ChatService.Instance!.SendMessage(ChatChannel.Global(), "I am Cem");
        });
        town.Run(0.3);
        Assert.Equal("", Heard(bob));
        Assert.Equal("global/ann: hello", Heard(cem));
    }

    [Fact]
    public void The_chat_history_drops_its_oldest_messages()
    {
        // The loop includes its upper bound and so sends one line more than fits: numbers 0 to 300
        // for a limit of 300. Number 0 must go, which leaves 300 lines beginning with "1".
        for (int i = 0; i <= ChatService.MaxHistory; i++)
        {
            ann.Do(static (int number) => ChatService.Instance!.SendMessage(ChatChannel.Global(), $"{number}"), i);
            if (i % 20 == 0) town.Run(0.1);
        }
        town.Run(0.3);
        Assert.Equal((300, "1"), ann.Ask(static () => (ChatService.Instance!.GetHistory().Count, ChatService.Instance.GetHistory()[0].Text)));
    }
}
