using System.Text.Json;
using Kestrava.Server.Data;
using Kestrava.Server.Money;

namespace Kestrava.Server.Cars;

/// <param name="Known">the sum of its choices here, as the device heard it last, see <see cref="Garages"/>; null when it has not</param>
sealed record SavedCar(string? CarName, JsonElement CarData, long? Known = null);
sealed record Car(string Id, string CarName, JsonElement CarData, int Status, DateTime UpdatedAt);

/// <summary>The cars of all players, each with its document as the game wrote it.</summary>
sealed class Garages(Database database)
{
    const int MostCars = 100, LongestName = 100;
    const int LongestDocument = 1 << 20; // letters: some three thousand decals
    const int LongestGarage = 16 << 20; // letters of all documents together
    static readonly JsonElement noDocument = JsonDocument.Parse("{}").RootElement;
    const int Parked = 0, OnSale = 1; // the status of a car

    public Task<List<Car>> Show(string user) => database.Read(change => change.All(
        $"SELECT cars.id, name, data, updated_at, listings.id FROM cars LEFT JOIN listings ON car_id = cars.id WHERE owner = {user} ORDER BY name", Read));

    public static async Task<Car> Read(Change change, string car) => (await change.First(
        $"SELECT cars.id, name, data, updated_at, listings.id FROM cars LEFT JOIN listings ON car_id = cars.id WHERE cars.id = {car}", Read))!;

    static Car Read(System.Data.IDataRecord row) =>
        new(row.GetString(0), row.GetString(1), Open(row.GetString(2)) ?? noDocument, row.IsDBNull(4) ? Parked : OnSale, row.GetTime(3));

    /// <summary>A car's document. Null when it cannot be written out again: half a letter in it would spoil every list in which it stands.</summary>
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
    /// Writes what differs. A car on sale stays as its buyers see it, and one that was sold while its seller was away does not come back with his
    /// next save. One that cannot be kept spoils only itself, and is named in the answer.
    /// </summary>
    /// <param name="knownSales">of cars of this player, on all his devices: one that has not heard of the last would bring that car back</param>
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

    /// <summary>A document tells when looks and build were chosen. Each choice makes the sum larger.</summary>
    static long SumOfChoices(string data)
    {
        var car = Open(data) ?? noDocument;
        return Read("looksChosen") + Read("buildChosen");
        long Read(string name) =>
            car.TryGetProperty(name, out var time) && time.ValueKind == JsonValueKind.Number && time.TryGetInt64(out long ticks) ? ticks : 0;
    }

    /// <summary>False when some found no room. What is here already stays, and can change.</summary>
    Task<bool> Write(string user, List<(string Name, string Data, long? Known)> cars, long? knownSales) => database.Write(async change =>
    {
        await change.Hold(new("users"), user); // or a car that is being sold would stay here too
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
    });

    /// <summary>
    /// From hand to hand: the buyer brings the car's document. The seller may be cut off, and his other devices must neither keep the car nor sell it again.
    /// </summary>
    /// <param name="sale">its number</param>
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
        await Claims.Keep(change, seller, [$"sold/{name}/{sale}"]); // the news reach one of his devices, this all of them
    }

    public Task Scrap(string user, string name) => database.Write(async change =>
    {
        if (await change.Text($"SELECT listings.id FROM cars JOIN listings ON car_id = cars.id WHERE owner = {user} AND name = {name}") is not null)
            throw new Refused(409, "This car is for sale.");
        if (await change.Run($"DELETE FROM cars WHERE owner = {user} AND name = {name}") == 0) throw new Refused(404, "You have no such car.");
    });
}
