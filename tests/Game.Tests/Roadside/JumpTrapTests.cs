/*
 * Records a pass over a ramp, makes the car land at chosen distances and counts the results that
 * TrapManager.OnPassEvaluated reports.
 */
using Kestrava.Game.Roadside.Traps;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Roadside;

public sealed class JumpTrapTests
{
    [Theory]
    [InlineData("-4 1", 0)] // a fast car may hop while still on the ramp
    [InlineData("-4 1 20", 1)]
    [InlineData("20 30", 1)] // only the first landing beyond it counts
    public void Only_the_first_landing_beyond_the_ramp_is_measured(string landings, int measured)
    {
        var drive = new TestDrive("coupe");
        var passes = new List<TrapPassResult>();
        TrapManager.OnPassEvaluated += passes.Add;
        new SceneObject("jumps").Add<JumpTrapManager>().RecordPass(new SceneObject("ramp").Add<JumpTrapObject>(), drive.Car.vehicleManager);
        foreach (string metres in landings.Split(' '))
        {
            // Lifting the car to 1.5 and running 1.5 seconds lets it drop at this Z before the
            // next entry moves it on.
            drive.Body.Position = new(0, 1.5f, int.Parse(metres));
            drive.Run(1.5f);
        }
        Assert.Equal(measured, passes.Count);
    }
}
