/*
 * Checks how APIManager turns answers into results, mostly with fixed texts that are passed
 * straight to its parsing methods. The common rule is that a bad answer gives an error, a null or
 * a skipped part, not an exception, and that one bad entry in a list leaves its neighbours
 * readable. The time test is the exception in method: it plays the NTP server itself on a local
 * UDP socket.
 */
using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using System.Text.Json;
using Kestrava.Game.Backend;

namespace Kestrava.Game.Tests.Backend;

/// <summary>How the game reads the server's answers.</summary>
public sealed class AnswerTests
{
    /// <summary>
    /// Empty texts are passed over, and a number is accepted as text. In the list, the empty second
    /// entry is skipped and "d" is dropped, because three messages have been taken by then. The
    /// path in loc goes before the message, except where detail is itself a plain text. With
    /// nothing usable in the body, the reason phrase remains.
    /// </summary>
    [Theory]
    [InlineData("""{"error":"Not enough money."}""", "Not enough money.")]
    [InlineData("""{"message":"too high","loc":["body","price"]}""", "body.price: too high")]
    [InlineData("""{"detail":"too high","loc":["body","price"]}""", "too high")]
    [InlineData("""{"detail":[{"msg":"a"},{"msg":""},{"msg":"b","loc":["x",1]},{"msg":"c"},{"msg":"d"}]}""", "a; x.1: b; c")]
    [InlineData("""{"error":"","msg":42}""", "42")]
    [InlineData("""{"error":""}""", "Bad Gateway")]
    [InlineData("<html>502</html>", "Bad Gateway")]
    [InlineData("", "Bad Gateway")]
    public void An_error_response_becomes_a_readable_message(string body, string error)
    {
        var response = APIManager.BuildErrorResponse<string>(HttpStatusCode.BadGateway, body, "Bad Gateway");
        Assert.Equal((error, 502, false), (response.Error, response.StatusCode, response.IsSuccess));
    }

    [Fact]
    public void An_unreadable_response_body_is_an_error()
    {
        // The status stays 200 although parsing failed, so IsSuccess is what callers have to
        // check. No content is different: an empty body is then a success with null data.
        var broken = APIManager.BuildJsonSuccessResponse<APIManager.UserCurrency>(HttpStatusCode.OK, "oops"u8.ToArray());
        Assert.StartsWith("Failed to parse response body: ", broken.Error);
        Assert.Equal((200, false), (broken.StatusCode, broken.IsSuccess));
        Assert.True(APIManager.BuildJsonSuccessResponse<APIManager.UserCurrency>(HttpStatusCode.NoContent, []) is { IsSuccess: true, Data: null });
    }

    [Fact]
    public void An_unknown_notification_type_does_not_break_the_others()
    {
        // The second type differs from a known one only in its capitals and must count as unknown:
        // its payload becomes null, while the entries around it are read as usual.
        const string News = """
            [{"id":"a","type":"car_sold","payload":{"car_name":"coupe~1","price":5000},"created_at":"2026-01-02T03:04:05Z"},
             {"id":null,"type":"Car_Sold","payload":{"car_name":"coupe~1"}},
             {"id":"c","type":"money_received","payload":{"currency_type":"gem","amount":3}},
             {"id":"d","type":"friend_update"}]
            """;
        var read = JsonSerializer.Deserialize<List<APIManager.UserNotification>>(News, APIManager.json)!;
        Assert.Equal(5000, Assert.IsType<APIManager.CarSoldPayload>(read[0].Payload).Price);
        // DateTime equality ignores the kind, so the kind is compared separately.
        Assert.Equal((new(2026, 1, 2, 3, 4, 5), DateTimeKind.Utc), (read[0].CreatedAt, read[0].CreatedAt.Kind));
        Assert.Equal((null, null, default), (read[1].Id, read[1].Payload, read[1].CreatedAt));
        Assert.Equal("gem", Assert.IsType<APIManager.MoneyReceivedPayload>(read[2].Payload).CurrencyType);
        Assert.Null(read[3].Payload);

        // Payloads must also survive being written and read again with the same options, including
        // their concrete type.
        var again = JsonSerializer.Deserialize<List<APIManager.UserNotification>>(JsonSerializer.Serialize(read, APIManager.json), APIManager.json)!;
        Assert.Equal(("a", 5000, read[0].CreatedAt), (again[0].Id, Assert.IsType<APIManager.CarSoldPayload>(again[0].Payload).Price, again[0].CreatedAt));
    }

    /// <summary>One car that cannot be read must not close the market.</summary>
    [Fact]
    public void An_unreadable_car_does_not_hide_the_other_market_listings()
    {
        const string Page = """{"listings":[{"listing_id":"a","car_data":{"weight":"a ton"}},{"listing_id":"b","car_data":{"weight":900}}]}""";
        var listings = JsonSerializer.Deserialize<APIManager.PaginatedCarListingsResponse>(Page, APIManager.json)!.Listings!;
        // The text in place of a number costs only this car its data; its listing stays in the
        // list.
        Assert.Null(listings[0].CarData);
        Assert.Equal(900, listings[1].CarData!.weight);
        var owned = new APIManager.UserCarData { CarName = "x", CarData = listings[1].CarData };
        // The tolerant reading must not get in the way of writing: the car's fields still have to
        // appear in the JSON.
        Assert.Contains("\"weight\":900", JsonSerializer.Serialize(owned, APIManager.json));
    }

    /// <summary>
    /// The value is found among other lines and put in capitals. IV has two letters and is refused
    /// all the same, so the right form is not enough.
    /// </summary>
    [Theory]
    [InlineData("ip=1\nloc=de\nx=y", "DE")]
    [InlineData("loc=XYZ", null)]
    [InlineData("loc=IV", null)]
    [InlineData("loc=1A", null)]
    [InlineData("", null)]
    public void Only_valid_two_letter_country_codes_are_accepted(string text, string? country) => Assert.Equal(country, APIManager.ReadCountry(text));

    /// <summary>
    /// NTP counts seconds from 1900, and 2,208,988,800 of them lead to 1970. One day more must give
    /// 2 January 1970. An answer of 47 bytes is one short of a full packet.
    /// </summary>
    [Theory]
    [InlineData(48, 2_208_988_800 + 86_400, true)]
    [InlineData(48, 2_208_988_800, false)] // a clock that was never set
    [InlineData(47, 2_208_988_800 + 86_400, false)]
    public async Task The_time_is_read_only_from_a_valid_NTP_answer(int length, uint seconds, bool isGood)
    {
        // Port 0 lets the system pick a free one. The socket is bound before the question is sent,
        // so the question cannot be missed.
        using var server = new UdpClient(new IPEndPoint(IPAddress.Loopback, 0));
        var asked = APIManager.TryFetchNtpUtc("127.0.0.1", ((IPEndPoint)server.Client.LocalEndPoint!).Port);
        var question = await server.ReceiveAsync();
        Assert.Equal((48, 0x1B), (question.Buffer.Length, question.Buffer[0]));
        byte[] answer = new byte[48];
        // The transmit time starts at byte 40, with its whole seconds first in big-endian order.
        BinaryPrimitives.WriteUInt32BigEndian(answer.AsSpan(40), seconds);
        await server.SendAsync(answer.AsMemory(0, length), question.RemoteEndPoint);
        Assert.Equal(isGood ? DateTime.UnixEpoch.AddDays(1) : null, await asked);
    }

    /// <summary>
    /// The allowed spread is a tenth of 1000, but only 250 for 8000, where a tenth would be 800. A
    /// pause of 0 has to stay 0.
    /// </summary>
    [Theory]
    [InlineData(0, 0, 0)]
    [InlineData(1000, 900, 1100)]
    [InlineData(8000, 7750, 8250)]
    public void Retry_delays_get_a_small_random_jitter(int pause, int least, int most)
    {
        int[] waits = [.. Enumerable.Range(0, 200).Select(_ => APIManager.ApplySmallRetryJitterMs(pause))];
        Assert.All(waits, wait => Assert.InRange(wait, least, most));
        // Staying in range would also be true of a constant, so the 200 draws must differ as well.
        if (pause > 0) Assert.True(waits.Distinct().Count() > 20);
    }
}
