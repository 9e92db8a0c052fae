using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Drawing;

/// <summary>The sky of a scene with its time of day and weather. A scene without one has a clear noon.</summary>
public sealed class Sky : Component
{
    /// <summary>The one that is enabled last, or none.</summary>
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

    /// <summary>Hours of the day that pass in a second of the game; 0 leaves the time to others.</summary>
    public float HoursPerSecond;

    /// <summary>Takes the place of the light that belongs to the hour: a studio, a stage.</summary>
    public Daylight? OwnLight;

    /// <summary>0 clear to 1 overcast; below 0 the hour decides.</summary>
    public float Clouds = -1;

    /// <summary>0 dry to 1 pouring: roads shine, puddles stand, drops fall.</summary>
    public float Rain;

    /// <summary>
    /// How far the world's lamps have come on: 0 none, 1 all; street after street in between. Below 0 all of them go by the darkness.
    /// </summary>
    public float Dusk = -1;

    internal float LampsOn => Dusk >= 0 ? Dusk : Light.Night > 0.3f ? 1 : 0;

    /// <summary>Height of the sea in the scene, in metres.</summary>
    public float SeaLevel;

    /// <summary>What the scene shows now.</summary>
    public Daylight Light => OwnLight ?? (daylight ??= Daylight.At(timeOfDay));

    protected internal override void Enabled() => Active = this;

    protected internal override void Disabled()
    {
        if (Active == this) Active = null;
    }

    protected internal override void Frame() => TimeOfDay += HoursPerSecond * Clock.FrameTime;

    internal static void Reset() => Active = null;
}
