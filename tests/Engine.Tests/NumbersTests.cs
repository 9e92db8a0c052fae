/*
 * Pins down the conventions of Maths and Curve: angles are in degrees, Z points forward, Y up, and
 * a positive yaw turns towards X. Rotations are compared by the angle between them, not by their
 * numbers, because different Euler angles can describe the same turn. The tests share no state and
 * borrow only AssertNear from LifeTests.
 */
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Tests;

public class NumbersTests
{
    [Fact]
    public void Euler_angles_and_LookRotation_give_matching_rotations()
    {
        Objects.LifeTests.AssertNear(Vector3.UnitX, Vector3.Transform(Vector3.UnitZ, Maths.Euler(0, 90, 0)));  // yaw turns right
        Assert.True(Vector3.Transform(Vector3.UnitZ, Maths.Euler(30, 0, 0)).Y < 0);                              // pitch looks down
        // With a pitch of 90 yaw and roll turn about the same line, so ToEuler may return other
        // angles than went in.
        foreach (var angles in (Vector3[])[new(20, 200, 0), new(330, 15, 40), new(90, 30, 0), new(0, 0, 350)])
        {
            var turn = Maths.Euler(angles);
            Assert.Equal(0, Maths.Angle(turn, Maths.Euler(Maths.ToEuler(turn))), 0.1f);
            // The turned forward and up directions describe the rotation completely, so
            // LookRotation must find it again.
            var look = Maths.LookRotation(Vector3.Transform(Vector3.UnitZ, turn), Vector3.Transform(Vector3.UnitY, turn));
            Assert.Equal(0, Maths.Angle(turn, look), 0.1f);
        }
    }

    [Fact]
    public void Slerp_interpolates_directions_along_the_arc()
    {
        // A third of the quarter turn is 30 degrees: sine 0.5 along X, cosine 0.866 along Z.
        Objects.LifeTests.AssertNear(new(0.5f, 0, 0.8660254f), Maths.Slerp(Vector3.UnitZ, Vector3.UnitX, 1 / 3f));
        // The length is interpolated as well: halfway between 1 and 3 is 2.
        Objects.LifeTests.AssertNear(new(0, 2, 0), Maths.Slerp(Vector3.UnitY, Vector3.UnitY * 3, 0.5f));
        // Opposite directions have no single shortest arc, so only the length and the right angle
        // are checked.
        var halfway = Maths.Slerp(Vector3.UnitY, -Vector3.UnitY, 0.5f); // any way round
        Assert.Equal(1, halfway.Length(), 1e-3f);
        Assert.Equal(90, Maths.Angle(halfway, Vector3.UnitY), 1e-3f);
    }

    /// <summary>
    /// Whole turns are dropped: 350 - 10 = 340, less 360 is -20, and 540 counts as 180. Half a turn
    /// comes out positive.
    /// </summary>
    [Theory]
    [InlineData(10, 350, -20)]
    [InlineData(350, 10, 20)]
    [InlineData(0, 180, 180)]
    [InlineData(0, 540, 180)]
    public void DeltaAngle_gives_the_shortest_turn(float a, float b, float delta) => Assert.Equal(delta, Maths.DeltaAngle(a, b), 1e-3f);

    [Fact]
    public void Halves_round_to_even_and_non_finite_numbers_become_int_MinValue()
    {
        Assert.Equal([0, 2, 2, -2], ((float[])[0.5f, 1.5f, 2.5f, -1.5f]).Select(Maths.RoundToInt));
        foreach (float wild in (float[])[float.NaN, float.PositiveInfinity, float.NegativeInfinity])
            Assert.Equal((int.MinValue, int.MinValue), (Maths.FloorToInt(wild), Maths.RoundToInt(wild)));
    }

    [Fact]
    public void SmoothDamp_reaches_its_target_without_overshooting()
    {
        // SmoothDamp keeps its speed in velocity between calls, so the same variable must go into
        // each step. 200 steps of 1/60 last about 3.3 seconds, eleven times the smoothing time.
        float value = 0, velocity = 0;
        for (int i = 0; i < 200; i++)
        {
            value = Maths.SmoothDamp(value, 1, ref velocity, 0.3f, float.PositiveInfinity, 1f / 60);
            Assert.InRange(value, 0, 1);
        }
        Assert.Equal(1, value, 1e-3f);
    }

    [Fact]
    public void Curves_go_through_their_keys_follow_tangents_and_hold_the_end_values()
    {
        // The later key is given first, so the curve has to sort them. Before 0 and after 1 the
        // end values hold, whatever the slopes of the keys.
        var line = new Curve(new CurveKey(1, 5, -2, -2), new(0, 0, 5, 5));
        Assert.Equal([0, 0, 5, 5], ((float[])[-1, 0, 1, 9]).Select(line.Evaluate));
        Assert.Equal(0.5f, Curve.EaseInOut(0, 0, 1, 1).Evaluate(0.5f), 1e-5f);
        // With flat ends the curve is 3t² - 2t³: at 0.2 that is 0.12 - 0.016 = 0.104.
        Assert.Equal(0.104f, Curve.EaseInOut(0, 0, 1, 1).Evaluate(0.2f), 1e-4f);
        Assert.Equal(0.75f, Curve.Line(0, 0, 1, 1).Evaluate(0.75f), 1e-5f);
    }
}
