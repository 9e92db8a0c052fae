/*
 * Covers the garage's view of cars: the score, the tier that upgrades lift a car to, and the list
 * of owned cars. The first two are plain calculations checked against tables of values. The list
 * joins the player's keys with the car files on disk, so that test sets up a folder and the static
 * UserDetails.Instance and clears both afterwards.
 */
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Tests.CarValues;

public class GarageTests
{
    /// <summary>
    /// Each row pairs an expected score with a car, and no car at all scores 0. Drivetrain and
    /// differential are set to 0 throughout; the second and third rows then differ only in weight,
    /// which lifts the score from 49 to 117.
    /// </summary>
    public static TheoryData<int, CarValuesData> Cars => new()
    {
        { 0, null! },
        { 49, new() { driveTrain = 0, differential = 0 } },
        { 117, new() { driveTrain = 0, differential = 0, weight = 700 } },
        {
            467, new()
            {
                driveTrain = 0, differential = 0, weight = 800,
                iceSystem = new() { intake = 5, turbo = 9, ecu = 5, fuelSystem = 5, exhaust = 5, coolingSystem = 5 },
            }
        },
        {
            349, new()
            {
                vehicleType = VehicleType.EV, driveTrain = 0, differential = 0,
                evSystem = new() { motorPower = 0, motorTorque = 0, motorEfficiency = 0, batteryCapacity = 0, regenBrakingStrength = 3 },
            }
        },
    };

    /// <summary>
    /// The cars are plain objects that the test runner cannot store as separate cases, so the rows
    /// are read only when the test runs.
    /// </summary>
    [Theory]
    [MemberData(nameof(Cars), DisableDiscoveryEnumeration = true)]
    public void The_score_of_a_car_matches_the_reference_values(int score, CarValuesData car) => Assert.Equal(score, GarageCarDataUtility.CalculateScore(car));

    /// <summary>
    /// Every full tenth above the stock score lifts the tier by one: from 500, 549 is not enough,
    /// 550 gives one and 600 two. The result stops at 6, so a gain of 30 % takes tier 5 up only
    /// once. A stock score of 0 or a lower score leaves the tier alone.
    /// </summary>
    [Theory]
    [InlineData(2, 500, 549, 2)]
    [InlineData(2, 500, 550, 3)]
    [InlineData(2, 500, 600, 4)]
    [InlineData(5, 100, 130, 6)]
    [InlineData(5, 0, 900, 5)]
    [InlineData(3, 500, 400, 3)]
    public void The_tier_rises_with_the_score(int tier, int stock, int score, int expected) =>
        Assert.Equal(expected, GarageCarDataUtility.CalculateUpgradedTier(tier, stock, score));

    [Fact]
    public void Owned_cars_are_listed_in_the_order_they_were_acquired()
    {
        string folder = Directory.CreateTempSubdirectory("kestrava").FullName;
        GameLoop.Begin();
        CarParts.Prepare(folder);
        // Only the first two keys get a file. The others stand for a missing file, an unknown
        // model and a malformed key, and are left out of the list without an error.
        string[] keys = ["testcar~000000000001", "testcar~000000000002", "testcar~000000000003", "unknown~000000000001", "nonsense"];
        UserDetails.Instance = new() { OwnedCarKeys = [.. keys] };
        try
        {
            // Written in reverse, so that the order of the files cannot pass for the order of the
            // keys.
            foreach (string key in keys[..2].Reverse())
            {
                var values = CarRegistryHolder.GetCarData(0)!.ToCarValuesData();
                values.brakes = 5;
                Assert.True(CarJsonHandler.TryPatchDocument(key, file => file.carValues = values, createIfMissing: true));
            }
            var cars = GarageCarDataUtility.GetOwnedCarsData();
            Assert.Equal(keys[..2], cars.Select(car => car.OwnedCarKey));
            Assert.True(GarageCarDataUtility.HasAtLeastTwoOwnedCars());
            Assert.True(cars[0].UpgradedTier > cars[0].InitialTier); // its brakes are better than the model's
            Assert.Equal(("Test Car", "S"), (cars[0].CarName, cars[0].Tier));

            // The newly registered key has to go to the end, not into the place that was freed.
            CarJsonHandler.UnregisterOwnedCarKey(keys[0]);
            CarJsonHandler.RegisterOwnedCarKey("testcar~000000000004", setSelected: false);
            Assert.Equal("testcar~000000000004", UserDetails.Instance.OwnedCarKeys.Last());
            UserDetailsJsonHandler.SaveUserDetailsSync(UserDetails.Instance); // so that no older state is written after this
        }
        finally
        {
            // The instance is static and would otherwise leave this player to the tests that
            // follow.
            UserDetails.Instance = null;
            Directory.Delete(folder, recursive: true);
        }
    }
}
