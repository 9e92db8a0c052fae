/*
 * Shows the menu's inbox and asks open questions in notifications as well. Build creates the
 * objects and adds the component, which then listens to the clan, friend and notification managers
 * while it is enabled. Their changes and a timer lead to Refresh, which compares the open
 * questions with the rows on display and writes the recent notifications anew below them. Ask is a
 * separate, static way in for callers with a new question; it shares with the component the static
 * place, by which it knows whether the inbox is open.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Clans;
using Kestrava.Game.Social.Friends;
using SkiaSharp;

namespace Kestrava.Game.Social;

/// <summary>The menu's inbox: friend requests, clan invitations, sales and gifts. Open questions come first.</summary>
public sealed class InboxPanel : Component
{
    const float Width = 444, Height = 530, EmptyHeight = 260;

    static readonly SKColor doneColor = new(0xFF0E8A4E);

    /// <summary>
    /// Refresh uses these five without null checks, so Build hands them over in the callback with
    /// which it adds the component.
    /// </summary>
    [Needed] public Area panel = null!, content = null!, nothing = null!;
    [Needed] public Text clanText = null!;
    [Needed] public SceneObject clanSign = null!;

    static readonly RateLimit questions = new(3, seconds: 600); // further questions of the same player only appear in the inbox

    /// <summary>
    /// The screen of the latest Build. Open and IsOpen work on it, and before the first Build they
    /// do nothing and return false.
    /// </summary>
    static SceneObject? place;

    static InboxPanel() => Statics.ResetWith(questions.Clear);

    /// <summary>
    /// Refresh makes its questions anew on each run, so finding the existing row again depends on
    /// two equal questions counting as the same key.
    /// </summary>
    readonly Dictionary<Question, SceneObject> asked = []; // the open questions and their rows

    /// <summary>The number of open questions.</summary>
    public static int Waiting => (ClanManager.Instance?.OpenInvites.Count() ?? 0)
        + (FriendManager.Instance?.GetReceivedRequests().Count ?? 0);

    /// <summary>While the inbox is open, questions are not also asked in a notification.</summary>
    public static bool IsOpen => place != null && place.IsActive;

    public static void Open()
    {
        if (place != null) place.SetActive(true);
    }

    /// <summary>Also asks the question in a notification, so that the player can answer at once.</summary>
    /// <param name="asker">the asking player's user id</param>
    public static void Ask(string? asker, string main, string small, Action onAccept, Action onDecline, Func<bool> isWaiting)
    {
        // The rate limit comes last, so a question that is dropped for a missing panel or a muted
        // player does not reach it. Askers without an id share the key "" and thus one allowance.
        if (NotificationPanel.Instance == null || ChatService.Instance?.IsMuted(asker) == true || !questions.Allows(asker ?? "")) return;
        // isOpen turns false as soon as the inbox is opened or the question is settled elsewhere,
        // so the same question does not stand in two places.
        NotificationPanel.Instance.Show(NotificationType.NotificationYesNoTime1, main, small, NotificationIcon.Player, showDeclineButton: true,
            onAccept: onAccept, onDecline: onDecline, isOpen: () => !IsOpen && isWaiting());
    }

    public static void Build(Area screen)
    {
        place = screen.Object;
        screen.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0)).Area.Fill();
        var panel = screen.Panel("News", Ground.DialogGlass, 18, 10).Hang(At.TopRight, Width, Height, Surfaces.Margin, 78);
        panel.Object.Add<PanelMotion>().Entrance = Entrance.Toast;
        var head = panel.Row(10);
        head.SizeDelta = new(0, 34);
        head.Text("News", Letters.Title).Area.Grow = 1;
        var sign = head.Icon(Icons.Clan, 16, Ink.Soft);
        var clan = head.Text("", Letters.LabelBold, Ink.Soft);
        (clan.IsLiteral, clan.Cuts, clan.Area.GivesWay) = (true, true, true);
        var away = head.IconButton(Icons.Close, 32);
        // Closing only deactivates the screen; Open activates the same objects again, without
        // another Build.
        away.Clicked += () => screen.Object.SetActive(false);
        away.AddEscape();
        var nothing = panel.Column(name: "Empty");
        nothing.Grow = 1;
        nothing.Object.Get<Column>()!.Align = 0.45f;
        nothing.NothingFromServer(Icons.Bell, "All quiet. Invitations, sales and gifts arrive here.");
        var list = panel.List(8);
        Area.Of(list).Grow = 1;
        // Comes last because the component needs the list, the empty message and the clan heading
        // made above.
        screen.Object.Add<InboxPanel>(inbox =>
        {
            (inbox.panel, inbox.content, inbox.nothing) = (panel, list.Content, nothing);
            (inbox.clanSign, inbox.clanText) = (sign.Object, clan);
        });
    }

    protected override void Enabled()
    {
        // Each subscription has its counterpart in Disabled. Add or remove them in pairs, or the
        // events would go on calling a closed inbox.
        ClanManager.OnClanInvitesChanged += Refresh;
        ClanManager.OnClanInfoChanged += Refresh;
        FriendManager.OnFriendDataChanged += HandleFriendDataChanged;
        NotificationManager.Instance?.OnRecentChanged += Refresh;
        // The first pass refreshes at once, which brings in what changed while the inbox was
        // closed and nobody listened.
        StartRoutine(FollowTime());
    }

    /// <summary>Keeps the displayed times current: "Just now" expires, and entries get a date after midnight.</summary>
    IEnumerator<Wait> FollowTime()
    {
        while (true)
        {
            Refresh();
            // "Just now" lasts two minutes, so with this step it disappears at most about half a
            // minute late.
            yield return Wait.RealSeconds(30);
        }
    }

    protected override void Disabled()
    {
        ClanManager.OnClanInvitesChanged -= Refresh;
        ClanManager.OnClanInfoChanged -= Refresh;
        FriendManager.OnFriendDataChanged -= HandleFriendDataChanged;
        NotificationManager.Instance?.OnRecentChanged -= Refresh;
    }

    void HandleFriendDataChanged(string userId)
    {
        // While more changes are announced, the rebuild is left to a later event, so a batch does
        // not rebuild the list for every entry.
        if (!FriendManager.MoreFollow) Refresh();
    }

    /// <summary>Keeps open questions in place and adds new ones below, so that a click meant for one cannot answer another.</summary>
    void Refresh()
    {
        var (clans, friends) = (ClanManager.Instance, FriendManager.Instance);
        // Maps each question that is open now to the function that answers it, clans before
        // friends. The indexer lets equal questions overwrite each other, where Add would throw.
        var open = new Dictionary<Question, Func<bool, Task>>();
        if (clans != null)
            foreach (var invite in clans.OpenInvites)
                open[Question.Of(invite)] = yes => clans.Answer(invite, yes);
        if (friends != null)
            foreach (var request in friends.GetReceivedRequests())
                open[new(request.RequestId ?? "", Icons.FriendAdd, Ink.Primary,
                    $"{PlayerText.HarmlessName(request.OtherUsername)} sent you a friend request", "Accept friend request?")] =
                    yes => yes ? friends.AcceptFriendRequest(request.RequestId ?? "") : friends.RejectFriendRequest(request.RequestId ?? "");

        // With rows for A and B, and B and C open now, A is forgotten here, its row is destroyed
        // in the next step, B stays untouched and C is added below. The copy is needed because the
        // loop changes the dictionary it reads from.
        foreach (var settled in asked.Keys.Except(open.Keys).ToArray()) asked.Remove(settled);
        // Destroys whatever no longer belongs to an open question, including all notification
        // rows. They are written again further down, which keeps them below new questions and
        // updates their times.
        foreach (var row in content.Object.Children.Except(asked.Values).ToArray()) row.Destroy();
        foreach (var (question, answer) in open)
            if (!asked.ContainsKey(question)) asked[question] = content.Ask(question, answer);
        if (NotificationManager.Instance != null)
            foreach (var (sign, text, when) in NotificationManager.Instance.Recent) content.Item(sign, doneColor, text, Tell(when));

        // No manager, no clan and a clan without a name all give "", which hides the sign as well.
        string clan = clans != null && clans.GetCurrentClanInfo() is { } own ? own.Name ?? "" : "";
        clanText.Content = clan;
        clanSign.SetActive(clan.Length > 0);
        bool isEmpty = content.Object.Children.Count == 0;
        nothing.Object.SetActive(isEmpty);
        // Hides the list itself, not just its content, so that either the list or the empty
        // message takes up the panel.
        content.Object.Parent!.SetActive(!isEmpty);
        panel.SizeDelta = new(Width, isEmpty ? EmptyHeight : Height);
    }

    /// <summary>
    /// At 1:59 minutes this gives "Just now", from 2:00 on the local time such as "9:05". The date
    /// goes in front only if the local day is not today, so an event from 23:50 gets it ten minutes
    /// later.
    /// </summary>
    static string Tell(DateTime when)
    {
        if (Clock.UtcNow - when < TimeSpan.FromMinutes(2)) return "Just now";
        var local = Clock.ToLocal(when);
        string day = local.Date == Clock.ToLocal(Clock.UtcNow).Date ? "" : $"{local.ToString("M", Wording.Culture)}  ";
        return $"{day}{local:H:mm}";
    }
}
