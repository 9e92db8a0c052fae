using System.Text.Json;
using Kestrava.Server.Data;
using Kestrava.Server.Money;

namespace Kestrava.Server.Cars;

/// <param name="Known">which state of the server's copy this device saw last, as a sum of choices, see <see cref="Garages"/>; null if it saw none</param>
sealed record SavedCar(string? CarName, JsonElement CarData, long? Known = null);
sealed record Car(string Id, string CarName, JsonElement CarData, int Status, DateTime UpdatedAt);

/// <summary>The cars of all players, each with its document as the game wrote it.</summary>
sealed class Garages(Database database)
{
    const int MostCars = 100, LongestName = 100;
    const int LongestDocument = 1 << 20; // characters: about three thousand decals
    const int LongestGarage = 16 << 20; // characters of all documents together
    static readonly JsonElement noDocument = JsonDocument.Parse("{}").RootElement;
    const int Parked = 0, OnSale = 1; // the status of a car

    public Task<List<Car>> Show(string user) => database.Read(change => change.All(
        $"SELECT cars.id, name, data, updated_at, listings.id FROM cars LEFT JOIN listings ON car_id = cars.id WHERE owner = {user} ORDER BY name", Read));

    public static async Task<Car> Read(Change change, string car) => (await change.First(
        $"SELECT cars.id, name, data, updated_at, listings.id FROM cars LEFT JOIN listings ON car_id = cars.id WHERE cars.id = {car}", Read))!;

    static Car Read(System.Data.IDataRecord row) =>
        new(row.GetString(0), row.GetString(1), Open(row.GetString(2)) ?? noDocument, row.IsDBNull(4) ? Parked : OnSale, row.GetTime(3));

    /// <summary>
    /// Parses a car's document. Null when it could not be written again: a lone surrogate in it would break every list that contains the car.
    /// </summary>
    public static JsonElement? Open(string data)
    {
        try
        {
            var document = JsonDocument.Parse(data).RootElement;
            if (data.Contains("\\u", StringComparison.Ordinal)) JsonSerializer.SerializeToUtf8Bytes(document);
            return document;
        }
        catch (Exception broken) when (broken is JsonException or InvalidOperationException or ArgumentException)
        {
            return null;
        }
    }

    /// <summary>
    /// Stores the cars that changed. A car on sale stays as its buyers see it, and a car that was sold while its seller was offline does not come back with the
    /// seller's next save. An invalid car does not stop the others from being saved; the error names it.
    /// </summary>
    /// <param name="knownSales">how many of the player's sales this device knows of: if it missed one, its save would bring that car back</param>
    public async Task Save(string user, SavedCar?[]? cars, long? knownSales)
    {
        if (cars is not { Length: <= MostCars }) throw new Refused(400, $"A garage holds {MostCars} cars.");
        database.AskForRoom();
        var good = new List<(string Name, string Data, long? Known)>();
        Refused? trouble = null;
        foreach (var car in cars)
        {
            try
            {
                good.Add(Check(car));
            }
            catch (Refused refused)
            {
                trouble ??= refused;
            }
        }
        if (good.Count > 0 && !await Write(user, good, knownSales)) trouble ??= new(409, "There is no room for all these cars.");
        if (trouble is not null) throw trouble;
    }

    static (string Name, string Data, long? Known) Check(SavedCar? car)
    {
        string name = Limits.Text(car?.CarName, LongestName, "The name of a car");
        string data = car!.CarData.ValueKind == JsonValueKind.Object ? car.CarData.GetRawText() : throw new Refused(400, $"{name} is no car.");
        if (data.Length > LongestDocument) throw new Refused(413, $"{name} is too large.");
        return Open(data) is null ? throw new Refused(400, $"{name} holds what is no text.") : (name, data, car.Known);
    }

    /// <summary>Works like a version number: the document stores when looks and build were last chosen, so each change makes the sum larger.</summary>
    static long SumOfChoices(string data)
    {
        var car = Open(data) ?? noDocument;
        return Read("looksChosen") + Read("buildChosen");
        long Read(string name) =>
            car.TryGetProperty(name, out var time) && time.ValueKind == JsonValueKind.Number && time.TryGetInt64(out long ticks) ? ticks : 0;
    }

    /// <summary>False when some cars did not fit. Cars that are already stored stay, and can still change.</summary>
    Task<bool> Write(string user, List<(string Name, string Data, long? Known)> cars, long? knownSales) => database.Write(async change =>
    {
        await change.Hold(new("users"), user); // otherwise a car that is being sold right now would stay here too
        if (await change.Number($"SELECT count(*) FROM claims WHERE player = {user} AND name LIKE 'sold/%/%'") > knownSales)
            throw new Refused(412, "A car was sold on another device.");
        foreach (var (name, data, known) in cars)
            if (known is not null && await change.Text($"SELECT data FROM cars WHERE owner = {user} AND name = {name} AND data <> {data}") is { } here
                && SumOfChoices(here) is var sum && sum > known && sum != SumOfChoices(data)) throw new Refused(412, "A car was changed on another device.");
        var kept = (await change.All($"SELECT name, length(data) FROM cars WHERE owner = {user}",
            static row => KeyValuePair.Create(row.GetString(0), row.GetInt32(1)))).ToDictionary();
        bool hadRoom = true;
        foreach (var (name, data, _) in cars)
        {
            bool isNew = !kept.TryGetValue(name, out int before);
            int growth = data.Length - before;
            if (isNew && kept.Count >= MostCars || growth > 0 && kept.Values.Sum() + growth > LongestGarage) hadRoom = false;
            else if (await change.Run($"""
                INSERT INTO cars (id, owner, name, data, updated_at) SELECT {Secrets.NewId()}, {user}, {name}, {data}, {Moment.Now}
                WHERE NOT EXISTS (SELECT 1 FROM sold_cars WHERE owner = {user} AND name = {name})
                ON CONFLICT (owner, name) DO UPDATE SET data = excluded.data, updated_at = excluded.updated_at
                WHERE cars.data <> excluded.data AND NOT EXISTS (SELECT 1 FROM listings WHERE car_id = cars.id)
                """) == 1) kept[name] = data.Length;
        }
        return hadRoom;
    }, isLong: cars.Sum(static car => car.Data.Length) > Database.ManyLetters);

    /// <summary>
    /// Sells a car directly between two players in a room; the buyer's game brings the car's document. The seller may be offline, and the seller's other
    /// devices must neither keep the car nor sell it again.
    /// </summary>
    /// <param name="sale">unique for this sale</param>
    public static async Task HandOver(Change change, string name, string seller, string buyer, string sale)
    {
        if (await change.Number($"SELECT count(*) FROM sold_cars WHERE owner = {seller} AND name = {name}") > 0)
            throw new Refused(409, "This car is no longer for sale.");
        await change.Run($"""
            DELETE FROM listings WHERE car_id IN (SELECT id FROM cars WHERE owner = {seller} AND name = {name});
            DELETE FROM cars WHERE owner = {seller} AND name = {name}
            """);
        await NoteSale(change, name, seller, buyer, sale);
    }

    public static async Task NoteSale(Change change, string name, string seller, string buyer, string sale)
    {
        await change.Run($"DELETE FROM sold_cars WHERE owner = {buyer} AND name = {name}");
        await change.Run($"INSERT INTO sold_cars (owner, name) VALUES ({seller}, {name}) ON CONFLICT DO NOTHING");
        await Claims.Keep(change, seller, [$"sold/{name}/{sale}"]); // the notification reaches one of the seller's devices, this all of them
    }

    public Task Scrap(string user, string name) => database.Write(async change =>
    {
        if (await change.Text($"SELECT listings.id FROM cars JOIN listings ON car_id = cars.id WHERE owner = {user} AND name = {name}") is not null)
            throw new Refused(409, "This car is for sale.");
        if (await change.Run($"DELETE FROM cars WHERE owner = {user} AND name = {name}") == 0) throw new Refused(404, "You have no such car.");
    });
}
