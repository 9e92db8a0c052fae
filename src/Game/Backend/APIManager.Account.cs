using System.Net;
using System.Text;
using System.Text.Json;
using System.Text.Json.Serialization;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>The player's own account: profile, money, and notifications of what happened while they were away.</summary>
public sealed partial class APIManager
{
    const int MostBookedIds = 500; // more than the server repeats at once
    const int MostSendings = 3; // attempts at a request that must take effect once
    const int FirstPause = 1000; // milliseconds

    // ---- data sent and received; the JSON keys are these names in snake_case

    public class UserProfile
    {
        public string? UserId { get; set; }
        public string? Username { get; set; }
        public int SelectedProfilePictureId { get; set; }
        public string? Email { get; set; }
        public bool IsGuest { get; set; }
        public int Cash { get; set; }
        public int Gold { get; set; }
        public int Gem { get; set; }
        public int Xp { get; set; }
        public DateTime CreatedAt { get; set; }
    }

    /// <summary>Everything the game needs at its start, in one response.</summary>
    public sealed class StartupResponse : UserProfile
    {
        public List<UserNotification>? Notifications { get; set; }
        public int OnlinePlayerCount { get; set; }
        public List<PaidClaim>? Claims { get; set; } // made by this account on any device; null from an older server
    }

    public sealed record PaidClaim(string Name, string Note);

    /// <summary>The response to requests that are only confirmed.</summary>
    public sealed class SuccessResponse
    {
        public bool Success { get; set; }
        public string? Message { get; set; }
    }

    public sealed class ProfileUpdateResponse
    {
        public bool Success { get; set; }
        public string? Message { get; set; }
        public string? Username { get; set; }
        public int SelectedProfilePictureId { get; set; }
    }

    public sealed class UserCurrency
    {
        public int Cash { get; set; }
        public int Gold { get; set; }
        public int Gem { get; set; }
        public int Xp { get; set; }
        public long? FreeCash { get; set; } // the part that may be given to others; null from an older server
        public Dictionary<string, int>? Things { get; set; } // see Backpack; null from an older server
        public string[] Pots { get; set; } = []; // the pots that still hold money of the player
    }

    public sealed record PotEnd(bool HasWon);
    public sealed record ChangeCurrencyRequest(int? CashDelta, int? GoldDelta, int? GemDelta, int? XpDelta);
    public sealed record SendMoneyRequest(string ReceiverId, int Amount, string CurrencyType);

    /// <summary>Something that happened elsewhere. Each is delivered once.</summary>
    [JsonConverter(typeof(UserNotificationConverter))]
    public sealed class UserNotification
    {
        public string? Id { get; set; }
        public string? Type { get; set; } // decides which payload comes with it
        public NotificationPayload? Payload { get; set; }
        public DateTime CreatedAt { get; set; }
    }

    public abstract class NotificationPayload;

    public sealed class CarSoldPayload : NotificationPayload
    {
        public string? CarName { get; set; } // the owned-car key
        public int Price { get; set; }
    }

    public sealed class MoneyReceivedPayload : NotificationPayload
    {
        public string? SenderUsername { get; set; }
        public int Amount { get; set; }
        public string? CurrencyType { get; set; } // cash, gold, gem
        [JsonIgnore] public CurrencyType Currency => ToCurrency(CurrencyType);
    }

    public sealed class FriendUpdatePayload : NotificationPayload
    {
        public string? Op { get; set; } // received, cancelled, accepted, rejected, removed
        public string? RequestId { get; set; }
        public string? OtherUserId { get; set; }
        public string? OtherUsername { get; set; }
    }

    public sealed class ClanUpdatePayload : NotificationPayload
    {
        public string? Op { get; set; } // invited, accepted, rejected
        public string? InviteId { get; set; }
        public string? ClanId { get; set; }
        public string? ClanName { get; set; }
        public string? InviterUsername { get; set; }
        public string? OtherUsername { get; set; }
        public string? OtherUserId { get; set; }
    }

    /// <summary>Notifications of an unknown type are read without their payload.</summary>
    public sealed class UserNotificationConverter : JsonConverter<UserNotification>
    {
        sealed record Raw(JsonElement? Id, string? Type, JsonElement? Payload, DateTime? CreatedAt);

        public override UserNotification Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options)
        {
            var raw = JsonSerializer.Deserialize<Raw>(ref reader, options)!;
            return new()
            {
                Id = raw.Id?.ToString(),
                Type = raw.Type,
                CreatedAt = raw.CreatedAt ?? default,
                Payload = raw.Type switch
                {
                    "car_sold" => raw.Payload?.Deserialize<CarSoldPayload>(options),
                    "money_received" => raw.Payload?.Deserialize<MoneyReceivedPayload>(options),
                    "friend_update" => raw.Payload?.Deserialize<FriendUpdatePayload>(options),
                    "clan_update" => raw.Payload?.Deserialize<ClanUpdatePayload>(options),
                    _ => null,
                },
            };
        }

        public override void Write(Utf8JsonWriter writer, UserNotification value, JsonSerializerOptions options) =>
            JsonSerializer.Serialize(writer, new { value.Id, value.Type, Payload = (object?)value.Payload, value.CreatedAt }, options);
    }

    // ---- requests

    public async Task<ApiResponse<UserProfile>> GetUserProfileAsync()
    {
        var response = await SendRequestAsync<UserProfile>(HttpMethod.Get, "/users/me");
        if (response is { IsSuccess: true, Data: { } profile }) CurrentUserProfile = profile;
        return response;
    }

    public async Task<ApiResponse<StartupResponse>> GetStartupAsync()
    {
        var response = await SendRequestAsync<StartupResponse>(HttpMethod.Get, "/users/me/startup");
        if (response is { IsSuccess: true, Data: { } startup }) startup.Notifications ??= [];
        return response;
    }

    /// <summary>The response has the name as the server stores it.</summary>
    public Task<ApiResponse<ProfileUpdateResponse>> ChangeUsernameAsync(string newUsername) => UpdateMyProfileAsync(newUsername);

    /// <summary>Null values stay unchanged.</summary>
    public async Task<ApiResponse<ProfileUpdateResponse>> UpdateMyProfileAsync(string? newUsername = null, int? selectedProfilePictureId = null)
    {
        var response = await SendRequestAsync<ProfileUpdateResponse>(HttpMethod.Put, "/users/me/profile", new { newUsername, selectedProfilePictureId });
        if (response is { IsSuccess: true, Data: { } kept } && CurrentUserProfile is { } known)
            (known.Username, known.SelectedProfilePictureId) = (kept.Username, kept.SelectedProfilePictureId);
        return response;
    }

    /// <summary>Sends name and picture. If the name is refused, the picture is sent alone. Null values stay unchanged.</summary>
    /// <returns>the last response, and the one that refused the name</returns>
    public async Task<(ApiResponse<ProfileUpdateResponse> Last, ApiResponse<ProfileUpdateResponse>? Refusal)> SendProfileAsync(string? name, int? pictureId)
    {
        var answer = await UpdateMyProfileAsync(name, pictureId);
        return answer.StatusCode is (long)HttpStatusCode.Conflict or (long)HttpStatusCode.BadRequest
            ? (await UpdateMyProfileAsync(selectedProfilePictureId: pictureId), answer) : (answer, null);
    }

    public Task<ApiResponse<PotEnd>> GetPotEndAsync(string pot) => SendRequestAsync<PotEnd>(HttpMethod.Get, $"/pots/{pot}");

    public Task<ApiResponse<UserCurrency>> GetUserCurrencyAsync() => SendRequestAsync<UserCurrency>(HttpMethod.Get, "/users/me/currency?things=true");

    /// <summary>Uploads what the player had before they got this account. The server accepts it once.</summary>
    public async Task<ApiResponse<UserCurrency>> SetUserCurrencyAsync(int? cash = null, int? gold = null, int? gem = null, int? xp = null)
    {
        if (!IsGuest) return await SendRequestAsync<UserCurrency>(HttpMethod.Post, "/users/me/currency/set", new { cash, gold, gem, xp });
        GameLog.Warn("[APIManager] SetUserCurrencyAsync called for a guest user. Aborting. Guest progress is local only.");
        return AnswerLocally<UserCurrency>(HttpStatusCode.Forbidden, "Guests cannot sync currency.");
    }

    /// <summary>The money is deducted at once. It comes back when the server refuses; without a response the transfer stays pending.</summary>
    public async Task<ApiResponse<SuccessResponse>> SendMoneyAsync(string receiverId, int amount, string currencyType)
    {
        if (!IsLoggedIn) return AnswerLocally<SuccessResponse>(HttpStatusCode.Unauthorized, NoSession);
        return Read<SuccessResponse>(await Ledger.Ask(
            Wish.GiftPath, new SendMoneyRequest(receiverId, amount, currencyType), Balances.Of(ToCurrency(currencyType), -amount)));
    }

    static CurrencyType ToCurrency(string? name) => name switch { "gold" => CurrencyType.Gold, "gem" => CurrencyType.Gem, _ => CurrencyType.Cash };

    /// <summary>Sends a wish once. The ledger repeats it until there is a response.</summary>
    internal Task<ApiResponse<string>> FulfilAsync(Wish wish) => SendRequestAsync<string>(HttpMethod.Post, wish.Path,
        () => new StringContent(wish.Body, Encoding.UTF8, "application/json"), requiresAuth: true, isRetry: false, timeoutSeconds: 0, wish.Key);

    static ApiResponse<T> Read<T>(ApiResponse<string> answer) => answer.IsSuccess
        ? BuildJsonSuccessResponse<T>((HttpStatusCode)answer.StatusCode, Encoding.UTF8.GetBytes(answer.Data ?? ""))
        : new() { StatusCode = answer.StatusCode, Error = answer.Error, ResponseText = answer.ResponseText };

    /// <summary>The caller must apply the notifications, since they count as booked.</summary>
    public async Task<ApiResponse<List<UserNotification>>> GetUnreadNotificationsAsync()
    {
        var response = EnsureListData(await SendRequestAsync<List<UserNotification>>(HttpMethod.Get, "/users/me/notifications"));
        if (response.IsSuccess) response.Data = Book(response.Data!);
        return response;
    }

    // ---- applying each notification once

    /// <summary>
    /// Leaves out notifications that have been applied before. The server repeats each one until it is confirmed, and the ids are saved together with what the
    /// notifications bring, so that nothing is lost or counted twice if either side fails in between.
    /// </summary>
    List<UserNotification> Book(List<UserNotification> news)
    {
        if (news.Count == 0 || UserDetails.Instance is not { } details) return news;
        var fresh = FindUnbooked(news);
        details.BookedNotificationIds.AddRange(fresh.Select(notification => notification.Id!));
        details.BookedNotificationIds.RemoveRange(0, Math.Max(0, details.BookedNotificationIds.Count - MostBookedIds));
        RunApiBackgroundTask(TellBookedAsync([.. news.Select(notification => notification.Id!)]), nameof(TellBookedAsync));
        return fresh;
    }

    static List<UserNotification> FindUnbooked(List<UserNotification> news) =>
        news.FindAll(notification => notification.Id is { } id && !UserDetails.Instance!.BookedNotificationIds.Contains(id));

    async Task TellBookedAsync(string[] notificationIds)
    {
        await Task.Yield(); // lets the caller apply them first
        await UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        await SendRequestAsync<SuccessResponse>(HttpMethod.Post, "/users/me/notifications/booked", new { notificationIds });
    }

    /// <summary>
    /// Repeats a request until there is a response. The key lets the server recognise a request that it has already carried out. Changes of the player's own
    /// money go through the <see cref="Ledger"/>, whose requests also survive the end of the game.
    /// </summary>
    async Task<ApiResponse<T>> SendOnceAsync<T>(string endpoint, object? payload = null, HttpMethod? method = null)
    {
        string key = NewKey();
        for (int sending = 1, pause = FirstPause; ; sending++, pause *= 2)
        {
            var response = await SendRequestAsync<T>(method ?? HttpMethod.Post, endpoint, payload, key: key);
            if (!IsRetryableAuthFailure(response) || sending == MostSendings || !IsRunning) return response;
            await WaitAsync(ApplySmallRetryJitterMs(pause));
        }
    }

    static bool IsGuest => UserDetails.Instance is { Account.IsGuest: true };
}
