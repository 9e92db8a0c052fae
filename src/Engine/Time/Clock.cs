namespace Kestrava.Engine.Time;

/// <summary>All times in the game. Nothing else reads the system's clock, so a test that sets <see cref="Source"/> controls everything.</summary>
public static class Clock
{
    static readonly SystemTime system = new();
    static long sourceStart;
    static TimeProvider source = system;

    /// <summary>Where real time comes from.</summary>
    public static TimeProvider Source
    {
        get => source;
        set
        {
            source = value;
            sourceStart = value.GetTimestamp();
        }
    }

    /// <summary>Speed of game time: 0 stands still, 1 is normal.</summary>
    public static float TimeScale { get; set; } = 1;

    /// <summary>Seconds between two physics steps, which are the network's ticks as well.</summary>
    public static float FixedStep { get; set; } = 1f / 60;

    /// <summary>Seconds of game time since the last frame; inside a physics step, the length of the step.</summary>
    public static float FrameTime => InPhysicsStep ? FixedStep : ScaledFrameTime;
    public static float UnscaledFrameTime { get; private set; }

    /// <summary>Seconds of game time; inside a physics step, the time of that step.</summary>
    public static double Time => InPhysicsStep ? FixedTime : FrameStart;
    public static double UnscaledTime { get; private set; }
    public static double FixedTime { get; private set; }

    /// <summary>Seconds of real time since the game began, read at the moment of the call. Time in which the machine was suspended counts too.</summary>
    public static double SinceStart => source.GetElapsedTime(sourceStart).TotalSeconds;
    public static DateTime UtcNow => source.GetUtcNow().UtcDateTime;

    /// <summary>Converts to the player's current time zone, which may have changed since the game began.</summary>
    public static DateTime ToLocal(DateTime utc)
    {
        TimeZoneInfo.ClearCachedData();
        return utc.ToLocalTime();
    }

    public static long Frame { get; private set; }
    public static bool InPhysicsStep { get; internal set; }

    static double FrameStart { get; set; }
    static float ScaledFrameTime { get; set; }

    /// <param name="longest">seconds of game time that physics can simulate in one frame; with more, clocks would go on while the cars stand still</param>
    internal static void BeginFrame(float seconds, float longest)
    {
        Frame++;
        UnscaledFrameTime = seconds;
        UnscaledTime += seconds;
        ScaledFrameTime = MathF.Min(seconds * TimeScale, longest);
        FrameStart += ScaledFrameTime;
    }

    internal static void BeginStep()
    {
        InPhysicsStep = true;
        FixedTime += FixedStep;
    }

    internal static void Reset()
    {
        Source = system;
        TimeScale = 1;
        FixedStep = 1f / 60;
        UnscaledFrameTime = ScaledFrameTime = 0;
        UnscaledTime = FixedTime = FrameStart = 0;
        Frame = 0;
        InPhysicsStep = false;
    }
}
