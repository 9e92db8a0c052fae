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
        world.Do(static (string id) => UserDetails.Instance = new() { Account = new() { UserId = id, Username = $"<b>{id}" } }, userId);
        return world;
    }

    /// <summary>"dm:ann:bob/ann: hello" for each line that arrived.</summary>
    static string Heard(PeerWorld world) => world.Ask(static () =>
        string.Join("; ", ChatService.Instance!.GetHistory().Select(static line =>
            $"{line.Channel.ConversationKey}/{line.SenderUserId}{(line.IsSelf ? "*" : "")}: {line.Text}")));

    [Fact]
    public void Everybody_hears_what_is_said_to_him_and_nothing_else()
    {
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "a:b"));
        town.Run(0.3);
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "bob"), "psst"));
        town.Run(0.3);
        bob.Do(static () => FriendManager.Instance!.OnFriendRequestAccepted("1", "ann", "Ann"));
        cem.Do(static () => FriendManager.Instance!.AddOrUpdateReceivedRequest("2", "ann", "Ann")); // only asked, so no friend yet
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Friends(), "dear friends"));
        town.Run(0.3);
        Assert.Equal("global/ann*: a:b; dm:ann:bob/ann*: psst; friends/ann*: dear friends", Heard(ann));
        Assert.Equal("global/ann: a:b; dm:ann:bob/ann: psst; friends/ann: dear friends", Heard(bob));
        Assert.Equal("global/ann: a:b", Heard(cem));
    }

    void WriteToBobAsHisLineBreaks()
    {
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "bob"), "ready?"));
        town.Run(0.3);
        PeerTown.Interrupt(bob, 100);
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "bob"), "where are you?"));
    }

    [Fact]
    public void What_was_said_into_a_broken_line_is_heard_once_when_it_is_back()
    {
        WriteToBobAsHisLineBreaks();
        bob.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "in the tunnel"));
        town.Run(0.3);
        PeerTown.Lose(bob);
        town.Run(1);
        Assert.Equal("dm:ann:bob/ann: ready?; global/bob*: in the tunnel", Heard(bob));
        town.Return(bob);
        Enter("dan");
        town.Run(1);
        Assert.Equal("dm:ann:bob/ann: ready?; global/bob*: in the tunnel; dm:ann:bob/ann: where are you?", Heard(bob));
        Assert.Equal("dm:ann:bob/ann*: ready?; dm:ann:bob/ann*: where are you?; global/bob: in the tunnel", Heard(ann));
        Assert.Equal("global/bob: in the tunnel", Heard(cem));
    }

    [Fact]
    public void Who_comes_back_through_the_menu_hears_once_what_was_said_into_his_broken_line()
    {
        WriteToBobAsHisLineBreaks();
        town.Run(1);
        bob.Do(static () => RoomRunner.Leave());
        town.Run(1);
        bob.Do(static (Connection next) => RoomRunner.Join(next), town.Room.Join("bob"));
        town.Run(1);
        Assert.Equal("dm:ann:bob/ann: ready?; dm:ann:bob/ann: where are you?", Heard(bob));
    }

    [Fact]
    public void Who_comes_back_does_not_hear_what_was_said_before_he_first_came()
    {
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "Dan is late"));
        town.Run(1);
        var dan = Enter("dan");
        town.Run(12);
        PeerTown.Interrupt(dan, 100);
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "where is he?"));
        town.Run(0.3);
        PeerTown.Lose(dan);
        town.Run(1);
        town.Return(dan);
        town.Run(1);
        Assert.Equal("global/ann: where is he?", Heard(dan));
    }

    [Fact]
    public void Who_is_the_last_to_come_back_after_a_restart_hears_what_the_first_one_said()
    {
        town.Restart();
        town.Return(ann);
        town.Run(1);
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
    public void What_was_meant_for_one_is_not_told_to_all_when_he_leaves(string begun)
    {
        ann.Do(static begun =>
        {
            var window = ChatUIController.Build(Canvas.New("road").Area);
            window.OpenChatAndFocusChannel(ChatChannel.Direct("ann", "bob"), "Bob", default, "bob");
            window.inputField.Text = begun;
            window.OnRemotePlayerLeft(default, "bob");
            window.inputField.Text += "not know";
            window.SendMessage();
        }, begun);
        town.Run(0.3);
        Assert.Equal("", Heard(cem));
    }

    [Fact]
    public void A_line_that_was_begun_for_friends_is_not_told_to_all_after_a_look_at_the_road()
    {
        ann.Do(static () =>
        {
            var window = ChatUIController.Build(Canvas.New("road").Area);
            window.OpenChatAndFocusChannel(ChatChannel.Friends(), "", default, "");
            window.inputField.Text = "Cem must ";
            window.SetChatVisibility(false);
        });
        bob.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "hello"));
        town.Run(0.3);
        Assert.Equal(("friends", 9), ann.Ask(static () =>
        {
            var window = ChatUIController.Instance!;
            window.SetChatVisibility(true);
            return (window.CurrentChannel.ConversationKey, window.inputField.Selection.Start);
        }));
    }

    [Fact]
    public void A_pad_that_leaves_the_line_closes_the_chat()
    {
        Assert.False(ann.Ask(static () =>
        {
            var window = ChatUIController.Build(Canvas.New("road").Area);
            window.SetChatVisibility(true);
            GameLoop.Step(0.02f);
            Devices.ReportPad(PadButton.East, true);
            GameLoop.Step(0.02f);
            return ChatUIController.IsOpen;
        }));
    }

    [Fact]
    public void Tabs_hold_their_words_in_the_language_that_was_just_chosen()
    {
        var (tab, word) = ann.Ask(static () =>
        {
            var window = ChatUIController.Build(Canvas.New("road").Area);
            window.SetChatVisibility(true);
            GameLoop.Step(0.02f);
            window.place.SetActive(false); // hidden while the settings are open
            Wording.Speak(Words.In("tr"), LanguageManager.CultureOf("tr"));
            window.place.SetActive(true);
            GameLoop.Step(0.02f);
            return (window.chatTargetSelector.Items[1].button.Area.Width, Pen.WidthOf("FRIENDS", Letters.LabelBold));
        });
        Assert.True(tab > word + 8, $"{tab} for {word}");
    }

    [Fact]
    public void Whoever_writes_to_Fox_reads_his_name_in_every_language()
    {
        string shown = ann.Ask(static () =>
        {
            Wording.Speak(Words.In("de"), LanguageManager.CultureOf("de"));
            var window = ChatUIController.Build(Canvas.New("road").Area);
            window.OpenChatAndFocusChannel(ChatChannel.Direct("ann", "dan"), "Fox", default, "dan");
            return Wording.Of(window.inputField.Placeholder);
        });
        Assert.Equal("Schreib an Fox", shown.Replace(Wording.Quote, ""));
    }

    [Theory]
    [InlineData("good race, thanks")] // both halves fit a sentence of the game
    [InlineData("<3 ۱۲,۳۴۵ <3")]
    public void A_line_reads_as_it_was_written_in_every_language(string said)
    {
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area).SetChatVisibility(true));
        bob.Do(static said => ChatService.Instance!.SendMessage(ChatChannel.Global(), said), said);
        town.Run(1);
        var (width, written) = ann.Ask(static () =>
        {
            Wording.Speak(Words.In("de"), LanguageManager.CultureOf("de"));
            var row = ChatUIController.Instance!.messagePool[0];
            float width = row.NaturalWidth;
            Wording.Speak(null);
            return (width, row.NaturalWidth);
        });
        Assert.Equal((written, true), (width, written > 0));
    }

    [Fact]
    public void What_is_said_while_a_screen_hides_the_road_is_unread_afterwards()
    {
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area));
        town.Run(0.1);
        ann.Do(static () => ChatUIController.Instance!.place.Parent!.SetActive(false));
        bob.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "where are you?"));
        town.Run(1);
        Assert.Equal(("global/bob: where are you?", 1), (Heard(ann), ann.Ask(static () => ChatUIController.Instance!.unread.Count)));
    }

    [Fact]
    public void Who_opens_the_chat_still_sees_from_whom_he_has_unread_lines()
    {
        Enter("dan");
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area));
        town.Run(0.5);
        ann.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "dan"), "there is room for two"));
        town.Run(0.5);
        bob.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "bob"), "help"));
        town.Run(0.5);
        cem.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "cem"), "hello"));
        town.Run(0.5);
        Assert.Equal("bob 1, cem 0", ann.Ask(static () =>
        {
            ChatUIController.Instance!.OnRemotePlayerLeft(default, "bob"); // he has left, with a message still unread
            ChatUIController.Instance!.SetChatVisibility(true);
            return string.Join(", ", ChatUIController.Instance.chatTargetSelector.Items.Where(static tab => tab.UserId.Length > 0)
                .Select(static tab => $"{tab.UserId} {tab.UnreadCount}"));
        }));
    }

    [Fact]
    public void Who_writes_to_one_player_still_sees_that_another_line_waits()
    {
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area));
        town.Run(0.5);
        cem.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "a race at eight?"));
        town.Run(0.5);
        Assert.Equal("global 1, friends 0, dm:ann:bob 0", ann.Ask(static () =>
        {
            ChatUIController.Instance!.OpenChatAndFocusChannel(ChatChannel.Direct("ann", "bob"), "bob", default, "bob");
            return string.Join(", ", ChatUIController.Instance.chatTargetSelector.Items.Select(static tab =>
                $"{tab.Channel.ConversationKey} {tab.UnreadCount}"));
        }));
    }

    [Fact]
    public void What_was_not_read_before_a_visit_to_the_menu_still_waits()
    {
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area));
        town.Run(0.5);
        bob.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Direct("ann", "bob"), "my new car!"));
        cem.Do(static () => ChatService.Instance!.SendMessage(ChatChannel.Global(), "a race at eight?"));
        town.Run(0.5);
        ann.Do(static () => ChatUIController.Instance!.place.Parent!.Destroy());
        town.Run(0.1);
        ann.Do(static () => ChatUIController.Build(Canvas.New("road").Area));
        town.Run(0.1);
        Assert.Equal((2, "bob"), ann.Ask(static () =>
        {
            var window = ChatUIController.Instance!;
            window.OnRemotePlayerLeft(default, "cem");
            return (window.unread.Count, string.Concat(window.chatTargetSelector.Items.Where(static tab => tab.UnreadCount > 0).Select(static tab => tab.UserId)));
        }));
    }

    [Fact]
    public void A_line_for_somebody_who_has_left_is_not_shown_as_said()
    {
        string unsaid = ann.Ask(static () =>
        {
            var window = ChatUIController.Build(Canvas.New("road").Area);
            window.OpenChatAndFocusChannel(ChatChannel.Direct("ann", "dan"), "Dan", default, "dan");
            window.inputField.Text = "still there?";
            window.SendMessage();
            return window.inputField.Text;
        });
        town.Run(0.3);
        Assert.Equal(("still there?", ""), (unsaid, Heard(ann)));
    }

    [Fact]
    public void Nobody_speaks_for_others_or_to_those_who_muted_him()
    {
        bob.Do(static () => ChatService.Instance!.ToggleMute("ann"));
        ann.Do(static () =>
        {
            ChatService.Instance!.SendMessage(ChatChannel.Global(), "hello");
            UserDetails.Instance!.Account.UserId = "cem"; // a modified game may claim anything
            ChatService.Instance!.SendMessage(ChatChannel.Global(), "I am Cem");
        });
        town.Run(0.3);
        Assert.Equal("", Heard(bob));
        Assert.Equal("global/ann: hello", Heard(cem));
    }

    [Fact]
    public void The_oldest_lines_are_forgotten()
    {
        for (int i = 0; i <= ChatService.MaxHistory; i++)
        {
            ann.Do(static (int number) => ChatService.Instance!.SendMessage(ChatChannel.Global(), $"{number}"), i);
            if (i % 20 == 0) town.Run(0.1);
        }
        town.Run(0.3);
        Assert.Equal((300, "1"), ann.Ask(static () => (ChatService.Instance!.GetHistory().Count, ChatService.Instance.GetHistory()[0].Text)));
    }
}
