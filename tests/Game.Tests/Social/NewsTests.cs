/*
 * Feeds money gifts, friend requests and clan invitations into their managers and checks the
 * toasts, inbox rows and clan page that come of them. Each test calls GameLoop.Begin, sets
 * UserDetails, adds the managers and panels it needs and moves time on through GameLoop.Step. Rows
 * are compared as objects, so that one which was replaced instead of kept is noticed.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Social;
using Kestrava.Game.Social.Clans;
using Kestrava.Game.Social.Friends;

namespace Kestrava.Game.Tests.Social;

/// <summary>Notifications from the server.</summary>
public sealed class NewsTests
{
    const float Frame = 0.1f; // s

    [Fact]
    public void Every_money_gift_is_announced_after_the_loading_screen()
    {
        GameLoop.Begin();
        UserDetails.Instance = new();
        var screen = Canvas.New("notices").Area;
        InfoToast.Build(screen);
        var loading = Templates.Build(LoadingScreen.Build).Get<LoadingScreenSingleton>()!;
        loading.isVisible = true;
        var news = new SceneObject("news").Add<NotificationManager>();
        foreach (string friend in (string[])["Ann", "Bob"])
            news.ProcessNotification(new() { Payload = new APIManager.MoneyReceivedPayload { SenderUsername = friend, Amount = 100, CurrencyType = "cash" } });

        Assert.Equal("", Read(seconds: 3));
        loading.isVisible = false;
        Assert.Equal("Ann", Read(seconds: 0.5f));
        loading.isVisible = true; // shown over it, because the player drives off
        Read(seconds: 1);
        loading.isVisible = false;
        Assert.Equal("Ann", Read(seconds: 1.5f));
        InfoToast.Show(InfoToast.ToastId.MoneySent); // replaces it before it could be read
        // Read keeps the last word of each text, so the replacement counts as "Sent."; Ann's gift
        // then has to come back, and Bob's, which has waited since the start, follows it.
        Assert.Equal("Sent. Ann Bob", Read(seconds: 9));
    }

    [Fact]
    public void Gifts_in_the_inbox_show_when_they_arrived()
    {
        GameLoop.Begin();
        UserDetails.Instance = new();
        var news = new SceneObject("news").Add<NotificationManager>();
        foreach (int days in (int[])[3, 0])
        {
            var gift = new APIManager.MoneyReceivedPayload { SenderUsername = "Ann", Amount = 100, CurrencyType = "cash" };
            news.ProcessNotification(new() { Payload = gift, CreatedAt = APIManager.NetworkUtcNow.AddDays(-days) });
        }
        // Recent has the newest first: the gift from three days ago went in first and is at index
        // 1. The tolerance of 0.01 days below is about 14 minutes.
        var came = news.Recent[1].When.ToLocalTime();
        Assert.Equal(3, (DateTime.UtcNow - news.Recent[1].When).TotalDays, 0.01);
        var screen = Canvas.New("inbox").Area;
        InboxPanel.Build(screen);
        GameLoop.Step(Frame);
        var words = new List<Text>();
        screen.Object.Get<InboxPanel>()!.content.Object.FindInChildren(words);
        // Every second text is a time: position 1 belongs to today's gift and position 3 to the
        // older one.
        Assert.Equal(["Just now", $"{came.ToString("M", Wording.Culture)}  {came:H:mm}"], words.Where((_, i) => i % 2 == 1).Select(word => word.Content));
    }

    [Fact]
    public void A_new_request_does_not_move_the_existing_ones_in_the_inbox()
    {
        GameLoop.Begin();
        UserDetails.Instance = new();
        var society = new SceneObject("society");
        var (friends, clans) = (society.Add<FriendManager>(), society.Add<ClanManager>());
        var screen = Canvas.New("inbox").Area;
        InboxPanel.Build(screen);
        GameLoop.Step(Frame);
        // The collection is live, so one lookup serves for all the checks below. Ann's row must
        // stay the same object in first place while the invitation is added behind it.
        var rows = screen.Object.Get<InboxPanel>()!.content.Object.Children;
        friends.AddOrUpdateReceivedRequest("1", "ann", "Ann");
        var ann = rows.Single();
        clans.AddOrUpdateInvite(new() { InviteId = "1", ClanId = "owls", ClanName = "Owls", InviterUsername = "Bob" });
        Assert.Equal((2, ann), (rows.Count, rows[0]));
        friends.RemoveReceivedRequest("1", "ann");
        Assert.NotEqual(ann, rows.Single());
    }

    [Fact]
    public void The_clan_page_lists_all_open_invitations()
    {
        GameLoop.Begin();
        UserDetails.Instance = new();
        var clans = new SceneObject("society").Add<ClanManager>();
        clans.AddOrUpdateInvite(new() { InviteId = "1", ClanId = "owls", ClanName = "Owls", InviterUsername = "Bob" });
        var screen = Canvas.New("clan").Area;
        ClanPage.Build(screen);
        GameLoop.Step(Frame);
        var rows = screen.Object.Get<ClanPage>()!.invites.Object.Children;
        var owls = Assert.Single(rows);
        // The first invitation was there before the page was built, this one comes after it. No
        // frame passes before the count, so the row has to be added within this call.
        clans.AddOrUpdateInvite(new() { InviteId = "2", ClanId = "bats", ClanName = "Bats", InviterUsername = "Cem" });
        Assert.Equal(2, rows.Count);
        clans.RemoveInvite("1");
        Assert.NotEqual(owls, Assert.Single(rows));
    }

    /// <summary>The senders of the gifts whose messages could be read.</summary>
    static string Read(float seconds)
    {
        var seen = new List<string>();
        for (float time = 0; time < seconds; time += Frame)
        {
            GameLoop.Step(Frame);
            // Looked at once a frame, and only while the toast is seen. Distinct keeps the order
            // of first appearance, so a toast that stays for many frames counts once: "Ann Ann
            // Bob" becomes "Ann Bob".
            if (InfoToast.IsSeen) seen.Add(InfoToast.Instance!.infoToastText.Content.Split(' ')[^1]);
        }
        return string.Join(' ', seen.Distinct());
    }
}
