/*
 * Turns each clan action into one call of SendRequestAsync or SendOnceAsync and gives the JSON in
 * the answer a type. Nothing about clans is kept here, so a caller that needs the state after a
 * change has to ask for it again. The ids tie the calls together: ClanId comes from
 * CreateClanResponse, UserClanInfo or an invitation and selects the clan in later requests, while
 * InviteId leads to RespondToClanInviteAsync. Ids that become part of a path go through Escape;
 * those in a JSON body do not need it.
 */
namespace Kestrava.Game.Backend;

/// <summary>Clans: creating and leaving them, invitations, members and their roles.</summary>
public sealed partial class APIManager
{
    // ---- data sent and received

    public sealed record CreateClanRequest(string Name, string? Description, int PrivacyLevel);
    public sealed record ClanInviteRequest(string ReceiverId, string ClanId);
    public sealed record RespondToClanInviteRequest(bool Accept);
    /// <summary>
    /// PrivacyLevel is an int? because 0 is a number that can be sent: a plain int could not tell
    /// it from a level that was not given.
    /// </summary>
    public sealed record UpdateClanDetailsRequest(string? Name, string? Description, int? PrivacyLevel); // null leaves the level as it is
    public sealed record UpdateClanMemberRoleRequest(int NewRole);

    public sealed class CreateClanResponse
    {
        /// <summary>
        /// Read from the body, so it exists only when Data does. ApiResponse.IsSuccess is a
        /// separate value.
        /// </summary>
        public bool Success { get; set; }
        public string? Message { get; set; }
        public string? ClanId { get; set; }
    }

    public sealed class InviteToClanResponse
    {
        public bool Success { get; set; }
        public string? Message { get; set; }
        public string? InviteId { get; set; }
    }

    public sealed class ClanInviteInfo
    {
        public string? InviteId { get; set; }
        public string? ClanId { get; set; }
        public string? ClanName { get; set; }
        public string? InviterUsername { get; set; }
    }

    /// <summary>An invitation that arrived just now.</summary>
    public sealed class ClanInvitePayload : NotificationPayload
    {
        /// <summary>
        /// The same four values as in ClanInviteInfo, so the notification alone is enough to show
        /// the invitation and to answer it by its InviteId.
        /// </summary>
        public string? InviteId { get; set; }
        public string? ClanId { get; set; }
        public string? ClanName { get; set; }
        public string? InviterUsername { get; set; }
    }

    public sealed class ClanDetails
    {
        public string? ClanId { get; set; }
        public string? Name { get; set; }
        public string? Description { get; set; }
        /// <summary>
        /// Stays 0 if the JSON lacks it, which looks the same as a real 0; the strings stay null
        /// instead.
        /// </summary>
        public int PrivacyLevel { get; set; }
        public DateTime CreatedAt { get; set; }
        public DateTime UpdatedAt { get; set; }
        public int MemberCount { get; set; }
    }

    public sealed class ClanMember
    {
        public string? MemberId { get; set; } // id of the membership, not of the user
        /// <summary>
        /// This id, not MemberId, goes into the path of UpdateClanMemberRoleAsync.
        /// </summary>
        public string? UserId { get; set; }
        public string? Username { get; set; }
        public int SelectedProfilePictureId { get; set; }
        public int Role { get; set; } // 0 member, 1 officer, 2 leader
        public DateTime JoinedAt { get; set; }
    }

    /// <summary>
    /// Has no user id, since it comes from /users/me/clan and is about the player who asks. Its
    /// ClanId leads to the details and members of the player's clan.
    /// </summary>
    public sealed class UserClanInfo
    {
        public string? ClanId { get; set; }
        public string? Name { get; set; }
        public int Role { get; set; }
        public DateTime JoinedAt { get; set; }
    }

    // ---- requests

    public Task<ApiResponse<CreateClanResponse>> CreateClanAsync(string name, string? description, int privacyLevel) =>
        SendRequestAsync<CreateClanResponse>(HttpMethod.Post, "/clans", new CreateClanRequest(name, description, privacyLevel));

    public Task<ApiResponse<InviteToClanResponse>> InviteToClanAsync(string receiverId, string clanId) =>
        SendRequestAsync<InviteToClanResponse>(HttpMethod.Post, "/clans/invites", new ClanInviteRequest(receiverId, clanId));

    public Task<ApiResponse<SuccessResponse>> RespondToClanInviteAsync(string inviteId, bool accept) =>
        SendRequestAsync<SuccessResponse>(HttpMethod.Post, $"/clans/invites/{Escape(inviteId)}/respond", new RespondToClanInviteRequest(accept));

    /// <summary>
    /// Awaited here because EnsureListData takes the finished response, whereas the requests for
    /// single objects return the task itself.
    /// </summary>
    public async Task<ApiResponse<List<ClanInviteInfo>>> GetClanInvitesAsync() =>
        EnsureListData(await SendRequestAsync<List<ClanInviteInfo>>(HttpMethod.Get, "/clans/invites"));

    /// <summary>The ids of invited users who have not answered yet.</summary>
    public async Task<ApiResponse<List<string>>> GetInvitedToClanAsync(string clanId) =>
        EnsureListData(await SendRequestAsync<List<string>>(HttpMethod.Get, $"/clans/{Escape(clanId)}/invites"));

    public Task<ApiResponse<ClanDetails>> GetClanDetailsAsync(string clanId) =>
        SendRequestAsync<ClanDetails>(HttpMethod.Get, $"/clans/{Escape(clanId)}");

    public Task<ApiResponse<SuccessResponse>> UpdateClanDetailsAsync(string clanId, UpdateClanDetailsRequest request) =>
        SendRequestAsync<SuccessResponse>(HttpMethod.Put, $"/clans/{Escape(clanId)}", request);

    public async Task<ApiResponse<List<ClanMember>>> GetClanMembersAsync(string clanId) =>
        EnsureListData(await SendRequestAsync<List<ClanMember>>(HttpMethod.Get, $"/clans/{Escape(clanId)}/members"));

    public Task<ApiResponse<SuccessResponse>> UpdateClanMemberRoleAsync(string clanId, string userId, UpdateClanMemberRoleRequest request) =>
        SendRequestAsync<SuccessResponse>(HttpMethod.Put, $"/clans/{Escape(clanId)}/members/{Escape(userId)}/role", request);

    /// <summary>
    /// Needs no clan id, because the path starts from the player's own account.
    /// </summary>
    public Task<ApiResponse<SuccessResponse>> LeaveClanAsync() => SendOnceAsync<SuccessResponse>("/users/me/clan", method: HttpMethod.Delete);

    /// <summary>Fails for a player without a clan.</summary>
    public Task<ApiResponse<UserClanInfo>> GetUserClanInfoAsync() => SendRequestAsync<UserClanInfo>(HttpMethod.Get, "/users/me/clan");
}
