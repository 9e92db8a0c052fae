/*
 * Runs as a separate process that writes the same rising number into the player and car documents
 * until it is killed, and gives the test a reader for what is left. Main repeats each number 400
 * times per document, and Read compares every copy with one of them, so a mixture of two saves
 * fails. The two numbers may differ, as the documents are saved one after the other.
 */
using Kestrava.Engine.Content;
using Kestrava.Game.CarValues;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Tests.Saves;

/// <summary>A game that does nothing but save, until it is killed. Every number in a document is the same, so that a torn one is noticed.</summary>
static class EndlessSaver
{
    public const string CarKey = "hatch~0123456789ab";
    const int ListLength = 400;

    static void Main(string[] arguments)
    {
        Storage.DataFolder = arguments[0];
        GameLoop.Begin();
        UserDetails.Instance = UserDetailsJsonHandler.LoadUserDetails() ?? new() { OwnedCarKeys = { CarKey } };
        // Continues from the car document, so numbers keep rising across kills: after 57 the next
        // is 58, and without a car file the first is 1.
        int last = CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(CarKey))?.visual!.vinyls![0]!.netId ?? 0;
        for (int number = last + 1; ; number++)
        {
            UserDetails.Instance.Progress.Xp = number;
            UserDetails.Instance.Data.SavedColors = [.. Enumerable.Repeat($"{number}", ListLength)];
            UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
            CarJsonHandler.TryPatchDocument(CarKey, document =>
            {
                document.carValues.iceSystem!.gearRatios = [1];
                document.carValues.visual!.vinyls = [.. Enumerable.Repeat(new VinylDecalData { netId = number }, ListLength)];
            }, createIfMissing: true);
            GameLoop.Step(0.01f);
            // Printed after both save calls and the step, so a reader can take a printed number as
            // a lower bound for the car document.
            if (number % 10 == 0) Console.WriteLine(number);
        }
    }

    /// <summary>The numbers in both documents; fails when one is missing or torn.</summary>
    public static (int Player, int Car) Read()
    {
        var player = UserDetails.Instance = UserDetailsJsonHandler.LoadUserDetails();
        Assert.NotNull(player);
        Assert.Equal(Enumerable.Repeat($"{player.Progress.Xp}", ListLength), player.Data.SavedColors);
        var car = CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(CarKey));
        Assert.NotNull(car);
        int number = car.visual!.vinyls![0]!.netId;
        Assert.Equal(Enumerable.Repeat(number, ListLength), car.visual.vinyls.Select(static decal => decal!.netId));
        return (player.Progress.Xp, number);
    }
}
