using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Drawing;

/// <summary>The sky of a scene with its time of day and weather. A scene without one has a clear noon.</summary>
public sealed class Sky : Component
{
    /// <summary>The sky that was enabled last, or null.</summary>
    public static Sky? Active { get; private set; }

    float timeOfDay = 12;
    Daylight? daylight;

    /// <summary>Hours, 0 to 24.</summary>
    public float TimeOfDay
    {
        get => timeOfDay;
        set
        {
            value = Maths.Repeat(value, 24);
            if (value == timeOfDay) return;
            timeOfDay = value;
            daylight = null;
        }
    }

    /// <summary>Hours of the day per second of game time; 0 if other code sets the time.</summary>
    public float HoursPerSecond;

    /// <summary>Replaces the light of the time of day, for example in a studio.</summary>
    public Daylight? OwnLight;

    /// <summary>0 clear to 1 overcast; below 0 the time of day decides.</summary>
    public float Clouds = -1;

    /// <summary>0 dry to 1 pouring, with shiny roads, puddles and falling drops.</summary>
    public float Rain;

    /// <summary>How many of the world's lamps are on: 0 none, 1 all. In between they go on street by street. Below 0 all of them follow the darkness.</summary>
    public float Dusk = -1;

    internal float LampsOn => Dusk >= 0 ? Dusk : Light.Night > 0.3f ? 1 : 0;

    /// <summary>Height of the sea in the scene, in metres.</summary>
    public float SeaLevel;

    /// <summary>The current light of the scene.</summary>
    public Daylight Light => OwnLight ?? (daylight ??= Daylight.At(timeOfDay));

    protected internal override void Enabled() => Active = this;

    protected internal override void Disabled()
    {
        if (Active == this) Active = null;
    }

    protected internal override void Frame() => TimeOfDay += HoursPerSecond * Clock.FrameTime;

    internal static void Reset() => Active = null;
}
