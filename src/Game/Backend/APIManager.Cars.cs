using System.Net;
using System.Text.Json;
using System.Text.Json.Serialization;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>The server's copy of the player's cars, and the market on which players sell cars to each other.</summary>
public sealed partial class APIManager
{
    const int GarageTimeoutSeconds = 30; // cars with thousands of decals take long on a slow connection

    // ---- data sent and received; the name of a car is always its owned-car key

    /// <summary>A car as it is sent to the server.</summary>
    public sealed class UserCarData
    {
        public string CarName { get; set; } = "";
        [JsonConverter(typeof(CarDocumentConverter))] public CarValuesData? CarData { get; set; }
        public long? Known { get; set; } // the sum of its choices when last seen on the server, which thus notices changes made on another device since
    }

    public sealed record SaveUserCarsRequest(List<UserCarData> Cars);

    /// <summary>A car in the server's list.</summary>
    public sealed class UserCarResponse
    {
        public string? Id { get; set; }
        public string? CarName { get; set; }
        [JsonConverter(typeof(CarDocumentConverter))] public CarValuesData? CarData { get; set; }
        public int Status { get; set; }
        public DateTime UpdatedAt { get; set; }
    }

    public sealed record ListCarForSaleRequest(string UserCarId, int Price);

    public sealed class ListCarForSaleResponse
    {
        public bool Success { get; set; }
        public string? Message { get; set; }
        public string? ListingId { get; set; }
    }

    public sealed class CarListingResponse
    {
        public string? ListingId { get; set; }
        public string? CarName { get; set; }
        [JsonConverter(typeof(CarDocumentConverter))] public CarValuesData? CarData { get; set; }
        public string? SellerId { get; set; }
        public string? SellerUsername { get; set; }
        public int Price { get; set; } // cash
        public DateTime CreatedAt { get; set; }
    }

    public sealed class PaginatedCarListingsResponse
    {
        public int TotalRecords { get; set; } // counted only when asked for
        public bool HasMore { get; set; }
        public List<CarListingResponse>? Listings { get; set; }
    }

    public sealed record BuyCarRequest(string CarName, int Price);

    public sealed class BuyCarResponse
    {
        public bool Success { get; set; }
        public string? Message { get; set; }
        public UserCarResponse? BoughtCar { get; set; }
        public UserCurrency? BuyerCurrency { get; set; }
    }

    /// <summary>
    /// The JSON of a car uses the names of its save file. A car that cannot be read becomes null, so that the rest of the list can still be used.
    /// </summary>
    sealed class CarDocumentConverter : JsonConverter<CarValuesData>
    {
        public override CarValuesData? Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options)
        {
            var document = JsonElement.ParseValue(ref reader);
            try
            {
                return document.Deserialize<CarValuesData>(LocalSaveJsonSerializer.Options);
            }
            catch (Exception fault) when (fault is JsonException or InvalidOperationException or FormatException)
            {
                GameLog.Warn($"[APIManager] A car's document cannot be read: {fault.Message}");
                return null;
            }
        }

        public override void Write(Utf8JsonWriter writer, CarValuesData value, JsonSerializerOptions options) =>
            JsonSerializer.Serialize(writer, value, LocalSaveJsonSerializer.Options);
    }

    sealed record DealOutcome(bool CameAbout);

    // ---- the player's cars; those of a guest stay on the device

    public async Task<ApiResponse<SuccessResponse>> SaveCarAsync(UserCarData car)
    {
        if (!IsGuest) return await SaveCarsAsync([car]);
        GameLog.Info("[APIManager] Guest user: Car not saved to server.");
        return AnswerLocally<SuccessResponse>(HttpStatusCode.Forbidden, "Guests cannot save cars.");
    }

    public Task<ApiResponse<SuccessResponse>> SaveCarsAsync(List<UserCarData> cars) => SaveCarsAsync(cars, isAgain: false);

    async Task<ApiResponse<SuccessResponse>> SaveCarsAsync(List<UserCarData> cars, bool isAgain)
    {
        if (IsGuest)
        {
            GameLog.Warn("[APIManager] SaveCarsAsync called for a guest user. Aborting. Guest progress is local only.");
            return AnswerLocally<SuccessResponse>(HttpStatusCode.Forbidden, "Guests cannot sync cars.");
        }
        var player = UserDetails.Instance!;
        int known = player.KnownSales.Count;
        var agreed = cars.ConvertAll(static car => CarLooksBook.Forget(car.CarName, car.CarData!));
        var answer = await SendRequestAsync<SuccessResponse>(HttpMethod.Post, $"/users/me/cars?sales={known}", new SaveUserCarsRequest(cars),
            timeoutSeconds: GarageTimeoutSeconds);
        if (answer.IsSuccess)
            foreach (var car in cars)
            {
                choicesThere[car.CarName] = SumOfChoices(car.CarData!);
                CarLooksBook.Hear(car.CarName, car.CarData!);
            }
        if (answer.StatusCode != (long)HttpStatusCode.PreconditionFailed) return answer;
        for (int i = 0; i < cars.Count; i++) CarLooksBook.Remember(cars[i].CarName, agreed[i]); // refunds for removed parts are based on them
        if (isAgain || !await HearOtherDevicesAsync() || !await FetchCarsAsync()) return answer;
        return await SaveCarsAsync(LoadCars(cars.Select(static car => car.CarName).ToHashSet()), isAgain: true); // now with the other device's changes
    }

    /// <summary>For a car that has already been removed from this device, see <see cref="ReleaseCarsAsync"/>.</summary>
    public Task<ApiResponse<SuccessResponse>> DeleteCarAsync(string carName) =>
        SendRequestAsync<SuccessResponse>(HttpMethod.Delete, $"/users/me/cars/{Escape(carName)}");

    public async Task<ApiResponse<List<UserCarResponse>>> GetUserCarsAsync() =>
        EnsureListData(await SendRequestAsync<List<UserCarResponse>>(HttpMethod.Get, "/users/me/cars", timeoutSeconds: GarageTimeoutSeconds));

    // ---- the market

    public Task<ApiResponse<ListCarForSaleResponse>> ListCarForSaleAsync(string userCarId, int price) =>
        SendOnceAsync<ListCarForSaleResponse>("/marketplace/listings", new ListCarForSaleRequest(userCarId, price));

    public Task<ApiResponse<SuccessResponse>> DelistCarAsync(string listingId) =>
        SendRequestAsync<SuccessResponse>(HttpMethod.Delete, $"/marketplace/listings/{Escape(listingId)}");

    /// <summary>Needs no login.</summary>
    public Task<ApiResponse<PaginatedCarListingsResponse>> GetCarListingsAsync(
        string? sellerId = null, int? minPrice = null, int? maxPrice = null, string? carName = null, int pageSize = 20, int pageNumber = 1,
        string? sortBy = "created_at", string? sortOrder = "DESC", bool includeTotal = false)
    {
        var query = new List<string>();
        if (!string.IsNullOrEmpty(sellerId)) query.Add($"seller_id={Escape(sellerId)}");
        if (minPrice is not null) query.Add($"min_price={minPrice}");
        if (maxPrice is not null) query.Add($"max_price={maxPrice}");
        if (!string.IsNullOrEmpty(carName)) query.Add($"car_name={EscapeForm(carName)}");
        query.AddRange([Page(pageSize, pageNumber), $"sort_by={Escape(sortBy)}", $"sort_order={Escape(sortOrder)}", $"include_total={Flag(includeTotal)}"]);
        return SendRequestAsync<PaginatedCarListingsResponse>(
            HttpMethod.Get, $"/marketplace/listings?{string.Join('&', query)}", requiresAuth: false);
    }

    /// <summary>Buys exactly the car that the player was shown, at the price they were shown. The money is deducted at once, as for a transfer.</summary>
    public async Task<ApiResponse<BuyCarResponse>> BuyCarAsync(string listingId, string carName, int price)
    {
        if (!IsLoggedIn) return AnswerLocally<BuyCarResponse>(HttpStatusCode.Unauthorized, NoSession);
        // when players buy back a car they have sold, the pending deletion of the old one must not hit the new one
        if (UserDetails.Instance!.ReleasedCarKeys.Contains(carName)) await InTurn(ReleaseCarsAsync);
        return Read<BuyCarResponse>(await Ledger.Ask(
            $"/marketplace/listings/{Escape(listingId)}/buy", new BuyCarRequest(carName, price), Balances.Of(CurrencyType.Cash, -price)));
    }

    /// <summary>Whether a direct sale between two players took place. The first answer of the two players counts. Null without a response.</summary>
    public async Task<bool?> DecideDealAsync(string deal, bool cameAbout)
    {
        if (cameAbout) await CurrencyManager.PushCurrencyChangesToServerAsync(); // the price is paid by this call, so the server must know the latest balance
        var answer = await SendOnceAsync<DealOutcome>($"/deals/{Escape(deal)}", new DealOutcome(cameAbout));
        if (answer.StatusCode is 400 or 404 or 414) return false; // there is no such deal: the seller's game made up its id
        if (answer.StatusCode != (long)HttpStatusCode.Conflict || !cameAbout) return answer.Data?.CameAbout;
        CarDeals.Refusal = answer.Reason;
        return await DecideDealAsync(deal, cameAbout: false); // the buyer cannot pay
    }
}
