/*
 * Turns positions along a road into the points of a course line and packs them into one byte
 * array. FromRoad measures the distances, has the turn warnings computed, thins the points and
 * passes them to FromPoints, which sizes the window buffer and calls SetBakeData. Write saves the
 * packed bytes, and Points decodes them at first use and keeps the result, so normals and warnings
 * come back rounded. A course from Read has the default window and tiling, as neither is in the
 * file.
 */
using System.Buffers.Binary;
using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Navigation.RoadLines;

/// <summary>The line of an event's course, stored with only 21 bytes per point.</summary>
public sealed class RoadLineCourseAsset
{
    /// <summary>
    /// Three floats for the position (12), two shorts for the normal (4), a float for the distance
    /// (4) and a byte for the turn warning (1). The offsets in EncodePoints and DecodePoints must
    /// agree with it.
    /// </summary>
    public const int BytesPerPoint = 21;

    /// <summary>
    /// X is where the line starts relative to the car and Z where it ends, so it runs from half a
    /// metre behind to 70 metres ahead.
    /// </summary>
    public static readonly Vector4 DefaultWindow = new(-0.5f, 0.6666667f, 70, 0.0833333f);

    const int MostShort = short.MaxValue, MostByte = byte.MaxValue;

    byte[] _pointData = [];
    RoadLinePoint[]? _points;

    public int PointCount { get; private set; }
    public int MaximumWindowPointCount { get; private set; }
    public float Length { get; private set; }       // metres; of a closed course with the way back to its start
    public bool IsClosed { get; private set; }
    public Vector4 Window { get; private set; } = DefaultWindow;
    public float TilesPerMetre { get; private set; } = 1;

    /// <summary>
    /// Callers share this array, and changes made to it are not saved, because Write takes the
    /// bytes.
    /// </summary>
    public RoadLinePoint[] Points => _points ??= DecodePoints();

    /// <summary>
    /// Drops the decoded points too, or Points would go on returning the old course.
    /// </summary>
    public void SetBakeData(ReadOnlySpan<RoadLinePoint> points, int maximumWindowPointCount, float length, bool isClosed, Vector4 window, float tilesPerMetre)
    {
        (_pointData, _points, PointCount) = (EncodePoints(points), null, points.Length);
        (MaximumWindowPointCount, Length, IsClosed, Window, TilesPerMetre) = (maximumWindowPointCount, length, isClosed, window, tilesPerMetre);
    }

    public static byte[] EncodePoints(ReadOnlySpan<RoadLinePoint> points)
    {
        byte[] data = new byte[points.Length * BytesPerPoint];
        for (int i = 0; i < points.Length; i++)
        {
            var at = data.AsSpan(i * BytesPerPoint);
            var up = EncodeNormal(points[i].surfaceUp);
            BinaryPrimitives.WriteSingleLittleEndian(at, points[i].position.X);
            BinaryPrimitives.WriteSingleLittleEndian(at[4..], points[i].position.Y);
            BinaryPrimitives.WriteSingleLittleEndian(at[8..], points[i].position.Z);
            // Both parts of the encoded normal lie between -1 and 1, so the product fits into a
            // short.
            BinaryPrimitives.WriteInt16LittleEndian(at[12..], (short)Maths.RoundToInt(up.X * MostShort));
            BinaryPrimitives.WriteInt16LittleEndian(at[14..], (short)Maths.RoundToInt(up.Y * MostShort));
            BinaryPrimitives.WriteSingleLittleEndian(at[16..], points[i].distance);
            // Stored in steps of 1/255: a warning of 0.2 becomes 51.
            at[20] = (byte)Maths.RoundToInt(Maths.Clamp01(points[i].turnWarning) * MostByte);
        }
        return data;
    }

    public RoadLinePoint[] DecodePoints()
    {
        // ReadBytes returns fewer bytes at the end of a stream instead of throwing, so the length
        // is checked before the bytes are cut up.
        if (_pointData.Length < PointCount * BytesPerPoint) throw new EndOfStreamException("The course's points are not all there.");
        var points = new RoadLinePoint[PointCount];
        for (int i = 0; i < points.Length; i++)
        {
            var at = _pointData.AsSpan(i * BytesPerPoint);
            var up = new Vector2(BinaryPrimitives.ReadInt16LittleEndian(at[12..]), BinaryPrimitives.ReadInt16LittleEndian(at[14..])) / MostShort;
            float x = BinaryPrimitives.ReadSingleLittleEndian(at), y = BinaryPrimitives.ReadSingleLittleEndian(at[4..]);
            float z = BinaryPrimitives.ReadSingleLittleEndian(at[8..]);
            points[i] = new(new(x, y, z), DecodeNormal(up), BinaryPrimitives.ReadSingleLittleEndian(at[16..]), at[20] / (float)MostByte);
        }
        return points;
    }

    /// <summary>A direction as a point of a square: the sphere's back half is folded over its corners.</summary>
    public static Vector2 EncodeNormal(Vector3 normal)
    {
        // The normal must not be zero. Afterwards the absolute values add up to 1, so X and Y are
        // enough to find the size of Z, and the fold records its sign.
        normal /= MathF.Abs(normal.X) + MathF.Abs(normal.Y) + MathF.Abs(normal.Z);
        return normal.Z < 0 ? Fold(new(normal.X, normal.Y)) : new(normal.X, normal.Y);
    }

    public static Vector3 DecodeNormal(Vector2 encoded)
    {
        float z = 1 - MathF.Abs(encoded.X) - MathF.Abs(encoded.Y);
        // Straight back, (0, 0, -1), is stored as (1, 1). Here that gives z = -1, and the fold
        // returns (0, 0), so the direction is restored.
        if (z < 0) encoded = Fold(encoded);
        return Maths.SafeNormalize(new(encoded, z));
    }

    /// <summary>
    /// Undoes itself: (0.2, 0.3) becomes (0.7, 0.8) and the other way round. Zero counts as
    /// positive, because a sign of 0 would put straight back on the same spot as straight ahead.
    /// </summary>
    static Vector2 Fold(Vector2 point) =>
        new((1 - MathF.Abs(point.Y)) * (point.X >= 0 ? 1 : -1), (1 - MathF.Abs(point.X)) * (point.Y >= 0 ? 1 : -1));

    // ---- from the middle of a road to a course

    const float BendLookAhead = 20, RedDegreesPerMetre = 10;
    const float MaxSimplifiedSegmentLength = 16; // metres
    const float OtherWarning = 0.08f;

    /// <summary>Creates a course from positions along a road, with fewer points where it is straight.</summary>
    public static RoadLineCourseAsset FromRoad(ReadOnlySpan<(Vector3 Position, Vector3 Up)> road, bool isClosed)
    {
        const float maxAngleError = 0.5f; // degrees; with more, the line would sink into the road on crests
        var (points, length) = PointsAlong(road, isClosed, maxAngleError);
        return FromPoints(points, length, isClosed, DefaultWindow, 1);
    }

    public static RoadLineCourseAsset FromPoints(RoadLinePoint[] points, float length, bool isClosed, Vector4 window, float tilesPerMetre)
    {
        var course = new RoadLineCourseAsset();
        // The buffer size follows from the window, so a course with a longer window needs a larger
        // one.
        int capacity = RoadLineWindowBuilder.GetRequiredCapacity(window, CourseRoadLineRenderer.RebuildDistanceMeters);
        course.SetBakeData(points, capacity, length, isClosed, window, tilesPerMetre);
        return course;
    }

    /// <param name="maxAngleError">points are left out where the direction changes by fewer degrees; null keeps every point</param>
    public static (RoadLinePoint[] Points, float Length) PointsAlong(ReadOnlySpan<(Vector3 Position, Vector3 Up)> road, bool isClosed, float? maxAngleError)
    {
        var points = new RoadLinePoint[road.Length];
        float length = 0;
        for (int i = 0; i < points.Length; i++)
        {
            if (i > 0) length += Vector3.Distance(road[i - 1].Position, road[i].Position);
            points[i] = new(road[i].Position, road[i].Up, length, 0);
        }
        // The way back is in the length but in no point: four corners 10 metres apart get 0, 10,
        // 20 and 30, while the length is 40.
        if (isClosed && points.Length > 0) length += Vector3.Distance(road[^1].Position, road[0].Position);
        // Must come before the thinning, which compares the warnings and removes points that they
        // are computed from.
        RoadLineMeshBuilder.PrepareTurnWarnings(points, points.Length, BendLookAhead, RedDegreesPerMetre, isClosed);
        return (maxAngleError is { } angle ? points[..SimplifyPoints(points, points.Length, angle, isClosed)] : points, length);
    }

    /// <summary>
    /// Works in place and returns how many points at the front of the array are valid. kept never
    /// passes i, so no point is overwritten before it is read.
    /// </summary>
    public static int SimplifyPoints(RoadLinePoint[] points, int pointCount, float maxAngleError, bool isClosed)
    {
        // A closed course keeps two points on each side of its seam. The least counts, 5 and 3,
        // leave one point between head and tail that could go.
        int head = isClosed ? 2 : 1, tail = isClosed ? 2 : 1;
        if (pointCount < (isClosed ? 5 : 3)) return pointCount;
        int kept = head;
        var reference = points[1].position - points[0].position;
        for (int i = head; i < pointCount - tail; i++)
        {
            var direction = points[i + 1].position - points[i].position;
            // The angle is measured from the reference direction, not from the previous segment,
            // so a gentle curve adds up: at 0.2 degrees per point and a limit of 0.5, the third
            // change, 0.6, keeps a point.
            if (MathF.Abs(points[i + 1].turnWarning - points[kept - 1].turnWarning) < OtherWarning && Maths.Angle(reference, direction) < maxAngleError
                && Vector3.Distance(points[kept - 1].position, points[i + 1].position) < MaxSimplifiedSegmentLength) continue;
            // On a straight with points every 4 metres, the one at 12 is kept, because the next,
            // at 16, is no longer below the limit.
            points[kept++] = points[i];
            reference = direction;
        }
        for (int i = pointCount - tail; i < pointCount; i++) points[kept++] = points[i];
        return kept;
    }

    // ---- saved with the course

    public void Write(BinaryWriter file)
    {
        file.Write(PointCount);
        file.Write(_pointData);
        file.Write(MaximumWindowPointCount);
        file.Write(Length);
        file.Write(IsClosed);
    }

    public static RoadLineCourseAsset Read(BinaryReader file)
    {
        int count = file.ReadInt32();
        // Initializers run in the order they are written, so this order must stay that of Write.
        return new()
        {
            PointCount = count, _pointData = file.ReadBytes(count * BytesPerPoint), MaximumWindowPointCount = file.ReadInt32(), Length = file.ReadSingle(),
            IsClosed = file.ReadBoolean(),
        };
    }
}
