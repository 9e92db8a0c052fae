/*
 * Shows one of two views: a form for creating a clan together with the open invitations, or the
 * clan with its members and the friends to invite. Build lays out both and hands their controls to
 * the component; Refresh then picks one by what ClanManager holds. While the page is enabled,
 * events from ClanManager and FriendManager drive all updates. Actions go to the server, and
 * changes of membership come back through those events instead of being drawn directly.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Social.Friends;

namespace Kestrava.Game.Social.Clans;

/// <summary>The player's clan: its members, and the friends who can be invited. Players without a clan can create one here or answer an invitation.</summary>
public sealed class ClanPage : Component
{
    const int LongestName = 32;

    [Needed] public SceneObject outside = null!, inside = null!;
    [Needed] public InputField nameField = null!;
    [Needed] public Button createButton = null!, leaveButton = null!;
    [Needed] public Text nameText = null!, membersText = null!;
    [Needed] public Area people = null!, invites = null!;

    /// <summary>
    /// Stays set through a series of friend changes until Refresh clears it, so the series costs
    /// one rebuild.
    /// </summary>
    bool isOutdated; // the friend list has changed
    /// <summary>
    /// Ids in the order shown, which ShowInvites compares to see whether the rows must be built
    /// anew.
    /// </summary>
    string[] shownInvites = [];
    Dictionary<string, PersonRow?> shownFriends = []; // by user id; null for clan members, whose rows do not show where they are

    public static void Build(Area page)
    {
        var outside = page.Column(16, "No clan");
        outside.Grow = 1;
        outside.Object.Get<Column>()!.Align = 0.45f;
        var line = outside.Row(8);
        // IsKnown turns true only when the server has sent a clan or answered that there is none.
        // Until then a missing clan does not prove that the player is in none.
        outside.NothingFromServer(Icons.Clan, "You are not in a clan. Create one, or join by invitation.", line,
            hasCome: static () => ClanManager.Instance is { } clans && clans.IsKnown);
        var name = line.Field("Name of your clan", longest: LongestName);
        name.Area.Grow = 1;
        var create = line.Button("Create", kind: ButtonKind.Paper);
        var invites = outside.List(8);
        Area.Of(invites).Grow = 1;

        var inside = page.Column(16, "Clan");
        inside.Grow = 1;
        var head = inside.Row(14);
        head.Signboard(Icons.Clan, new(0xFF7A3FE0), 52);
        var words = head.Column(3);
        words.Grow = 1;
        var title = words.Text("", Letters.Title);
        (title.IsLiteral, title.Cuts, title.SmallestSize) = (true, true, 15);
        var members = words.Text("", Letters.Label, Ink.Soft);
        var leave = head.RowButton("Leave");
        var list = inside.List(8);
        Area.Of(list).Grow = 1;
        // Created already uses the buttons and the field, so they have to be assigned in this
        // callback.
        page.Object.Add<ClanPage>(clan =>
        {
            (clan.outside, clan.inside, clan.nameField, clan.createButton) = (outside.Object, inside.Object, name, create);
            (clan.nameText, clan.membersText, clan.leaveButton) = (title, members, leave);
            (clan.people, clan.invites) = (list.Content, invites.Content);
        });
    }

    protected override void Created()
    {
        createButton.Clicked += () => _ = Create();
        // Create reads the field itself, so the submitted name is not needed. It also ignores a
        // second start while one is running, whichever way it came.
        nameField.Submitted += name => _ = Create();
        leaveButton.Clicked += AskToLeave;
    }

    /// <summary>
    /// Subscribes before asking for the clan, so that the answer reaches Refresh. The call to
    /// Refresh at the end shows what is already known in the meantime.
    /// </summary>
    protected override void Enabled()
    {
        ClanManager.OnClanInfoChanged += Refresh;
        ClanManager.OnClanInvitesChanged += ShowInvites;
        FriendManager.OnFriendDataChanged += HandleFriendDataChanged;
        ClanManager.Instance?.LoadClanInfo();
        Refresh();
    }

    /// <summary>
    /// The events are static and would otherwise keep calling a page that is closed, and keep it in
    /// memory.
    /// </summary>
    protected override void Disabled()
    {
        ClanManager.OnClanInfoChanged -= Refresh;
        ClanManager.OnClanInvitesChanged -= ShowInvites;
        FriendManager.OnFriendDataChanged -= HandleFriendDataChanged;
    }

    /// <summary>Rebuilds the page when the friend list has changed, else only updates the friend's row.</summary>
    void HandleFriendDataChanged(string userId)
    {
        var friend = FriendManager.Instance?.GetAllFriends().Find(friend => friend.UserId == userId);
        // True when the page and the friend list disagree: a new friend is in the list but not in
        // shownFriends, a lost one the other way round. Friends who are clan members have a null
        // row, so there is nothing to update for them.
        if (shownFriends.TryGetValue(userId, out var row) != friend is not null) isOutdated = true;
        else if (friend is not null && row != null) Show(row, friend);
        if (isOutdated && !FriendManager.MoreFollow) Refresh();
    }

    void Refresh()
    {
        isOutdated = false;
        var clan = ClanManager.Instance?.GetCurrentClanInfo();
        outside.SetActive(clan is null);
        inside.SetActive(clan is not null);
        // Needed here because ClanManager drops the invitations on entering a clan and may then
        // raise only OnClanInfoChanged.
        ShowInvites();
        if (clan?.ClanId is not { } id)
        {
            people.Clear(); // these are members of the clan the player has left
            membersText.Content = "";
            return;
        }
        nameText.Content = clan.Name ?? "";
        // Not awaited: the rows from before stay visible until the server has answered.
        _ = ShowMembers(id);
    }

    void ShowInvites()
    {
        var clans = ClanManager.Instance;
        APIManager.ClanInviteInfo[] open = clans != null ? [.. clans.OpenInvites] : [];
        // The parent of the content is the list itself. This comes before the comparison because
        // on a first call without invitations both arrays are empty and the method returns there.
        invites.Object.Parent!.SetActive(open.Length > 0);
        string[] now = [.. open.Select(static invite => invite.InviteId ?? "")];
        // Keeps the rows and their buttons in place when an event brings the same invitations
        // again.
        if (now.SequenceEqual(shownInvites)) return;
        shownInvites = now;
        invites.Clear();
        // An invitation can only be in the array if there was a manager to supply it, so clans is
        // not null here.
        foreach (var invite in open) invites.Ask(Question.Of(invite), isYes => clans!.Answer(invite, isYes));
    }

    async Task ShowMembers(string clanId)
    {
        if (APIManager.Instance == null) return;
        // Both requests are started before either is awaited, so the wait is as long as the slower
        // one, not the sum.
        var (reading, asking) = (APIManager.Instance.GetClanMembersAsync(clanId), APIManager.Instance.GetInvitedToClanAsync(clanId));
        var (response, invited) = (await reading, await asking);
        // The page may have been destroyed during the wait, and its controls with it.
        if (this == null) return;
        // On failure the reason takes the place of the member count and the rows stay as they
        // were.
        if (!response.IsSuccess)
        {
            membersText.Content = response.Reason;
            return;
        }
        var members = response.Data!;
        membersText.Content = members.Count == 1 ? "1 member" : $"{members.Count} members";
        var allFriends = FriendManager.Instance?.GetAllFriends() ?? [];
        // All friends start with null, and the loop at the end fills in those who get a row, which
        // leaves null for the members. It must be set before the early return, or
        // HandleFriendDataChanged would compare with an older list. User ids must be unique, since
        // ToDictionary throws on a duplicate.
        shownFriends = allFriends.ToDictionary(static friend => friend.UserId, static friend => (PersonRow?)null);
        people.Clear();
        foreach (var member in members)
            PersonRow.New(people).Show(member.Username, member.UserId, member.SelectedProfilePictureId,
                member.Role switch { 0 => "Member", 1 => "Officer", _ => "Leader" });
        var friends = allFriends.Where(friend => members.TrueForAll(member => member.UserId != friend.UserId));
        if (!friends.Any()) return;
        people.Text("Invite friends", Letters.BodyBold, Ink.Soft);
        // If the request for invited players failed, Data is null and everybody is offered the
        // button; the server then decides.
        foreach (var friend in friends) shownFriends[friend.UserId] = AddFriend(friend, clanId, invited.Data?.Contains(friend.UserId) == true);
    }

    static void Show(PersonRow row, FriendData friend) =>
        row.Show(friend.Username, friend.UserId, friend.SelectedProfilePictureId, FriendRooms.Describe(friend), FriendRooms.PresenceOf(friend));

    PersonRow AddFriend(FriendData friend, string clanId, bool isInvited)
    {
        var row = PersonRow.New(people);
        Show(row, friend);
        var invite = row.Buttons.RowButton("Invite", icon: Icons.Clan);
        Mark(invite, isInvited);
        invite.Clicked += () => _ = Invite(invite, friend.UserId, clanId);
        return row;
    }

    static void Mark(Button invite, bool isInvited)
    {
        invite.IsInteractable = !isInvited;
        invite.Get<ButtonLook>()!.Label = isInvited ? "Invited" : "Invite";
    }

    /// <summary>
    /// The button is off while the request runs, so one press sends one invitation. Success leaves
    /// it off as "Invited", failure turns it on again.
    /// </summary>
    async Task Invite(Button button, string userId, string clanId)
    {
        if (APIManager.Instance == null) return;
        button.IsInteractable = false;
        var response = await APIManager.Instance.InviteToClanAsync(userId, clanId);
        if (!response.IsSuccess) InfoToast.Show(response.Reason);
        // A rebuild of the list during the wait destroys the row and its button.
        if (button != null) Mark(button, response.IsSuccess);
        // The answer raises OnClanInfoChanged, and Refresh then reads the invited players again.
        if (!response.IsSuccess) ClanManager.Instance?.LoadClanInfo(); // another member may have invited this friend
    }

    void AskToLeave() => ConfirmationDialog.Show($"Leave the clan {nameText.Content}?", "Leave", "Cancel", isSure =>
    {
        // Checked only now because the dialog may be answered much later. Leave ends by refreshing
        // the clan info, and that event switches the view.
        if (isSure && ClanManager.Instance != null) _ = Object.ShieldWhile(ClanManager.Instance.Leave());
    }, isLoss: true);

    async Task Create()
    {
        // The button's state doubles as the mark of a running request, which also stops Enter in
        // the field from sending a second one.
        if (APIManager.Instance == null || string.IsNullOrWhiteSpace(nameField.Text) || !createButton.IsInteractable) return;
        createButton.IsInteractable = false;
        var response = await APIManager.Instance.CreateClanAsync(nameField.Text.Trim(), null, 0);
        if (!response.IsSuccess) InfoToast.Show(response.Reason);
        // Awaited before the button is turned on again, so that a new clan is known before another
        // can be requested.
        if (ClanManager.Instance != null) await ClanManager.Instance.RefreshClanInfo(); // the clan may exist although no answer arrived
        if (this == null) return;
        createButton.IsInteractable = true;
        if (response.IsSuccess) nameField.Text = ""; // this page comes back when the player leaves the clan
        else if (Focus.Current == nameField) nameField.BeginWriting(); // lets the player type another name at once
    }
}
