/*
 * Tests where configuration values come from and how long start-up waits for them. StartPlatform
 * begins a new start in the test's folder and steps the game until the platform is ready, has
 * failed or the frames run out; the tests then read LiveConfigService. Values come from the remote
 * file, from a cache in Preferences or from the game's defaults. SlowPlatform puts tasks chosen by
 * the test in place of the real checks, so that a wait can be held open.
 */
using Kestrava.Engine.Content;
using Kestrava.Game.Analytics;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Tests.Saves;

namespace Kestrava.Game.Tests.Foundation;

/// <summary>Values that can be changed without a new version of the game, and the start-up that waits for them.</summary>
public sealed class LiveConfigTests : SaveFolder
{
    const string Fuel = "fuel_consumption_multiplier";

    string RemoteFile => PathOf(AppPlatform.RemoteConfigFile);

    /// <summary>A new start, up to the moment when start-up may go on.</summary>
    void StartPlatform(AppPlatform? platform = null, float frameTime = 1f / 60, int frames = 200)
    {
        Start();
        AppPlatform.Current = platform ?? new();
        AppPlatformRuntimeRoot.Bootstrap();
        // The loop may also end with start-up still pending, when the frames are used up. The
        // time-out tests rely on that.
        for (int i = 0; i < frames && !(AppPlatformRuntimeRoot.IsReady || AppPlatformRuntimeRoot.HasFailed); i++)
        {
            GameLoop.Step(frameTime);
            // Gives work on other threads some real time, because the simulated frames take almost
            // none.
            Thread.Sleep(1);
        }
    }

    [Fact]
    public void Remote_config_values_apply_at_the_next_start_and_are_cached()
    {
        File.WriteAllText(RemoteFile, $$"""{ "{{Fuel}}": 1.5, "ads_enabled": "no", "prop_base_cash_reward": 75 /* for the weekend */ }""");
        StartPlatform();
        Assert.Equal((1.5f, 75), (LiveConfigService.GetFloat(Fuel), LiveConfigService.GetInt("prop_base_cash_reward")));
        Assert.True(LiveConfigService.GetBool("ads_enabled")); // "no" is neither true nor false

        // This platform reports that it is unavailable, so the same values can only come from what
        // the start before it cached.
        StartPlatform(new SlowPlatform(Task.FromResult(AppPlatformStatus.Unavailable), Task.CompletedTask));
        Assert.Equal((1.5f, 75), (LiveConfigService.GetFloat(Fuel), LiveConfigService.GetInt("prop_base_cash_reward")));

        File.WriteAllText(RemoteFile, """{ "prop_base_cash_reward": 80 }"""); // values that the remote file no longer has return to the game's own
        // Two starts pass before the check, so the test holds even if new values only take effect
        // at the second.
        StartPlatform();
        StartPlatform();
        Assert.Equal((3f, 80), (LiveConfigService.GetFloat(Fuel), LiveConfigService.GetInt("prop_base_cash_reward")));
    }

    /// <summary>
    /// Of two entries for one key the last counts. In the other rows nothing usable is read and the
    /// reward is 15. UseFallbackValues alone gives 50 in the next test, so the two numbers must not
    /// be mixed up.
    /// </summary>
    [Theory] // the text of the file, the expected warning, and the value that then counts
    [InlineData("""{ "prop_base_cash_reward": 60, "fuel_consumption_multiplier": 1.5, "prop_base_cash_reward": 75 }""", "twice", 75)]
    [InlineData("""{ "prop_base_cash_rewards": 60 }""", "does not know", 15)]
    [InlineData("""{ "prop_base_cash_reward": 60 """, "left out", 15)]
    [InlineData("""[60]""", "left out", 15)]
    public void An_error_in_the_remote_config_file_is_logged(string text, string told, int reward)
    {
        var lines = new List<string>();
        void Listen(LogLevel level, string line) => lines.Add(line);
        Log.Written += Listen;
        File.WriteAllText(RemoteFile, text);
        StartPlatform();
        // The event is static and would keep the listener, so it is removed before the assertions,
        // which can throw.
        Log.Written -= Listen;
        Assert.Contains(lines, line => line.Contains(AppPlatform.RemoteConfigFile) && line.Contains(told));
        Assert.Equal(reward, LiveConfigService.GetInt("prop_base_cash_reward"));
    }

    /// <summary>
    /// Spaces around a number and a comma between thousands are accepted. Text that does not fit
    /// the type gives way to the default, such as 50 for "many".
    /// </summary>
    [Theory]
    [InlineData("prop_base_cash_reward", " 75 ", "75")]
    [InlineData("prop_base_cash_reward", "many", "50")]
    [InlineData("ads_enabled", "False", "False")]
    [InlineData("ads_enabled", "perhaps", "True")]
    [InlineData("ad_interstitial_min_interval_sec", "1,045.5", "1045.5")]
    [InlineData("debug_user_allowlist", "", "")]
    public void Cached_config_values_are_parsed_as_the_type_of_their_default(string key, string text, string value)
    {
        Preferences.SetText("LiveConfig.Cache." + key, text);
        LiveConfigService.UseFallbackValues();
        // The type of the default picks the getter, just as a caller in the game would have to.
        object read = GameConfigs.DefaultValues[key] switch
        {
            bool => LiveConfigService.GetBool(key),
            int => LiveConfigService.GetInt(key),
            float => LiveConfigService.GetFloat(key),
            _ => LiveConfigService.GetString(key),
        };
        // The invariant culture keeps the point in 1045.5 on a machine that writes a comma.
        Assert.Equal(value, FormattableString.Invariant($"{read}"));
    }

    [Fact]
    public void Before_the_config_is_loaded_only_reads_with_a_default_are_allowed()
    {
        Preferences.SetText("LiveConfig.Cache." + Fuel, "9");
        LiveConfigService.BeginStartupLoad();
        LiveConfigService.UseFallbackValues();
        // Using the fallback values does not end the load. A plain read still throws, and a read
        // with a default gets 3 and not the cached 9.
        Assert.Throws<InvalidOperationException>(() => LiveConfigService.GetFloat(Fuel));
        Assert.Equal(3, LiveConfigService.GetOrDefault(GameConfigs.FuelConsumptionMultiplier));

        var heard = new List<(float Value, bool Cancelled)>();
        using var listening = LiveConfigService.ListenFloatAsync(Fuel, (value, token) =>
        {
            heard.Add((value, token.IsCancellationRequested));
            return Task.CompletedTask;
        });
        GameLoop.Step(0.01f);
        Assert.Empty(heard);

        // The listener has not run yet, so two values are now due: 9 from the fallback and 7 from
        // this update.
        Preferences.SetText("LiveConfig.Cache." + Fuel, "7");
        LiveConfigService.NotifyValuesUpdated();
        LiveConfigService.CompleteStartupLoad();
        Assert.Empty(heard); // never inside the call
        GameLoop.Step(0.01f);
        GameLoop.Step(0.01f);
        // Sorted by value, because the order of the two calls is not promised. The outdated 9 must
        // come with a cancelled token, the current 7 with a live one.
        Assert.Equal([(9f, true), (7f, false)], heard.Order().Reverse());
        Assert.Equal(7, LiveConfigService.GetFloat(Fuel));
        Assert.Throws<InvalidOperationException>(() => LiveConfigService.GetFloat("unheard_of"));
    }

    /// <summary>
    /// Returns the tasks it was given, so the test decides whether a step succeeds, fails or hangs,
    /// and writes down what analytics is told.
    /// </summary>
    sealed class SlowPlatform(Task<AppPlatformStatus> check, Task initialization) : AppPlatform
    {
        public readonly List<string> Told = [];

        public override Task<AppPlatformStatus> CheckDependenciesAsync() => check;
        public override Task InitializeRemoteConfigAsync() => initialization;
        public override IAnalyticsBackend CreateAnalytics() => new Backend(Told);

        sealed class Backend(List<string> told) : IAnalyticsBackend
        {
            public bool IsReady => true;
            public void Log(string eventName, IReadOnlyList<AnalyticsParam>? parameters) { }
            public void LogAppleTransaction(string transactionId) { }
            public void ResetData() { }
            public void SetUserId(string? userId) => told.Add($"user {userId ?? "none"}");
            public void SetUserProperty(string key, string value) => told.Add($"{key} {value}");
            public void SetCollectionEnabled(bool enabled) { }
        }
    }

    /// <summary>
    /// Nobody keeps the source, so this task cannot complete, and only a time-out ends a wait for
    /// it.
    /// </summary>
    static readonly Task never = new TaskCompletionSource().Task;

    [Fact]
    public void A_platform_check_without_an_answer_times_out_after_ten_seconds()
    {
        var silent = new TaskCompletionSource<AppPlatformStatus>().Task;
        // Forty frames count as at most 40 × 0.25 = 10 s, which is not yet over the limit. The
        // three steps below bring it to 10.75 s.
        StartPlatform(new SlowPlatform(silent, never), frameTime: 1, frames: 40); // a frame counts as a quarter of a second at most
        Assert.False(AppPlatformRuntimeRoot.HasFailed);
        Assert.False(LiveConfigService.HasCompletedStartupLoad);
        for (int i = 0; i < 3; i++) GameLoop.Step(1);
        Assert.Equal("AppPlatform dependency check timed out after 10s.", AppPlatformRuntimeRoot.FailureReason);
        Assert.True(LiveConfigService.HasCompletedStartupLoad);
    }

    [Fact]
    public void A_slow_remote_config_delays_the_start_by_at_most_five_seconds()
    {
        StartWithAccount();
        GameLoop.Quit();
        var platform = new SlowPlatform(Task.FromResult(AppPlatformStatus.Available), never);
        // Thirty frames count as up to 7.5 s, enough to pass the limit of five.
        StartPlatform(platform, frameTime: 1, frames: 30);
        Assert.True(AppPlatformRuntimeRoot.IsReady && LiveConfigService.HasCompletedStartupLoad && !LiveConfigService.IsAppPlatformProviderInstalled);
        Assert.Contains("user none", platform.Told);

        // Ten frames are at most 2.5 s, so the wait is still running when its object is destroyed.
        StartPlatform(platform, frameTime: 1, frames: 10);
        AppPlatformRuntimeRoot.Instance!.Object.Destroy(); // whatever ends the wait must let start-up go on
        Assert.True(LiveConfigService.HasCompletedStartupLoad);
    }
}
