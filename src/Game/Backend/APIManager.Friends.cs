/*
 * Sends the requests about other players and holds the small helpers that write ids, texts, flags
 * and page numbers into addresses, which the clan requests use too. A search result or list
 * supplies the ids for the next step: a user id to send a friend request, a request id to accept
 * or reject it, a room's GameId to ask for its details. GetFriendsBootstrapAsync brings in one
 * response the four lists that can also be fetched one by one. SearchPlayersAsync checks its input
 * first and may answer without asking the server. No results are kept between calls.
 */
using System.Net;
using System.Text.Json.Serialization;
using System.Web;

namespace Kestrava.Game.Backend;

/// <summary>Other players: friends, requests, presence, and who is in which room.</summary>
public sealed partial class APIManager
{
    /// <summary>
    /// The first limit applies to the trimmed query and leads to a refusal; the second only lowers
    /// a larger page size.
    /// </summary>
    const int MinPlayerSearchQueryLength = 3, MostPerPage = 100;

    // ---- data sent and received

    [JsonConverter(typeof(JsonStringEnumConverter<FriendshipStatus>))]
    public enum FriendshipStatus { none, friends, request_sent, request_received }

    public sealed class FriendRequestResponse
    {
        public string? RequestId { get; set; }
        public bool Success { get; set; }
        public string? Message { get; set; }
    }

    /// <summary>A request that waits for an answer.</summary>
    public sealed class FriendRequestInfo
    {
        /// <summary>
        /// AcceptFriendRequestAsync and RejectFriendRequestAsync take this id, not that of the
        /// user.
        /// </summary>
        public string? RequestId { get; set; }
        /// <summary>
        /// The sender in the list of received requests, the receiver in the list of sent ones.
        /// </summary>
        public string? OtherUserId { get; set; }
        public string? OtherUsername { get; set; }
        public int SelectedProfilePictureId { get; set; }
    }

    public sealed class Friend
    {
        public string? FriendId { get; set; }
        public string? Username { get; set; }
        public int Xp { get; set; }
        public int SelectedProfilePictureId { get; set; }
        public DateTime? LastLoginAt { get; set; }
    }

    /// <summary>Where a friend is now.</summary>
    public sealed class FriendPresence
    {
        public string? FriendId { get; set; }
        public string? Username { get; set; }
        public int SelectedProfilePictureId { get; set; }
        public bool AppOnline { get; set; }
        public bool InRoom { get; set; }
        public string? GameId { get; set; } // the room; like Region and IsPrivate, only set with InRoom
        public string? Region { get; set; }
        /// <summary>
        /// Null means that there is no room to speak of, while false means a room that is not
        /// private.
        /// </summary>
        public bool? IsPrivate { get; set; }
    }

    /// <summary>Everything that the friends' screen shows.</summary>
    public sealed class FriendsBootstrapResponse
    {
        public List<Friend>? Friends { get; set; }
        public List<FriendRequestInfo>? SentRequests { get; set; }
        public List<FriendRequestInfo>? ReceivedRequests { get; set; }
        public List<FriendPresence>? Presence { get; set; }
    }

    public sealed class PlayerSearchResult
    {
        public string? UserId { get; set; }
        public string? Username { get; set; }
        public int Xp { get; set; }
        public int SelectedProfilePictureId { get; set; }
        /// <summary>
        /// Arrives as a name such as "request_sent", which the converter on the enum reads, so
        /// renaming a value breaks the match. In the address of a search the same status travels as
        /// a number.
        /// </summary>
        public FriendshipStatus FriendshipStatus { get; set; }
        public string? RequestId { get; set; } // of the open request between the two users
    }

    public sealed class PaginatedPlayerSearchResponse
    {
        public int TotalRecords { get; set; } // counted only when asked for, like the pages
        public int TotalPages { get; set; }
        /// <summary>
        /// Lets a caller go on to the next page without the totals, which are not requested by
        /// default.
        /// </summary>
        public bool HasMore { get; set; }
        public List<PlayerSearchResult>? Players { get; set; }
    }

    public sealed class RoomPlayer
    {
        public string? UserId { get; set; }
        public string? Username { get; set; }
    }

    public sealed class RoomDetails
    {
        public string? GameId { get; set; }
        public string? Region { get; set; }
        public bool IsPrivate { get; set; }
        public int MaxPlayers { get; set; }
        public DateTime CreatedAt { get; set; }
        public List<RoomPlayer>? Players { get; set; }
    }

    /// <summary>
    /// Found by user id, whereas RoomDetails is found by room; GameId leads from this one to the
    /// other.
    /// </summary>
    public sealed class PlayerRoomStatus
    {
        public string? GameId { get; set; }
        public string? Region { get; set; }
        public bool IsPrivate { get; set; }
        public string? Status { get; set; }
    }

    // ---- requests

    public Task<ApiResponse<FriendRequestResponse>> SendFriendRequestAsync(string receiverId) =>
        SendRequestAsync<FriendRequestResponse>(HttpMethod.Post, "/friends/requests", new { receiverId });

    public async Task<ApiResponse<List<FriendRequestInfo>>> GetReceivedFriendRequestsAsync() =>
        EnsureListData(await SendRequestAsync<List<FriendRequestInfo>>(HttpMethod.Get, "/friends/requests/received"));

    public async Task<ApiResponse<List<FriendRequestInfo>>> GetSentFriendRequestsAsync() =>
        EnsureListData(await SendRequestAsync<List<FriendRequestInfo>>(HttpMethod.Get, "/friends/requests/sent"));

    public Task<ApiResponse<SuccessResponse>> AcceptFriendRequestAsync(string requestId) =>
        SendRequestAsync<SuccessResponse>(HttpMethod.Post, $"/friends/requests/{Escape(requestId)}/accept");

    /// <summary>Declines a received request, or withdraws a sent one.</summary>
    public Task<ApiResponse<SuccessResponse>> RejectFriendRequestAsync(string requestId) =>
        SendRequestAsync<SuccessResponse>(HttpMethod.Delete, $"/friends/requests/{Escape(requestId)}");

    public async Task<ApiResponse<List<Friend>>> GetFriendsListAsync() =>
        EnsureListData(await SendRequestAsync<List<Friend>>(HttpMethod.Get, "/friends"));

    public async Task<ApiResponse<FriendsBootstrapResponse>> GetFriendsBootstrapAsync()
    {
        var response = await SendRequestAsync<FriendsBootstrapResponse>(HttpMethod.Get, "/friends/bootstrap");
        // A failed response, or one without data, skips this and is returned as it came, so
        // callers still have to check Data.
        if (response is { IsSuccess: true, Data: { } all })
        {
            // The lists are filled in on the object that the response already holds. A list that
            // the server left out or sent as null becomes empty, so the screen can go through all
            // four without checks.
            all.Friends ??= [];
            all.SentRequests ??= [];
            all.ReceivedRequests ??= [];
            all.Presence ??= [];
        }
        return response;
    }

    public async Task<ApiResponse<List<FriendPresence>>> GetFriendPresenceAsync() =>
        EnsureListData(await SendRequestAsync<List<FriendPresence>>(HttpMethod.Get, "/friends/presence"));

    public Task<ApiResponse<SuccessResponse>> RemoveFriendAsync(string friendId) =>
        SendRequestAsync<SuccessResponse>(HttpMethod.Delete, $"/friends/{Escape(friendId)}");

    public async Task<ApiResponse<PaginatedPlayerSearchResponse>> SearchPlayersAsync(
        string? query, FriendshipStatus? friendshipStatus = null, int pageSize = 20, int pageNumber = 1, bool includeTotal = false)
    {
        // Trimmed before it is measured, so blanks do not count: "  ab " has 2 characters and is
        // refused below. Null becomes empty and is refused as well.
        query = query?.Trim() ?? "";
        if (query.Length < MinPlayerSearchQueryLength)
            return AnswerLocally<PaginatedPlayerSearchResponse>(HttpStatusCode.BadRequest, $"Query must be at least {MinPlayerSearchQueryLength} characters.");
        // The number is the position in the enum: request_sent gives "&friendship_status=2", so
        // reordering the names changes what is asked for. Null leaves the filter out, whereas none
        // sends 0.
        string filter = friendshipStatus is { } status ? $"&friendship_status={(int)status}" : "";
        // With the query "max", size 500, page 0 and no filter, the address ends in
        // "?query=max&page_size=100&page_number=1&include_total=false".
        return await SendRequestAsync<PaginatedPlayerSearchResponse>(HttpMethod.Get,
            $"/users/search?query={EscapeForm(query)}&{Page(pageSize, pageNumber)}&include_total={Flag(includeTotal)}{filter}");
    }

    public Task<ApiResponse<RoomDetails>> GetRoomDetailsAsync(string gameId) =>
        SendRequestAsync<RoomDetails>(HttpMethod.Get, $"/rooms/{Escape(gameId)}");

    public Task<ApiResponse<PlayerRoomStatus>> GetPlayerRoomStatusAsync(string userId) =>
        SendRequestAsync<PlayerRoomStatus>(HttpMethod.Get, $"/users/{Escape(userId)}/status");

    /// <summary>
    /// Tells the server that the player is changing to a friend's room. Refused while a friend is on the way to the player, or while that friend is leaving the
    /// room.
    /// </summary>
    public Task<ApiResponse<SuccessResponse>> SetOutToFriendAsync(string userId) =>
        SendRequestAsync<SuccessResponse>(HttpMethod.Post, $"/users/{Escape(userId)}/follow");

    // ---- escaping: ids and texts in addresses may come from other players

    static string Escape(string? id) => Uri.EscapeDataString(id ?? "");
    /// <summary>
    /// Form encoding for the query part: "a b&amp;c" becomes "a+b%26c", so the &amp; cannot begin
    /// another parameter. In a path a "+" does not stand for a blank, so ids there need Escape,
    /// which writes "%20".
    /// </summary>
    static string EscapeForm(string? text) => HttpUtility.UrlEncode(text ?? "");
    /// <summary>
    /// Written out because a bool in an interpolated string would give "True" or "False" with a
    /// capital.
    /// </summary>
    static string Flag(bool value) => value ? "true" : "false";
    /// <summary>
    /// Moves both numbers into range instead of refusing them: size 500 becomes 100, size 0 becomes
    /// 1, and page 0 or -2 becomes 1, since pages count from 1.
    /// </summary>
    static string Page(int size, int number) => $"page_size={Math.Clamp(size, 1, MostPerPage)}&page_number={Math.Max(number, 1)}";
}
