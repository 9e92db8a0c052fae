namespace Kestrava.Baker.World.Planning;

public enum RoadClass { Motorway, Ramp, Main, Boulevard, Country, Mountain, Street, Dock, Track, Circuit, DragStrip, Roundabout }

/// <summary>How a class of road looks, and how fast it is.</summary>
/// <param name="Lanes">in each direction, or in the only one</param>
/// <param name="LaneWidth">metres</param>
/// <param name="Shoulder">metres of asphalt beside the outer lanes</param>
/// <param name="Pavement">metres for people on foot, on either side</param>
/// <param name="SpeedKmh">speed limit</param>
/// <param name="Grade">steepest climb, metres per metre</param>
/// <param name="Ease">metres over which hills are levelled out</param>
/// <param name="Corner">metres: radius of the kerbs at junctions</param>
public sealed record RoadStyle(int Lanes, bool OneWay, float LaneWidth, float Shoulder, float Pavement, float SpeedKmh, float Grade,
    float Ease, float Corner)
{
    static readonly RoadStyle[] All =
    [
        new(2, true, 3.7f, 1.5f, 0, 130, 0.045f, 160, 14),
        new(1, true, 4.0f, 0.9f, 0, 60, 0.070f, 70, 10),
        new(1, false, 3.7f, 0.9f, 0, 90, 0.070f, 110, 10),
        new(2, false, 3.4f, 0.4f, 6.2f, 60, 0.060f, 90, 7),
        new(1, false, 3.4f, 0.6f, 0, 80, 0.085f, 70, 9),
        new(1, false, 3.5f, 0.5f, 0, 60, 0.100f, 45, 8),
        new(1, false, 3.3f, 0.3f, 4.8f, 50, 0.085f, 60, 5),
        new(1, false, 4.0f, 0.5f, 0, 40, 0.050f, 80, 9),
        new(1, false, 2.8f, 0.2f, 0, 40, 0.130f, 30, 5),
        new(1, true, 11f, 0.5f, 0, 120, 0.060f, 90, 8),
        new(1, false, 9f, 1.0f, 0, 200, 0.010f, 300, 8),
        new(1, true, 7f, 0.5f, 4.0f, 40, 0.030f, 60, 6),
    ];

    public static RoadStyle Of(RoadClass kind) => All[(int)kind];
}
