using System.Text.Json;
using Kestrava.Server.Data;

namespace Kestrava.Server.Cars;

sealed record SavedCar(string? CarName, JsonElement CarData);
sealed record Car(string Id, string CarName, JsonElement CarData, int Status, DateTime UpdatedAt);

/// <summary>The cars of all players, each with its document as the game wrote it.</summary>
sealed class Garages(Database database)
{
    const int MostCars = 100, LongestDocument = 64 * 1024, LongestName = 100;
    const int Parked = 0, OnSale = 1; // the status of a car

    public Task<List<Car>> Show(string user) => database.Read(change => change.All(
        $"SELECT cars.id, name, data, updated_at, listings.id FROM cars LEFT JOIN listings ON car_id = cars.id WHERE owner = {user} ORDER BY name", Read));

    public static async Task<Car> Read(Change change, string car) => (await change.First(
        $"SELECT cars.id, name, data, updated_at, listings.id FROM cars LEFT JOIN listings ON car_id = cars.id WHERE cars.id = {car}", Read))!;

    static Car Read(System.Data.IDataRecord row) =>
        new(row.GetString(0), row.GetString(1), JsonDocument.Parse(row.GetString(2)).RootElement, row.IsDBNull(4) ? Parked : OnSale, row.GetTime(3));

    /// <summary>
    /// Writes what differs. A car on sale stays as its buyers see it, and one that was sold while its seller was away does not come back with his
    /// next save.
    /// </summary>
    public Task Save(string user, SavedCar[]? cars) => database.Write(async change =>
    {
        if (cars is not { Length: <= MostCars }) throw new Refused(400, $"A garage holds {MostCars} cars.");
        foreach (var car in cars)
        {
            string name = Limits.Text(car.CarName, LongestName, "The name of a car");
            string data = car.CarData.ValueKind == JsonValueKind.Object ? car.CarData.GetRawText() : throw new Refused(400, "This is no car.");
            if (data.Length > LongestDocument) throw new Refused(413, "This car is too large.");
            await change.Run($"""
                INSERT INTO cars (id, owner, name, data, updated_at) SELECT {Secrets.NewId()}, {user}, {name}, {data}, {Moment.Now}
                WHERE NOT EXISTS (SELECT 1 FROM sold_cars WHERE owner = {user} AND name = {name})
                ON CONFLICT (owner, name) DO UPDATE SET data = excluded.data, updated_at = excluded.updated_at
                WHERE cars.data <> excluded.data AND NOT EXISTS (SELECT 1 FROM listings WHERE car_id = cars.id)
                """);
        }
        if (await change.Number($"SELECT count(*) FROM cars WHERE owner = {user}") > MostCars) throw new Refused(409, $"A garage holds {MostCars} cars.");
    });

    public Task Scrap(string user, string name) => database.Write(async change =>
    {
        if (await change.Text($"SELECT listings.id FROM cars JOIN listings ON car_id = cars.id WHERE owner = {user} AND name = {name}") is not null)
            throw new Refused(409, "This car is for sale.");
        if (await change.Run($"DELETE FROM cars WHERE owner = {user} AND name = {name}") == 0) throw new Refused(404, "You have no such car.");
    });
}
