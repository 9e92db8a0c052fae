using System.Numerics;
using System.Runtime.InteropServices;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.World;

/// <summary>
/// Scores the chunks that the player needs: those around them, those in their direction of travel, and those around a camera that has left them.
/// </summary>
public sealed class WantedChunks
{
    const float CenterScore = 1000, FirstRingScore = 800, RingFall = 100, LeastRingScore = 600, EdgeScore = 100;
    const float PathScore = 860, PathFall = 90, LeastPathScore = 420, SideScore = 760, BesidePathFall = 80;
    const float RingCost = 10;        // per ring, when chunks are dropped
    const float RingDelay = 25, AheadBonus = 40; // for the loading order

    readonly Dictionary<ChunkCoord, float> scores = new(32);
    readonly List<ChunkCoord> sorted = new(64);

    public int alwaysLoadRadius = 1;              // in chunks; 1 keeps 3 by 3 chunks
    public float edgeLoadPercent = 0.45f;         // share of a chunk: this close to a border, the neighbour becomes urgent
    public float baseLookAheadMeters = 600, speedLookAheadSeconds = 5;
    public int maxLookAheadChunks = 4;
    public float predictionSpeedThreshold = 4;    // m/s; below this speed nothing is loaded ahead
    public int maxLoadedChunks = 16;

    public int Radius => Math.Max(alwaysLoadRadius, 1);
    public ChunkCoord Center { get; private set; }
    ChunkCoord cameraCenter;      // the same as Center unless a camera has left the player
    public IReadOnlyDictionary<ChunkCoord, float> Scores => scores;

    /// <summary>Chunks this close to the player or the camera are never unloaded.</summary>
    public bool IsSafe(ChunkCoord chunk) => chunk.RingAround(Center) <= Radius || chunk.RingAround(cameraCenter) <= Radius;

    /// <param name="farCamera">position of a camera that has left the player</param>
    public void Find(Vector3 target, Vector3 velocity, float chunkSize, Vector3? farCamera = null)
    {
        scores.Clear();
        float size = MathF.Max(chunkSize, 1);
        (Center, cameraCenter) = (ChunkCoord.At(target, size), ChunkCoord.At(farCamera ?? target, size));
        AddSafetyGrid(Center, target, size);
        if (farCamera is { } eye) AddSafetyGrid(cameraCenter, eye, size);
        AddPathAhead(target, velocity with { Y = 0 }, size);
    }

    void Want(ChunkCoord chunk, float score)
    {
        if (!scores.TryGetValue(chunk, out float known) || known < score) scores[chunk] = score;
    }

    void AddSafetyGrid(ChunkCoord middle, Vector3 around, float size)
    {
        float inX = Maths.Clamp01(around.X / size - middle.x), inZ = Maths.Clamp01(around.Z / size - middle.z),
            edge = Math.Clamp(edgeLoadPercent, 0.01f, 0.49f);
        for (int dx = -Radius; dx <= Radius; dx++)
            for (int dz = -Radius; dz <= Radius; dz++)
            {
                var chunk = new ChunkCoord(middle.x + dx, middle.z + dz);
                int ring = chunk.RingAround(middle);
                Want(chunk, ring == 0 ? CenterScore : MathF.Max(LeastRingScore, FirstRingScore - RingFall * ring) + EdgeScore
                    * MathF.Max(Demand(dx, inX), Demand(dz, inZ)));
            }

        // from 0 to 1: how close it is to the border with that neighbour
        float Demand(int step, float inside)
        {
            float distance = step < 0 ? inside : 1 - inside;
            return step == 0 || distance >= edge ? 0 : 1 - distance / edge;
        }
    }

    void AddPathAhead(Vector3 target, Vector3 velocity, float size)
    {
        float speed = velocity.Length();
        if (speed < MathF.Max(predictionSpeedThreshold, 0)) return;
        int most = Math.Max(maxLookAheadChunks, 1);
        float distance = MathF.Max(baseLookAheadMeters, 0) + speed * MathF.Max(speedLookAheadSeconds, 0);
        if (distance < 1) return;
        var goal = ChunkCoord.At(target + velocity / MathF.Max(speed, 0.0001f) * MathF.Min(distance, size * most), size);
        int steps = Math.Min(goal.RingAround(Center), most);
        if (steps < 1) return;

        int sideX = Math.Sign(goal.x - Center.x), sideZ = Math.Sign(goal.z - Center.z);
        bool diagonal = sideX != 0 && sideZ != 0;
        if (diagonal)
        {
            Want(Center with { x = Center.x + sideX }, SideScore);
            Want(Center with { z = Center.z + sideZ }, SideScore);
        }
        var step = Center;
        for (int i = 1; i <= steps; i++)
        {
            step = new(step.x == goal.x ? step.x : step.x + sideX, step.z == goal.z ? step.z : step.z + sideZ);
            float score = MathF.Max(LeastPathScore, PathScore - PathFall * i);
            Want(step, score);
            if (!diagonal) continue;
            Want(step with { x = step.x - sideX }, score - BesidePathFall);
            Want(step with { z = step.z - sideZ }, score - BesidePathFall);
        }
    }

    /// <summary>Drops the least important chunks beyond the memory limit. Chunks that are loaded or loading stay.</summary>
    public void Trim(Predicate<ChunkCoord> isLoading)
    {
        int excess = scores.Count - Math.Max(maxLoadedChunks, 1);
        if (excess <= 0) return;
        Sort(static (wanted, chunk) => wanted.scores[chunk] - RingCost * chunk.RingAround(wanted.Center));
        foreach (var chunk in sorted)
        {
            if (excess == 0) break;
            if (IsSafe(chunk) || isLoading(chunk)) continue;
            scores.Remove(chunk);
            excess--;
        }
    }

    /// <summary>Sorts chunks for loading: important ones first, then by distance, with a bonus for those ahead.</summary>
    public IReadOnlyList<ChunkCoord> InLoadingOrder(Vector3 target, Vector3 velocity, float size)
    {
        var forward = Maths.SafeNormalize(velocity with { Y = 0 });
        (lookFrom, lookAlong, lookSize) = (target, forward, size);
        Sort(static (wanted, chunk) => wanted.DelayOf(chunk));
        return sorted;
    }

    Vector3 lookFrom, lookAlong;
    float lookSize;

    float DelayOf(ChunkCoord chunk)
    {
        float delay = RingDelay * chunk.RingAround(Center) - scores[chunk];
        if (lookAlong == Vector3.Zero) return delay;
        var middle = new Vector3(lookSize * (chunk.x + 0.5f), lookFrom.Y, lookSize * (chunk.z + 0.5f));
        return delay - AheadBonus * Vector3.Dot(lookAlong, Maths.SafeNormalize(middle - lookFrom));
    }

    void Sort(Func<WantedChunks, ChunkCoord, float> key)
    {
        sorted.Clear();
        sorted.AddRange(scores.Keys);
        keys.Clear();
        foreach (var chunk in sorted) keys.Add(key(this, chunk));
        CollectionsMarshal.AsSpan(keys).Sort(CollectionsMarshal.AsSpan(sorted));
    }

    readonly List<float> keys = new(64);
}
