/*
 * Lists cars for sale, puts them up, takes them down, and hands a bought car to its new owner
 * against payment. Browse answers searches through Find and shares one cached result for the
 * unfiltered first page. Offer and Buy run inside deeds.Once, Withdraw in a plain database write;
 * each looks at what its own statement inserted or deleted to learn whether it came first. Buy
 * delivers the seller's message only after its deed is done.
 */
using System.Text.Json;
using Kestrava.Server.Data;
using Kestrava.Server.Money;
using Kestrava.Server.Notifications;

namespace Kestrava.Server.Cars;

/// <summary>
/// CarData is null when the document is longer than LongestInList and the page asked for more than
/// one listing.
/// </summary>
sealed record Listing(string ListingId, string CarName, JsonElement? CarData, string SellerId, string SellerUsername, long Price, DateTime CreatedAt);
sealed record ListingPage(long TotalRecords, bool HasMore, List<Listing> Listings);
sealed record Purchase(bool Success, string Message, Car BoughtCar, Balance BuyerCurrency);

/// <summary>Filters, order and page of a search on the market.</summary>
sealed record Wanted(string? SellerId, long? MinPrice, long? MaxPrice, string? CarName, int Size, int Page,
    string? SortBy, string? SortOrder, bool IncludeTotal);

/// <summary>Players sell cars to each other.</summary>
sealed class Market(Database database, Deeds deeds, Inbox inbox)
{
    const int HighestPrice = 1_000_000_000, LongestPage = 100, LastPage = 1000;
    const int LongestInList = 256 * 1024; // characters of a car's document; longer ones are sent only when a single car is requested
    const int Freshness = 2000; // ms

    readonly Lock turn = new();
    (Wanted Wanted, Task<ListingPage> Page, long Until)? first; // cached, because everybody opens the same first page

    public Task<ListingPage> Browse(Wanted wanted)
    {
        if (wanted is not { SellerId: null, MinPrice: null, MaxPrice: null, CarName: null, Page: <= 1 }) return Find(wanted);
        lock (turn)
        {
            // Records compare by value, so another size or sort order misses the cache and
            // replaces its single entry. A page still being read is shared as well, while a failed
            // one is read anew at once.
            if (first is { } known && known.Wanted == wanted && known.Until > Environment.TickCount64 && !known.Page.IsFaulted) return known.Page;
            var page = Task.Run(() => Find(wanted));
            first = (wanted, page, Environment.TickCount64 + Freshness);
            return page;
        }
    }

    Task<ListingPage> Find(Wanted wanted)
    {
        // Page 3 of size 20 starts at row 40; a size of 0 becomes 1, and 500 becomes 100.
        int size = Math.Clamp(wanted.Size, 1, LongestPage), start = (Math.Clamp(wanted.Page, 1, LastPage) - 1) * size;
        // Column and direction become part of the SQL text, so they are picked from fixed words;
        // an unknown sort falls back to the creation time.
        var column = new Change.Sql(wanted.SortBy switch { "price" => "listings.price", "car_name" => "cars.name", _ => "listings.created_at" });
        var order = new Change.Sql(string.Equals(wanted.SortOrder, "asc", StringComparison.OrdinalIgnoreCase) ? "ASC" : "DESC");
        FormattableString seller = string.IsNullOrEmpty(wanted.SellerId) ? (FormattableString)$"" : $"AND seller = {wanted.SellerId}";
        FormattableString car = string.IsNullOrEmpty(wanted.CarName) ? (FormattableString)$"" : $"AND cars.name = {wanted.CarName}";
        // A missing bound is filled in: a minimum of 500 alone gives 500 to HighestPrice, which is
        // also the most that Offer accepts.
        FormattableString price = (wanted.MinPrice, wanted.MaxPrice) is (null, null) ? (FormattableString)$""
            : $"AND price BETWEEN {wanted.MinPrice ?? 0} AND {wanted.MaxPrice ?? HighestPrice}";
        bool looksAtCars = wanted.SortBy == "car_name" || !string.IsNullOrEmpty(wanted.CarName);
        var from = new Change.Sql(looksAtCars ? "FROM listings JOIN cars ON cars.id = car_id" : "FROM listings");
        FormattableString where = $"WHERE car_id IS NOT NULL {price} {seller} {car}";
        int longest = size == 1 ? int.MaxValue : LongestInList;
        return database.Read(async change =>
        {
            // The inner query picks the page first, so documents are fetched for its rows only. It
            // is named listings again so that the same column fits both levels, and the order is
            // repeated because a join need not keep it.
            var found = await change.All($"""
                SELECT listings.id, cars.name, CASE WHEN length(data) <= {longest} THEN data END, seller, users.name, price, listings.created_at
                FROM (SELECT listings.* {from} {where} ORDER BY {column} {order}, listings.id LIMIT {size + 1} OFFSET {start}) listings
                JOIN cars ON cars.id = car_id JOIN users ON users.id = seller ORDER BY {column} {order}, listings.id
                """, row => row.IsDBNull(2) ? Read(row, null) : Garages.Open(row.GetString(2)) is { } data ? Read(row, data) : null);
            long total = wanted.IncludeTotal ? await change.Number($"SELECT count(*) {from} {where}") : 0;
            // The extra row tells of a next page: size 20 reads up to 21. Rows whose document
            // cannot be parsed still count here and are dropped afterwards, so a page may hold
            // fewer than its size.
            bool hasMore = found.Count > size;
            return new ListingPage(total, hasMore, [.. found.Take(size).OfType<Listing>()]);
        });
    }

    static Listing Read(System.Data.IDataRecord row, JsonElement? car) =>
        new(row.GetString(0), row.GetString(1), car, row.GetString(3), row.GetString(4), row.GetInt64(5), row.GetTime(6));

    public Task<string> Offer(Player seller, string car, long price) => deeds.Once(seller, async change =>
    {
        if (price is <= 0 or > HighestPrice) throw new Refused(400, "This is no price.");
        string listing = Secrets.NewLongId();
        // The SELECT yields a row only for a car that this seller owns, and a conflict inserts
        // nothing, so a count of 1 means a new listing.
        bool isListed = await change.Run($"""
            INSERT INTO listings (id, car_id, seller, price, created_at)
            SELECT {listing}, id, owner, {price}, {Moment.Now} FROM cars
            WHERE id = {Limits.Id(car)} AND owner = {seller.Id} ON CONFLICT DO NOTHING
            """) == 1;
        bool isStillOwned = await change.Text($"SELECT id FROM cars WHERE id = {car} AND owner = {seller.Id}") is not null; // perhaps sold during the insert
        return isListed && isStillOwned ? listing : throw new Refused(409, "This car is not yours to sell, or is on sale already.");
    });

    /// <summary>Fails when a buyer was faster.</summary>
    public Task Withdraw(string seller, string listing) => database.Write(async change =>
    {
        if (await change.Run($"DELETE FROM listings WHERE id = {Limits.Id(listing)} AND seller = {seller}") == 0)
            throw new Refused(409, "This car is no longer for sale.");
    });

    sealed record Sale(string Car, Message News);

    /// <summary>Buys exactly the car that the buyer was shown, at the price that they were shown, or fails.</summary>
    public async Task<Purchase> Buy(Player buyer, string listing, string? shownCar, long shownPrice)
    {
        var sale = await deeds.Once(buyer, async change =>
        {
            // deleting the listing decides who buys: of two buyers, the second finds nothing
            var offer = await change.First($"DELETE FROM listings WHERE id = {Limits.Id(listing)} AND seller <> {buyer.Id} RETURNING car_id, seller, price",
                    row => new { Car = row.GetString(0), Seller = row.GetString(1), Price = row.GetInt64(2) })
                ?? throw new Refused(409, "This car is no longer for sale.");
            string carName = (await change.Text($"SELECT name FROM cars WHERE id = {offer.Car}"))!;
            // A null shownCar accepts any name, but the price must match: shown 500 and now 600 is
            // refused.
            if ((shownCar ?? carName, shownPrice) != (carName, offer.Price)) throw new Refused(409, "This is another offer now. Please look again.");
            await Purse.PayForCar(change, buyer.Id, offer.Seller, offer.Price);
            // Checked before the owner changes, because a garage holds one car per name.
            if (await change.Text($"SELECT id FROM cars WHERE owner = {buyer.Id} AND name = {carName}") is not null)
                throw new Refused(409, "You have this car already.");
            await change.Run($"UPDATE cars SET owner = {buyer.Id}, updated_at = {Moment.Now} WHERE id = {offer.Car}");
            // Sets the seller's sold mark for this name and clears the buyer's own, with which
            // Garages would ignore the car in the buyer's later saves.
            await Garages.NoteSale(change, carName, offer.Seller, buyer.Id, listing);
            var news = await Inbox.Put(change, offer.Seller, "car_sold", new { carName, offer.Price });
            return new Sale(offer.Car, news);
        });
        inbox.Deliver(sale.News);
        return await database.Read(async change => new Purchase(true, "", await Garages.Read(change, sale.Car), await Purse.Read(change, buyer.Id)));
    }
}
