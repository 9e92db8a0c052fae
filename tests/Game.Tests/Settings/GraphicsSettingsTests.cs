/*
 * Checks how presets, single settings and clamping work together, and that the values arrive in
 * the renderer's static settings. Every test begins with fresh settings at preset 2, already
 * applied, and the list then holds only the changes that the test itself causes. The frame rate
 * and phone tests use none of that state, as they only map their input to an index or a preset.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Game.Saves;
using Kestrava.Tests;
using Graphics = Kestrava.Game.Settings.GraphicsSettingsRuntime;

namespace Kestrava.Game.Tests.Settings;

/// <summary>Presets, the player's own changes, and what reaches the renderer.</summary>
public sealed class GraphicsSettingsTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("kestrava-graphics").FullName;
    readonly List<Graphics.SettingsChange> changes = [];

    public GraphicsSettingsTests()
    {
        GameLoop.Begin();
        SynchronizationContext.SetSynchronizationContext(null); // saves continue without frames, because nothing steps the game here
        Storage.DataFolder = folder;
        // The settings are replaced before they are applied, and the handler is added last.
        // Otherwise the first entry in the list would be the start-up change, and checks on
        // changes[0] would look at the wrong one.
        GameSettingsData.Instance = new() { Quality = 2 };
        Graphics.ApplySavedSettings();
        Graphics.SettingsChanged += changes.Add;
    }

    public void Dispose()
    {
        GameLoop.Quit(); // waits for the save
        Folders.Remove(folder);
    }

    /// <summary>
    /// No check here expects -1, so a key without a value cannot pass unnoticed.
    /// </summary>
    static float Get(string key) => Graphics.GetQualityValue(key, -1);

    [Fact]
    public void A_preset_resets_only_the_settings_it_defines()
    {
        Graphics.SetQualityValue("resolution", 0.1f);
        Graphics.SetQualityValue("post_contrast", 12);
        // The setting is not the render scale itself: 0.1 gives a scale of 0.6.
        Assert.Equal((0.6f, 12), (DrawingSettings.RenderScale, PictureEffects.Contrast));
        Assert.True(changes[0] is { ResolutionChanged: true, QualityChanged: false, ChangedKey: "resolution" });

        Graphics.SetQuality(2); // the same one, but something was changed
        // Preset 2 defines the resolution, which goes back to 0.5, but not the contrast, which
        // keeps the player's 12.
        Assert.Equal((0.5f, 12f), (Get("resolution"), Get("post_contrast")));
        Assert.True(changes[^1] is { QualityChanged: true, ResolutionChanged: true, ChangedKey: "quality_preset" });
        int count = changes.Count;
        // The resolution matches the preset again, and the contrast does not count as a
        // difference, so nothing may be reported.
        Graphics.SetQuality(2);
        Assert.Equal(count, changes.Count);
        // Contrast is static and no preset call here resets it, so it would carry over into other
        // tests.
        PictureEffects.Contrast = 0;
    }

    [Fact]
    public void Quality_levels_are_clamped_to_their_range()
    {
        // Each row is a key, the value written and the value read back. The upper limit depends on
        // the key: 7 becomes 3 for shadows but 2 for shaders.
        foreach (var (key, written, read) in new (string, float, float)[]
        {
            ("shadow_quality", -3, 0), ("shadow_quality", 2, 2), ("shadow_quality", 7, 3), ("shader_quality", 7, 2),
            ("sky_quality", 0, 0), ("sky_quality", 1, 1), ("sky_quality", 9, 2),
            ("ssr_reflections", 0, 0), ("ssr_reflections", 1, 1), ("ssr_reflections", 9, 4),
            ("quality_preset", 7, 3), ("quality_preset", -2, 0),
        })
        {
            Graphics.SetQualityValue(key, written);
            // The key stands on both sides only so that a failure names its row.
            Assert.Equal((key, read), (key, Get(key)));
        }
        Assert.True(GameSettingsData.Instance!.HasUserGraphicsPreference);
    }

    [Fact]
    public void Each_graphics_preset_renders_more_than_the_previous_one()
    {
        (float, float, float, int, int)? before = null;
        for (int preset = 0; preset < 4; preset++)
        {
            // Unlike SetQualityValue in the test above, this call must not mark the preset as the
            // player's own choice, which the last assertion checks.
            Graphics.SetAutomaticQuality(preset);
            var now = (DrawingSettings.DrawDistance, DrawingSettings.RenderScale, DrawingSettings.ShadowDistance,
                DrawingSettings.ShadowMapSize, DrawingSettings.ShadowSamples);
            // Nothing matches on the first pass, so comparing starts with preset 1. The render
            // scale may stay equal between presets, but the other four values must grow.
            if (before is var (distance, scale, shadows, map, samples))
                Assert.True(now.Item1 > distance && now.Item2 >= scale && now.Item3 > shadows && now.Item4 > map && now.Item5 > samples);
            before = now;
            Assert.Equal(preset == 0, Shader.IsGlobalKeywordEnabled("_SHADER_QUALITY_LOW"));
        }
        Assert.False(GameSettingsData.Instance!.HasUserGraphicsPreference);
    }

    [Theory, InlineData(45, 0), InlineData(90, 1), InlineData(1000, 2)]
    public void A_frame_rate_between_two_options_selects_the_lower_one(int rate, int index) => Assert.Equal(index, Graphics.GetFpsIndex(rate));

    [Fact]
    public void The_initial_preset_of_a_phone_depends_on_its_hardware()
    {
        // Memory of 0 is not treated as little memory: with 8 cores it gives preset 2, while 3000
        // gives 0. On iOS, 6 cores are enough for preset 3 from 6000 on, whereas elsewhere even
        // 12000 with 6 cores gives 2.
        foreach (var (memory, cores, isIos, preset) in new[]
        {
            (4000, 8, false, 1), (12000, 8, false, 3), (12000, 6, false, 2), (6000, 6, true, 3), (5900, 6, true, 2),
            (0, 4, false, 1), (0, 8, false, 2), (3000, 8, false, 0),
        })
            Assert.Equal(preset, DeviceQualitySelector.ClassifyMobile(memory, cores, isIos));
    }
}
