using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Social.Friends;

namespace Kestrava.Game.Social.Clans;

/// <summary>The player's clan, and the friends whom he can invite. Who is in none founds one here.</summary>
public sealed class ClanPage : Component
{
    const int LongestName = 32;

    [Needed] public SceneObject outside = null!, inside = null!;
    [Needed] public InputField nameField = null!;
    [Needed] public Button foundButton = null!;
    [Needed] public Text nameText = null!, membersText = null!;
    [Needed] public Area friendList = null!;

    readonly HashSet<string> invited = [];

    public static void Build(Area page)
    {
        var outside = page.Column(16, "No clan");
        outside.Grow = 1;
        outside.Object.Get<Column>()!.Align = 0.45f;
        outside.Nothing(Icons.Clan, "You are in no clan. Found one, or wait for an invitation.");
        var line = outside.Row(8);
        var name = line.Field("Name of your clan", longest: LongestName);
        name.Area.Grow = 1;
        var found = line.Button("Found", kind: ButtonKind.Paper);

        var inside = page.Column(16, "Clan");
        inside.Grow = 1;
        var head = inside.Row(14);
        head.Signboard(Icons.Clan, new(0xFF7A3FE0), 52);
        var words = head.Column(3);
        words.Grow = 1;
        var title = words.Text("", Letters.Title);
        (title.IsLiteral, title.Cuts) = (true, true);
        var members = words.Text("", Letters.Label, Ink.Soft);
        inside.Text("Invite friends", Letters.BodyBold, Ink.Soft);
        var list = inside.List(8);
        Area.Of(list).Grow = 1;
        page.Object.Add<ClanPage>(clan =>
        {
            (clan.outside, clan.inside, clan.nameField, clan.foundButton) = (outside.Object, inside.Object, name, found);
            (clan.nameText, clan.membersText, clan.friendList) = (title, members, list.Content);
        });
    }

    protected override void Created()
    {
        foundButton.Clicked += () => _ = Found();
        nameField.Submitted += name => _ = Found();
    }

    protected override void Enabled()
    {
        ClanManager.OnClanInfoChanged += Refresh;
        if (ClanManager.Instance != null) ClanManager.Instance.LoadClanInfo();
        Refresh();
    }

    protected override void Disabled() => ClanManager.OnClanInfoChanged -= Refresh;

    void Refresh()
    {
        var clan = ClanManager.Instance != null ? ClanManager.Instance.GetCurrentClanInfo() : null;
        outside.SetActive(clan is null);
        inside.SetActive(clan is not null);
        if (clan?.ClanId is not { } id) return;
        nameText.Content = clan.Name ?? "";
        _ = ShowMembers(id);
    }

    async Task ShowMembers(string clanId)
    {
        if (APIManager.Instance == null) return;
        var response = await APIManager.Instance.GetClanMembersAsync(clanId);
        if (this == null || !response.IsSuccess) return;
        var members = response.Data!.Select(static member => member.UserId).ToHashSet();
        membersText.Content = members.Count == 1 ? "1 member" : $"{members.Count} members";
        friendList.Clear();
        if (FriendManager.Instance == null) return;
        foreach (var friend in FriendManager.Instance.GetAllFriends()) AddFriend(friend, clanId, members.Contains(friend.UserId));
    }

    void AddFriend(FriendData friend, string clanId, bool isMember)
    {
        var row = PersonRow.New(friendList);
        row.Show(friend.Username, friend.UserId, friend.SelectedProfilePictureId, FriendRooms.Describe(friend), FriendRooms.PresenceOf(friend));
        if (isMember) return;
        var invite = row.Buttons.RowButton("Invite", icon: Icons.Clan);
        Mark(invite, invited.Contains(friend.UserId));
        invite.Clicked += () => _ = Invite(invite, friend.UserId, clanId);
    }

    static void Mark(Button invite, bool isInvited)
    {
        invite.IsInteractable = !isInvited;
        invite.Get<ButtonLook>()!.Label = isInvited ? "Invited" : "Invite";
    }

    async Task Invite(Button button, string userId, string clanId)
    {
        if (APIManager.Instance == null) return;
        button.IsInteractable = false;
        var response = await APIManager.Instance.InviteToClanAsync(userId, clanId);
        if (response.IsSuccess) invited.Add(userId);
        else InfoToast.Show(PlayerText.Harmless(response.Error));
        if (button != null) Mark(button, response.IsSuccess);
    }

    async Task Found()
    {
        if (APIManager.Instance == null || string.IsNullOrWhiteSpace(nameField.Text) || !foundButton.IsInteractable) return;
        foundButton.IsInteractable = false;
        var response = await APIManager.Instance.CreateClanAsync(nameField.Text.Trim(), null, 0);
        if (!response.IsSuccess) InfoToast.Show(PlayerText.Harmless(response.Error));
        else if (ClanManager.Instance != null) await ClanManager.Instance.RefreshClanInfo();
        if (this != null) foundButton.IsInteractable = true;
    }
}
