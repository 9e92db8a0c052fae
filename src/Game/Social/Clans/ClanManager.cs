using System.Net;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Sessions;
using Kestrava.Game.Social.Friends;
using static Kestrava.Game.Backend.APIManager;

namespace Kestrava.Game.Social.Clans;

/// <summary>The player's clan and open invitations, kept in sync with the server.</summary>
[OnlyOne(Second.TakesOver)]
public sealed class ClanManager : Component
{
    const int MostLooks = 5; // checks for a result that arrives late

    readonly List<ClanInviteInfo> _invites = []; // oldest first
    UserClanInfo? _currentClan;

    public static ClanManager? Instance => Only<ClanManager>.Living;

    public static event Action? OnClanInvitesChanged, OnClanInfoChanged;

    protected override void Started()
    {
        OnProfileReady += LoadInvites;
        OnProfileReady += LoadClanInfo;
        NetworkConnectionManager.Instance?.OnConnectionStateChanged += HandleConnectionStateChanged;
        if (!IsProfileReady) return;
        LoadInvites();
        LoadClanInfo();
    }

    protected override void Destroyed()
    {
        OnProfileReady -= LoadInvites;
        OnProfileReady -= LoadClanInfo;
        NetworkConnectionManager.Instance?.OnConnectionStateChanged -= HandleConnectionStateChanged;
    }

    /// <summary>If the server was only found after a while, the profile was ready before these requests could be sent.</summary>
    void HandleConnectionStateChanged(NetworkConnectionManager.ConnectionState state)
    {
        if (state != NetworkConnectionManager.ConnectionState.Connected) return;
        LoadInvites();
        LoadClanInfo();
    }

    static ClanManager() => Statics.ResetWith(static () => (OnClanInvitesChanged, OnClanInfoChanged) = (null, null));

    public List<ClanInviteInfo> GetInvites() => [.. _invites];

    /// <summary>The invitations that can be accepted: none while the player is in a clan.</summary>
    public IEnumerable<ClanInviteInfo> OpenInvites => _currentClan is null ? _invites : [];

    /// <summary>Whether the server has told if the player is in a clan.</summary>
    public bool IsKnown { get; private set; }

    /// <summary>Null for a player without a clan.</summary>
    public UserClanInfo? GetCurrentClanInfo() => _currentClan;

    // ---- from the server

    public void LoadInvites() => _ = RefreshInvites();

    public void LoadClanInfo()
    {
        if (ShouldRunBackgroundOnlineTasks) _ = RefreshClanInfo();
    }

    public async Task RefreshInvites()
    {
        if (APIManager.Instance == null || !ShouldRunBackgroundOnlineTasks) return;
        var response = await APIManager.Instance.GetClanInvitesAsync();
        if (!response.IsSuccess)
        {
            GameLog.Warn($"ClanManager: Failed to load invites: {response.Error}");
            return;
        }
        _invites.Clear();
        _invites.AddRange(response.Data!);
        OnClanInvitesChanged?.Invoke();
    }

    /// <summary>Also runs while the player drives alone, since they may just have left their clan.</summary>
    public async Task RefreshClanInfo()
    {
        if (APIManager.Instance == null || !APIManager.IsProfileReady) return;
        var response = await APIManager.Instance.GetUserClanInfoAsync();
        bool isInNone = response.StatusCode == (long)HttpStatusCode.NotFound; // any other error says nothing about membership
        if (response.IsSuccess) Enter(response.Data!);
        else if (isInNone) _currentClan = null;
        IsKnown |= response.IsSuccess || isInNone;
        OnClanInfoChanged?.Invoke();
    }

    /// <summary>Drops all invitations, as the server does, so that they do not reappear when the player leaves the clan.</summary>
    void Enter(UserClanInfo clan)
    {
        _currentClan = clan;
        _invites.Clear();
    }

    public void AddOrUpdateInvite(ClanInvitePayload? payload)
    {
        if (payload is null) return;
        var invite = new ClanInviteInfo
        {
            InviteId = payload.InviteId, ClanId = payload.ClanId, ClanName = payload.ClanName, InviterUsername = payload.InviterUsername,
        };
        if (_invites.FindIndex(held => held.InviteId == invite.InviteId) is >= 0 and var place) _invites[place] = invite;
        else _invites.Add(invite);
        OnClanInvitesChanged?.Invoke();
    }

    public void RemoveInvite(string? inviteId)
    {
        if (!string.IsNullOrEmpty(inviteId) && Forget(inviteId)) OnClanInvitesChanged?.Invoke();
    }

    bool Forget(string inviteId) => _invites.RemoveAll(invite => invite.InviteId == inviteId) > 0;

    // ---- the player's answer

    public Task Answer(ClanInviteInfo invite, bool isYes) => isYes ? AcceptInvite(invite.InviteId ?? "") : RejectInvite(invite.InviteId ?? "");

    public async Task AcceptInvite(string inviteId)
    {
        if (!await Answer(inviteId, accept: true)) return;
        if (_invites.Find(held => held.InviteId == inviteId) is { } invite)
        {
            Enter(new() { ClanId = invite.ClanId, Name = invite.ClanName, JoinedAt = Clock.UtcNow });
            OnClanInfoChanged?.Invoke();
            TellJoined(invite.ClanName);
        }
        Forget(inviteId);
        OnClanInvitesChanged?.Invoke();
    }

    public async Task RejectInvite(string inviteId)
    {
        if (!await Answer(inviteId, accept: false)) return;
        Forget(inviteId);
        OnClanInvitesChanged?.Invoke();
    }

    public async Task Leave()
    {
        if (APIManager.Instance == null) return;
        var response = await APIManager.Instance.LeaveClanAsync();
        if (!response.IsSuccess) InfoToast.Show(response.Reason);
        await RefreshClanInfo(); // leaving may have succeeded although no answer arrived
    }

    /// <summary>Checks repeatedly for a late result: a bad connection may deliver a request long after we have stopped waiting for its answer.</summary>
    async Task LookAgain()
    {
        for (int look = 0; look < MostLooks; look++)
        {
            bool wasInNone = _currentClan is null;
            await Task.Delay(FriendManager.LateAnswer, Clock.Source);
            if (this == null || wasInNone && _currentClan is not null) return; // the player knows already
            await RefreshInvites();
            await RefreshClanInfo();
            if (_currentClan is not { } clan) continue;
            if (wasInNone) TellJoined(clan.Name);
            return;
        }
    }

    static void TellJoined(string? clan) => InfoToast.Show($"You belong to {PlayerText.HarmlessName(clan)} now", sign: Icons.Clan);

    async Task<bool> Answer(string inviteId, bool accept)
    {
        if (APIManager.Instance == null) return false;
        var response = await APIManager.Instance.RespondToClanInviteAsync(inviteId, accept);
        if (response.IsSuccess) return true;
        GameLog.Error($"ClanManager: Failed to {(accept ? "accept" : "reject")} invite: {response.Error}");
        if (response.StatusCode != (long)HttpStatusCode.NotFound)
        {
            InfoToast.Show(response.Reason);
            if (response.StatusCode == 0) _ = LookAgain(); // the request may have succeeded although no answer arrived
            return false;
        }
        RemoveInvite(inviteId); // it was answered before, but the server's response got lost
        await RefreshClanInfo();
        if (accept && _currentClan is null) InfoToast.Show(response.Reason); // or the clan no longer exists
        return false;
    }
}
