using System.Text;

namespace Kestrava.Server.Tests;

/// <summary>What no game would send. Each is refused with the right number, and nobody owns anything else afterwards.</summary>
public sealed class HostileTests : Town
{
    const string Sql = "x'; UPDATE users SET cash = 2000000000; --";

    static readonly (int Status, string Method, string Path, string? Body)[] requests =
    [
        (400, "POST", "/login", """{"device_id":"short"}"""),
        (400, "POST", "/login", """{"device_id":{"$gt":""}}"""),
        (400, "POST", "/login", """{"device_id":"a device without password","email":"ann@example.org"}"""),
        (400, "POST", "/login", "not json at all"),
        (401, "POST", "/auth/refresh", """{"device_id":"a device that nobody has"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":-500,"currency_type":"cash"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":0,"currency_type":"cash"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":9223372036854775807,"currency_type":"cash"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":1e99,"currency_type":"cash"}"""),
        (409, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":2000000,"currency_type":"cash"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":5,"currency_type":"xp = 9, cash"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"ME","amount":5,"currency_type":"cash"}"""),
        (409, "POST", "/users/me/send-money", """{"receiver_id":"nobody","amount":5,"currency_type":"cash"}"""),
        (400, "POST", "/users/me/username", """{"new_username":" \u0000\u200b\r\n "}"""),
        (409, "POST", "/users/me/username", """{"new_username":"bob"}"""),
        (400, "PUT", "/users/me/profile", """{"selected_profile_picture_id":-1}"""),
        (400, "POST", "/users/me/cars", """{"cars":[{"car_name":"x","car_data":"a text"}]}"""),
        (400, "POST", "/users/me/cars", """{"cars":[{"car_name":"","car_data":{}}]}"""),
        (400, "POST", "/users/me/cars", """{"cars":null}"""),
        (409, "POST", "/marketplace/listings", """{"user_car_id":"BOBSCAR","price":1}"""),
        (400, "POST", "/marketplace/listings", """{"user_car_id":"BOBSCAR","price":0}"""),
        (409, "POST", "/marketplace/listings/nothing/buy", null),
        (409, "DELETE", "/marketplace/listings/BOBSOFFER", null),
        (404, "DELETE", "/users/me/cars/bobs~car", null),
        (400, "POST", "/friends/requests", """{"receiver_id":"ME"}"""),
        (404, "POST", "/friends/requests", """{"receiver_id":"nobody"}"""),
        (404, "DELETE", "/friends/" + "..%2F..%2Fusers", null),
        (403, "GET", "/users/BOB/status", null),
        (400, "GET", "/users/search?query=a", null),
        (400, "GET", "/users/search?query=abc&page_size=many", null),
        (404, "GET", "/vinyls/..%2F..%2Fetc%2Fpasswd", null),
        (400, "GET", "/ws/notifications?token=x", null),
        (404, "GET", "/clans/nothing", null),
    ];

    [Fact]
    public async Task EveryOneIsRefused()
    {
        var (eve, bob) = (await Enter("Eve"), await Enter("Bob"));
        await bob.Post("/users/me/cars", new { cars = new[] { new { car_name = "bobs~car", car_data = new { } } } });
        string car = (await bob.Get("/users/me/cars"))[0]!["id"]!.GetValue<string>();
        string offer = (await bob.Post("/marketplace/listings", new { user_car_id = car, price = 100 }))["listing_id"]!.GetValue<string>();
        string fill(string text) => text.Replace("BOBSCAR", car).Replace("BOBSOFFER", offer).Replace("BOB", bob.Id).Replace("ME", eve.Id);

        var surprises = new StringBuilder();
        foreach (var (expected, method, path, body) in requests)
        {
            var (status, answer) = await eve.Call(method, fill(path), body is null ? null : new StringContent(fill(body), Encoding.UTF8, "application/json"));
            if (status != expected) surprises.AppendLine($"{method} {path} {body}: {status} instead of {expected}, {answer}");
        }
        Assert.Equal("", surprises.ToString());
        Assert.Equal((40_000, 40_000), (await eve.Cash(), await bob.Cash()));
        Assert.Equal("bobs~car", (await bob.Get("/users/me/cars"))[0]!["car_name"]!.GetValue<string>());
    }

    /// <summary>Everything that belongs to a player asks for a token.</summary>
    [Fact]
    public async Task StrangersSeeOnlyTheMarket()
    {
        var stranger = new Caller(Address);
        foreach (string path in new[] { "/users/me", "/users/me/startup", "/users/me/currency", "/users/me/cars", "/users/me/notifications", "/users/me/clan",
            "/friends", "/friends/bootstrap", "/friends/presence", "/clans/invites", "/users/search?query=bob", "/vinyls/check-hash" })
            Assert.Equal((path, 401), (path, (await stranger.Call("GET", path)).Status));
        Assert.Equal(200, (await stranger.Call("GET", "/marketplace/listings")).Status);
    }

    /// <summary>Texts of players go into tables and come out again as they were.</summary>
    [Fact]
    public async Task TextsStayTexts()
    {
        var eve = await Enter("Eve");
        await eve.Post("/users/me/cars", new { cars = new[] { new { car_name = Sql, car_data = new { note = Sql } } } });
        Assert.Equal(Sql, (await eve.Get("/users/me/cars"))[0]!["car_name"]!.GetValue<string>());
        string text = Uri.EscapeDataString(Sql);
        await eve.Get($"/marketplace/listings?seller_id={text}&car_name={text}&sort_by={text}&sort_order={text}");
        await eve.Get($"/users/search?query={text[..20]}");
        Assert.Equal(40_000, await eve.Cash());
    }

    [Fact]
    public async Task WhatIsTooLargeIsNotRead()
    {
        var eve = await Enter("Eve");
        Assert.Equal(413, (await eve.Call("POST", "/clans", new { name = new string('x', 300_000) })).Status);
        Assert.Equal(413, (await eve.Call("POST", "/users/me/cars", new { cars = new[] { new { car_name = "x", car_data = new { x = new string('x', 70_000) } } } })).Status);
        var many = Enumerable.Range(0, 101).Select(i => new { car_name = $"{i}", car_data = new { } }).ToArray();
        Assert.Equal(400, (await eve.Call("POST", "/users/me/cars", new { cars = many })).Status);
        Assert.Empty((await eve.Get("/users/me/cars")).AsArray());
    }
}
