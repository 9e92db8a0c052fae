/*
 * Checks cameras, renderers, trails, particles and daylight without a screen, by placing objects
 * in a scene and reading their state. The constructor starts the game loop for each test, and Run
 * steps it at 60 frames a second, so that fading and spawning follow simulated time. Expected
 * counts are given as ranges where a frame more or less may shift them.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Tests.Drawing;

public class SceneryTests
{
    public SceneryTests() => GameLoop.Begin();

    static void Run(float seconds)
    {
        // Rounded rather than cut off, so that a product just below a whole number loses no frame:
        // 1.1 seconds are 66 frames.
        for (int frame = 0; frame < (int)MathF.Round(seconds * 60); frame++) GameLoop.Step(1 / 60f);
    }

    [Fact]
    public void A_camera_converts_between_world_and_viewport_positions()
    {
        var camera = new SceneObject("camera").Add<Camera>();
        camera.Transform.Position = new(10, 2, -5);
        camera.Transform.Rotation = Maths.Euler(0, 90, 0); // looks along x, so that -z lies on its right

        // The point lies 20 ahead, 1 above and 3 to the right, so it is seen beyond the middle,
        // 0.5, in both directions. Z holds the distance ahead, 30 - 10 = 20, without which the way
        // back could not find the point.
        var seen = camera.WorldToViewport(new(30, 3, -8));
        Assert.True(seen.X > 0.5f && seen.Y > 0.5f);
        Assert.Equal(20, seen.Z, 3);
        Assert.True((camera.ViewportToWorld(seen) - new Vector3(30, 3, -8)).Length() < 0.001f);
        Assert.True((camera.ViewportToRay(new(0.5f, 0.5f)).Direction - Vector3.UnitX).Length() < 0.001f);
        camera.Render(); // without a screen it does nothing
    }

    [Fact]
    public void The_main_camera_is_the_highest_enabled_one_without_a_target_texture()
    {
        var low = new SceneObject("low").Add<Camera>(camera => camera.Order = 1);
        var high = new SceneObject("high").Add<Camera>(camera => camera.Order = 2);
        // It has the highest order, 9, but draws into a texture and so must be passed over.
        new SceneObject("photo").Add<Camera>(camera => (camera.Order, camera.Target) = (9, Texture.ForCamera(64, 32)));
        Assert.Equal(high, Camera.Main);
        high.IsEnabled = false;
        Assert.Equal(low, Camera.Main);
    }

    [Fact]
    public void A_renderer_is_shown_only_if_enabled_and_not_forced_off()
    {
        var looks = new SceneObject("box").Add<MeshRenderer>(looks => looks.Mesh = Solids.Box(Vector3.One, Surface.Steel));
        // Each switch hides the renderer on its own: first only ForceOff is set, then only
        // IsEnabled is cleared.
        looks.ForceOff = true;
        Assert.False(looks.IsShown);
        looks.IsEnabled = false;
        looks.ForceOff = false;
        Assert.False(looks.IsShown);
        looks.IsEnabled = true;
        Assert.True(looks.IsShown);

        looks.Transform.Position = new(5, 0, 0);
        looks.Transform.LocalScale = new(2, 4, 2);
        // The unit box reaches 0.5 from its centre; scaled by 2, 4 and 2 that is 1, 2 and 1 around
        // x = 5.
        Assert.Equal(new Box(new(4, -2, -1), new(6, 2, 1)), looks.Bounds);
    }

    [Fact]
    public void A_trail_follows_its_object_fades_and_can_be_shifted()
    {
        // The object moves 1 m a step, more than the spacing of 0.9, so each step can leave a
        // point.
        var trail = new SceneObject("car").Add<TrailRenderer>(trail => (trail.Spacing, trail.FadeTime) = (0.9f, 1));
        for (int i = 0; i < 30; i++)
        {
            trail.Transform.Position = new(i, 0, 0);
            GameLoop.Step(0.1f);
        }
        Assert.InRange(trail.PointCount, 9, 11); // one second at a metre every tenth

        var points = new Vector3[trail.PointCount];
        Assert.Equal(points.Length, trail.GetPoints(points));
        // Points run from oldest to newest, so the last is where the object stands.
        Assert.Equal(29, points[^1].X);
        for (int i = 0; i < points.Length; i++) points[i].X -= 1000;
        trail.SetPoints(points);
        Assert.True(trail.Bounds.Min.X < -900);

        trail.IsEmitting = false;
        // Slightly longer than the fade time of one second, so the newest point is gone too.
        Run(1.1f);
        Assert.Equal(0, trail.PointCount);
    }

    [Fact]
    public void Particles_spawn_at_the_set_rate_and_live_out_their_time_after_Stop()
    {
        var smoke = new SceneObject("smoke");
        var puffs = smoke.Add<ParticleSystem>(puffs => (puffs.Rate, puffs.ParticleLifetime, puffs.PlaysWhenEnabled) = (50, 2, false));
        var sparks = new SceneObject("sparks", smoke).Add<ParticleSystem>(sparks =>
            (sparks.Rate, sparks.Burst, sparks.PlaysWhenEnabled) = (0, 7, false));
        Run(0.5f);
        Assert.Equal(0, puffs.ParticleCount);

        puffs.Play();
        // Play reaches the child as well, and its burst is there before any frame has run.
        Assert.Equal(7, sparks.ParticleCount);
        Run(1);
        // 50 a second for one second, and none has reached its lifetime of 2 seconds.
        Assert.InRange(puffs.ParticleCount, 48, 51);

        puffs.Stop();
        Run(0.5f);
        // Stop ends only the spawning: the oldest puffs are now about 1.5 seconds old. Two seconds
        // later even the youngest are past their lifetime.
        Assert.InRange(puffs.ParticleCount, 48, 51);
        Run(2);
        Assert.Equal(0, puffs.ParticleCount);

        puffs.Play();
        puffs.Clear();
        // The second Play gave the child its burst again, and Clear on the parent removes it.
        Assert.Equal(0, sparks.ParticleCount);
    }

    [Theory]
    [InlineData(7, 90, true)]     // rises in the east
    [InlineData(12.9, 180, true)] // stands in the south at noon
    [InlineData(19, 270, true)]
    [InlineData(23, 0, false)]
    public void The_sun_follows_the_time_of_day(float hour, float compass, bool isDay)
    {
        var sky = new SceneObject("sky").Add<Sky>(sky => sky.TimeOfDay = hour);
        Assert.Equal(isDay, sky.Light.Night == 0);
        // Within 25 degrees, measured the short way round the circle. The compass value of the
        // night row is not used.
        if (isDay) Assert.True(MathF.Abs(Maths.DeltaAngle(compass, Daylight.SunAt(hour).Compass)) < 25);
        Assert.True(sky.Light.Direction.Y > 0, "Light never comes from below");
        Assert.Equal(1, sky.Light.Direction.Length(), 3);
    }

    [Fact]
    public void The_glow_of_dawn_and_dusk_changes_smoothly()
    {
        const float Minute = 1 / 60f; // hours
        // Compares each minute with the next from 4 to 22 o'clock, about 1080 pairs, so a sudden
        // jump shows up with its hour.
        for (float hour = 4; hour < 22; hour += Minute)
            Assert.True(Vector3.Distance(Daylight.At(hour).TowardsSun, Daylight.At(hour + Minute).TowardsSun) < 0.02f, $"at {hour:0.00}");
    }
}
