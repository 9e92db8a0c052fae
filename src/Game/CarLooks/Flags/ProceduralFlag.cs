/*
 * Waves a cloth mesh by moving its vertices on the processor every frame. At the start it copies
 * the renderer's mesh and notes for each corner its resting place and how freely it moves, growing
 * from the pole to the free edge. The setters only store wind values; each frame then smooths
 * them, advances one wave phase by the wind's strength and direction, and places all corners anew
 * from their resting places. Without a renderer or mesh there are no corners, and the frames do
 * nothing.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks.Flags;

/// <summary>Cloth on a pole. It waves in a gusty wind that grows with the speed of the car.</summary>
public sealed class ProceduralFlag : Component
{
    public enum Axis { X, Y, Z }

    public float amplitude = 0.2f, frequency = 2, speed = 5;

    public Vector3 baseWindDirection = Vector3.UnitZ; // in the world
    public float baseWindStrength = 1, gustStrength = 0.2f, gustFrequency = 0.35f, noiseStrength = 0.15f;
    public float speedWindMultiplier = 0.02f, speedWindPower = 1;
    public float windStrengthResponse = 6, windDirectionResponse = 8; // per second

    public float flutterIntensity = 0.25f, clothPullIn = 0.12f, edgeStiffnessPower = 2.2f;
    public float sagAmount = 0.05f, sagPower = 1.6f, waveLag = 1.2f;

    public bool useWindDirection = true, recalculateNormalsEveryFrame = true, recalculateBoundsEveryFrame = true, autoDetectAxes = true;
    public Axis anchorAxis = Axis.X, bendAxis = Axis.Z, verticalAxis = Axis.Y; // from the pole to the free edge, through the cloth, up
    public bool enableLogs = true;

    const float WholeRound = 20 * MathF.Tau; // after this phase all waves repeat, because their frequencies are multiples of 0.05

    /// <summary>A corner of the cloth: where it rests, and how freely it moves.</summary>
    readonly record struct Corner(Vector3 Rest, float Along, float Up, float Free, float Flex, float Sag);

    Mesh? mesh;
    Corner[] corners = [];
    float flagWidth = 1, speedWindInput, smoothedSpeedWind, smoothedActualWind, wavePhase;
    Vector3 externalWindDirection, smoothedWindDirection;

    public void SetBaseWind(float strength) => baseWindStrength = MathF.Max(0, strength);
    /// <summary>
    /// Only stores the input; UpdateWindState lets the flag follow it gradually. Negative speeds
    /// count as standstill.
    /// </summary>
    public void SetSpeedWind(float speedValue) => speedWindInput = MathF.Max(0, speedValue);

    public void SetWindDirection(Vector3 windDirection)
    {
        // A vector shorter than 0.01 has no usable direction and would give NaN or noise when
        // normalized, so the last direction stays.
        if (windDirection.LengthSquared() > 0.0001f) externalWindDirection = Vector3.Normalize(windDirection);
    }

    protected override void Started()
    {
        var looks = Object.Get<MeshRenderer>();
        if (looks == null || looks.Mesh is null) return;
        // The vertices are rewritten every frame, so the flag needs a mesh of its own; otherwise
        // everything that draws the shared mesh would wave along.
        looks.Mesh = mesh = looks.Mesh.Copy();
        mesh.IsRewritten = true;
        // TurnTowards expects unit vectors, so the smoothed direction must be one before the first
        // frame.
        smoothedWindDirection = DirectionOr(baseWindDirection, Vector3.UnitZ);
        if (enableLogs) GameLog.Info($"[ProceduralFlag] Start on {Object.Name}. Mesh: {mesh.Name}, Vertex count: {mesh.Vertices.Length}");
        InitializeGeometryData();
    }

    static Vector3 DirectionOr(Vector3 direction, Vector3 other) => direction.LengthSquared() > 0.0001f ? Vector3.Normalize(direction) : other;

    void InitializeGeometryData()
    {
        Vector3 low = new(float.MaxValue), high = new(float.MinValue);
        foreach (ref var vertex in mesh!.Vertices.AsSpan()) (low, high) = (Vector3.Min(low, vertex.Position), Vector3.Max(high, vertex.Position));
        // Overwrites the three axis fields, so it has to come before the anchor axis is read for
        // the width.
        if (autoDetectAxes) DetectAxes(high - low);
        int anchor = (int)anchorAxis;
        flagWidth = high[anchor] - low[anchor];
        corners = new Corner[mesh.Vertices.Length];
        for (int i = 0; i < corners.Length; i++)
        {
            var rest = mesh.Vertices[i].Position;
            // 0 at the low end of the anchor axis, where the pole is, and 1 at the free edge. A
            // mesh without width gets 0 everywhere, which avoids dividing by zero. With the
            // default powers, the middle of the cloth (0.5) gets a Flex of about 0.22 and a Sag of
            // about 0.33.
            float free = flagWidth > 0 ? (rest[anchor] - low[anchor]) / flagWidth : 0;
            corners[i] = new(rest, rest[anchor], rest[(int)verticalAxis], free, MathF.Pow(free, edgeStiffnessPower), MathF.Pow(free, sagPower));
        }
        if (enableLogs && corners.Length > 0)
            GameLog.Info($"[ProceduralFlag] Axes -> Anchor:{anchorAxis}, Bend:{bendAxis}, Vertical:{verticalAxis}, "
                + $"Width:{flagWidth:F4}, SampleWeight:{corners[^1].Free:F2}");
    }

    /// <summary>The thinnest axis is the one that bends; the longer one of the others leads away from the pole.</summary>
    void DetectAxes(Vector3 size)
    {
        int bend = 0;
        for (int axis = 1; axis < 3; axis++)
            if (size[axis] < size[bend]) bend = axis;
        // Starts with the first axis that does not bend. The three indices add up to 3, so the
        // remaining axis is found by subtraction: a size of (2, 1, 0.01) gives bend 2, anchor 0
        // and vertical 3 - 2 - 0 = 1. Of equally long axes the earlier one leads away from the
        // pole.
        int anchor = bend == 0 ? 1 : 0;
        for (int axis = anchor + 1; axis < 3; axis++)
            if (axis != bend && size[axis] > size[anchor]) anchor = axis;
        (bendAxis, anchorAxis, verticalAxis) = ((Axis)bend, (Axis)anchor, (Axis)(3 - bend - anchor));
    }

    protected override void Frame()
    {
        if (corners.Length == 0) return;
        float seconds = Clock.FrameTime;
        // Must run before the phase is advanced, which uses both smoothed winds.
        UpdateWindState(seconds);
        // The phase is summed up instead of computed from the clock, so a change of wind alters
        // the pace without making the waves jump. At wind 1 and the default speed it grows by 5 *
        // 1.45 = 7.25 per second, times 0.9 to 1.35 for the direction. The remainder keeps the
        // number small enough for float precision.
        wavePhase = (wavePhase + speed * (smoothedActualWind * 0.8f + 0.65f) * EvaluateDirectionalSpeedMultiplier(seconds) * seconds) % WholeRound;
        ApplyVertexDeformation();
    }

    float BaseWind()
    {
        float time = (float)Clock.Time;
        // With the default values the sine alone moves the strength between 0.8 and 1.2, and the
        // noise, running at another pace, hides its regular beat. The result never falls below 0.
        return MathF.Max(0, baseWindStrength + MathF.Sin(gustFrequency * time) * gustStrength
            + (2 * Maths.Noise(gustFrequency * time * 0.73f, 11.37f) - 1) * noiseStrength);
    }

    void UpdateWindState(float seconds)
    {
        // With the default values 20 m/s adds a wind of 0.4. Standstill is handled apart, because
        // a power of 0 would turn a speed of 0 into full wind.
        float blown = speedWindInput > 0 ? MathF.Pow(speedWindInput, speedWindPower) * speedWindMultiplier : 0;
        // The exponential makes the smoothing independent of the frame rate: two short frames
        // close the same share of the gap as one of double length. At 60 frames per second and a
        // response of 6 this is about 0.095 per frame.
        float blend = Math.Clamp(1 - MathF.Exp(-windStrengthResponse * seconds), 0, 1);
        smoothedSpeedWind += (blown - smoothedSpeedWind) * blend;
        smoothedActualWind += blend * (MathF.Max(0, BaseWind() + smoothedSpeedWind) - smoothedActualWind);
    }

    /// <summary>Waves run faster when the wind blows across the cloth.</summary>
    float EvaluateDirectionalSpeedMultiplier(float seconds)
    {
        if (!useWindDirection) return 1;
        var usual = DirectionOr(baseWindDirection, Vector3.UnitZ);
        // Until a direction has been set, the car's wind blows the same way as the base wind.
        var wind = usual * BaseWind() + DirectionOr(externalWindDirection, usual) * smoothedSpeedWind;
        // If the two winds cancel each other there is no direction to turn to, and the last one is
        // kept.
        if (wind.LengthSquared() > 0.0001f)
            smoothedWindDirection = TurnTowards(smoothedWindDirection, Vector3.Normalize(wind), 1 - MathF.Exp(-windDirectionResponse * seconds));
        // In the cloth's own space the bend component is 1 when the wind blows straight through
        // and 0 when it runs along the cloth. The sign is dropped, because both faces count alike.
        float across = MathF.Min(1, MathF.Abs(Transform.InverseTransformDirection(smoothedWindDirection)[(int)bendAxis]));
        return 0.9f + 0.45f * across;
    }

    static Vector3 TurnTowards(Vector3 from, Vector3 to, float share)
    {
        // Rounding can push the dot product of two unit vectors just past 1, where Acos would
        // return NaN.
        float angle = MathF.Acos(Math.Clamp(Vector3.Dot(from, to), -1, 1)), sin = MathF.Sin(angle);
        // Turns along the arc, so the result stays a unit vector. For equal or opposite directions
        // the sine is near 0 and cannot be divided by, so the target is taken at once.
        return sin < 0.001f ? to : (from * MathF.Sin((1 - share) * angle) + to * MathF.Sin(share * angle)) / sin;
    }

    void ApplyVertexDeformation()
    {
        int anchor = (int)anchorAxis, bend = (int)bendAxis, vertical = (int)verticalAxis;
        float wide = smoothedActualWind * amplitude, time = wavePhase;
        // Wind lifts the cloth: with a width of 1 the free edge sags by 0.05 in still air, but
        // only by 0.005 from strength 1 on.
        float sagging = sagAmount * flagWidth * (1 - 0.9f * Math.Clamp(smoothedActualWind, 0, 1));
        for (int i = 0; i < corners.Length; i++)
        {
            ref readonly var corner = ref corners[i];
            // Counting the share inside this angle, the phase enters the four waves below with the
            // factors 1, 2.5, 4.85 and 1.3. Each gives whole turns over WholeRound, for example
            // 1.3 * 20 = 26. A factor that is no multiple of 0.05 would make the cloth jump when
            // the phase wraps.
            float angle = corner.Along * frequency - time - corner.Free * waveLag;
            float wave = MathF.Sin(angle), ripple = MathF.Sin(2.15f * angle + 0.6f * frequency * corner.Up - 0.35f * time);
            float flutter = MathF.Sin(4.2f * angle - 0.65f * time), lift = MathF.Cos(1.3f * angle + 0.25f * corner.Up);
            float aside = wide * (wave + 0.35f * ripple) * corner.Flex;
            float up = wide * (lift + 0.3f * ripple) * corner.Flex * 0.08f - sagging * corner.Sag
                + (0.12f + 0.18f * flutterIntensity) * wide * flutter * corner.Flex;
            // Starting from the resting place keeps the offsets from adding up over the frames.
            var place = corner.Rest;
            place[bend] += aside;
            place[vertical] += up;
            // Cloth that swings out reaches less far from the pole. An offset of 0.3 aside and 0.4
            // up has the length 0.5 and draws the free edge back by 0.5 * 0.12 = 0.06.
            place[anchor] -= MathF.Sqrt(aside * aside + up * up) * clothPullIn * corner.Free;
            mesh!.Vertices[i].Position = place;
        }
        if (recalculateNormalsEveryFrame) FindNormals();
        if (recalculateBoundsEveryFrame) mesh!.MeasureBounds();
        mesh!.Touch();
    }

    void FindNormals()
    {
        var vertices = mesh!.Vertices;
        // The triangles add to these sums, so last frame's normals must go first.
        foreach (ref var vertex in vertices.AsSpan()) vertex.Normal = Vector3.Zero;
        for (int i = 0; i < mesh.Indices.Length; i += 3)
        {
            uint a = mesh.Indices[i], b = mesh.Indices[i + 1], c = mesh.Indices[i + 2];
            // Left unnormalized on purpose: its length is twice the triangle's area, so large
            // triangles weigh more in the shared corners.
            var normal = Vector3.Cross(vertices[b].Position - vertices[a].Position, vertices[c].Position - vertices[a].Position);
            vertices[a].Normal += normal;
            vertices[b].Normal += normal;
            vertices[c].Normal += normal;
        }
        // A corner without any triangle area keeps a zero normal, since normalizing it would give
        // NaN.
        foreach (ref var vertex in vertices.AsSpan())
            if (vertex.Normal != Vector3.Zero) vertex.Normal = Vector3.Normalize(vertex.Normal);
    }
}
