/*
 * Tests small helpers directly against fixed values: the reader of env files, names made from a
 * seed, curve tangents, and the events of References. The last test needs real scene objects,
 * because it also checks what References returns once the car is destroyed.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Tests.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Tests.Foundation;

public sealed class UtilityTests : SaveFolder
{
    /// <summary>
    /// Each row looks up the key A, and null means that it was not found. Matching quotes are
    /// removed and the spaces inside them kept, a later line replaces an earlier one, a # after the
    /// value belongs to it, and case counts.
    /// </summary>
    [Theory]
    [InlineData(" A = b \r\n", "b")]
    [InlineData("A=\" b = c \"", " b = c ")]
    [InlineData("A='b\"", "'b\"")]
    [InlineData("A=1\nA=2 # two", "2 # two")]
    [InlineData("#A=1\n=A\nA", null)]
    [InlineData("A=", "")]
    [InlineData("a=1", null)]
    public void Env_files_are_parsed_into_keys_and_values(string text, string? value) => Assert.Equal(value, EnvReader.Parse(text).GetValueOrDefault("A"));

    [Fact]
    public void A_seed_always_gives_the_same_short_name()
    {
        // This is the FNV-1a offset basis, so null hashes like no input at all.
        Assert.Equal(0x811C9DC5, RandomNameGenerator.ComputeStableHash(null));
        Assert.Equal(0xE40C292C, RandomNameGenerator.ComputeStableHash("a")); // the standard FNV-1a value
        Assert.Equal("ArcticAce10", RandomNameGenerator.BuildNameFromHash(0));
        for (int i = 0; i < 300; i++)
        {
            string name = RandomNameGenerator.GenerateFromSeed($"device {i}");
            Assert.InRange(name.Length, 8, 16);
            Assert.Equal(name, RandomNameGenerator.GenerateFromSeed($"device {i}"));
        }
    }

    [Fact]
    public void Smoothed_curves_do_not_overshoot_their_keys()
    {
        var linear = CurveUtility.CreateLinearCurve([new(0, 0), new(1, 2), new(1, 5), new(3, 1)]);
        // The outer tangents are the slopes of their segments: (2 - 0) / 1 = 2 and (1 - 5) / (3 -
        // 1) = -2. The two keys at time 1 have no width between them.
        Assert.Equal((2, 2, -2, -2), (linear[0].InTangent, linear[0].OutTangent, linear[3].InTangent, linear[3].OutTangent));
        var smooth = new Curve(new(0, 0), new(1, 1), new(2, 1), new(3, 2));
        CurveUtility.ApplyMonotoneSmoothTangents(smooth);
        // Both keys around this stretch are 1 while the curve rises on either side, so averaged
        // tangents would make it swing past 1 here.
        for (float time = 1; time <= 2; time += 0.1f) Assert.Equal(1, smooth.Evaluate(time), 1e-5f);
        Assert.InRange(smooth.Evaluate(0.5f), 0.2f, 0.8f);
    }

    [Fact]
    public void Listeners_are_notified_once_of_a_new_car_and_a_new_camera()
    {
        var heard = new List<string>();
        References.OnCarManagerInitialized += hub => heard.Add(hub != null ? "hub" : "no hub");
        References.OnCurrentVehicleChanged += vehicle => heard.Add(vehicle != null ? "vehicle" : "no vehicle");
        References.OnCameraChanged += camera => heard.Add(camera != null ? "camera" : "no camera");
        var car = new SceneObject("car").Add<VehicleManager>();
        References.SetCurrentVehicle(car);
        // Setting the same car again must stay silent. "no hub" is expected because this car has
        // no car manager.
        References.SetCurrentVehicle(car);
        car.Object.Destroy();
        Assert.True(References.CurrentVehicle.VehicleManager == null);

        var eye = new SceneObject("eye");
        eye.Add<Camera>();
        References.SetCameraTransform(eye.Transform);
        References.SetCameraTransform(eye.Transform);
        References.SetCameraTransform(null);
        Assert.Equal(["no hub", "vehicle", "camera", "no camera"], heard);
    }
}
