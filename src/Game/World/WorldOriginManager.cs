using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.World;

/// <summary>
/// Keeps the scene near the player, because far from zero its numbers are too coarse. A place in the world is its place in the scene plus
/// the origin, which always lies on a corner of a grid. When the player has gone far enough into another cell, the origin jumps there at
/// the end of the frame, and everybody who owns positions moves them back by as much: nothing seems to move.
/// </summary>
public sealed partial class WorldOriginManager : Component
{
    public const float DefaultCellSize = 250;
    // of a cell that one must have gone into it, so that nobody who drives along a border shifts all the time
    const float MarginShare = 0.125f;

    static readonly List<IWorldShiftListener> pendingListeners = new(64); // those who came before there was a manager

    readonly List<IWorldShiftListener> listeners = new(64);
    IWorldShiftListener[] notified = new IWorldShiftListener[64];
    double originX, originZ;
    (int X, int Z) currentCell;
    bool isDispatching, hadShifts;
    long lastEvaluatedFrame = -1;
    Routine? endOfFrame;

    /// <summary>Off: cells are followed, but the origin stays at zero.</summary>
    public bool EnableShifts = true;

    public static WorldOriginManager? Instance { get; private set; }
    public static float CellSize { get; private set; } = DefaultCellSize;
    public static float HysteresisMargin => CellSize * MarginShare;

    /// <summary>Raised once for each shift, when everybody has moved.</summary>
    public static event Action<Vector3>? AfterWorldShifted;

    public bool IsOriginInitialized { get; private set; }
    public bool ShiftsEnabled => EnableShifts;

    // ---- places

    /// <summary>Zero without a manager: then world and scene are the same.</summary>
    public static Vector3 OriginWorld => Instance is var live && live != null ? live.Origin : Vector3.Zero;
    public static (int X, int Z) CurrentCell => Instance is var live && live != null ? live.currentCell : default;

    public static Vector3 LocalFromWorld(Vector3 worldPosition) => worldPosition - OriginWorld;
    public static Vector3 WorldFromLocal(Vector3 localPosition) => localPosition + OriginWorld;

    Vector3 Origin => new((float)originX, 0, (float)originZ);

    static (int X, int Z) CellOf(Vector3 world) => (Maths.FloorToInt(world.X / CellSize), Maths.FloorToInt(world.Z / CellSize));

    public static void SetRuntimeCellSize(float chunkSize) => CellSize = chunkSize >= 1 ? chunkSize : DefaultCellSize;

    public static void RefreshCellSizeFromReferences() =>
        SetRuntimeCellSize(References.ChunkStreamingManifest?.chunkSize ?? DefaultCellSize);

    // ---- listeners

    public static void Subscribe(IWorldShiftListener? listener)
    {
        if (!Alive.IsAlive(listener)) return;
        var list = Instance is var live && live != null ? live.listeners : pendingListeners;
        if (!list.Contains(listener)) list.Add(listener);
    }

    public static void Unsubscribe(IWorldShiftListener listener)
    {
        if (Instance is var live && live != null) live.listeners.Remove(listener);
        pendingListeners.Remove(listener);
    }

    // ---- life

    protected override void Created()
    {
        if (Instance is var live && live != null && live != this)
        {
            GameLog.Error($"[WorldOriginManager] Multiple instances detected. Destroying duplicate on '{Object.Name}'.");
            Destroy();
            return;
        }
        Instance = this;
        RefreshCellSizeFromReferences();
        hadShifts = EnableShifts;
        foreach (var listener in pendingListeners)
            if (!listeners.Contains(listener)) listeners.Add(listener);
        pendingListeners.Clear();
    }

    protected override void Enabled()
    {
        if (Instance == this) endOfFrame = StartRoutine(FollowTarget());
    }

    protected override void Disabled() => StopRoutine(endOfFrame);

    protected override void Destroyed()
    {
        if (Instance != this) return;
        listeners.Clear();
        Instance = null;
    }

    IEnumerator<Wait> FollowTarget()
    {
        while (true)
        {
            yield return Wait.EndOfFrame;
            EvaluateShift();
        }
    }

    // ---- moving the origin

    /// <summary>Puts the origin beside the first place of the session.</summary>
    public void InitializeOrigin(Vector3 worldPosition)
    {
        if (!References.HasBakedWorld) return;
        if (IsOriginInitialized)
        {
            GameLog.Warn($"[WorldOriginManager] InitializeOrigin called twice (worldPos={worldPosition}). Subsequent calls no-op; origin is seeded once per session.");
            return;
        }
        var old = Origin;
        IsOriginInitialized = true;
        currentCell = CellOf(worldPosition);
        if (EnableShifts) (originX, originZ) = (currentCell.X * (double)CellSize, currentCell.Z * (double)CellSize);
        GameLog.Info($"[WorldOriginManager] InitializeOrigin worldPos={worldPosition} cell={currentCell} originWorld=({originX},{originZ})");
        if (Origin == old) return;
        Dispatch(Origin - old);
        lastEvaluatedFrame = Clock.Frame;
    }

    /// <summary>Moves the origin at once. Whoever teleports the player calls this first, so that he arrives in the shifted scene.</summary>
    public void SnapOriginToWorldPosition(Vector3 worldPosition)
    {
        if (!References.HasBakedWorld) return;
        if (!IsOriginInitialized)
        {
            InitializeOrigin(worldPosition);
            return;
        }
        if (CellOf(worldPosition) == currentCell) return;
        ShiftTo(CellOf(worldPosition));
        lastEvaluatedFrame = Clock.Frame;
    }

    void EvaluateShift()
    {
        if (lastEvaluatedFrame == Clock.Frame) return;
        lastEvaluatedFrame = Clock.Frame;
        if (!IsOriginInitialized) return;
        bool switchedOn = EnableShifts && !hadShifts;
        hadShifts = EnableShifts;
        if (switchedOn && (originX != currentCell.X * (double)CellSize || originZ != currentCell.Z * (double)CellSize))
        {
            ShiftTo(currentCell);
            return;
        }
        if (!WorldTrackedTargetResolver.TryGetLocalGameplayTarget(out var target)) return;
        var cell = (Follow(currentCell.X, target.WorldPosition.X), Follow(currentCell.Z, target.WorldPosition.Z));
        if (cell != currentCell) ShiftTo(cell);
    }

    /// <summary>The cell along one axis; it changes only when the target has gone far enough into the next one.</summary>
    static int Follow(int current, float position)
    {
        int next = Maths.FloorToInt(position / CellSize);
        float into = position - next * CellSize;
        if (next > current) return into >= HysteresisMargin ? next : current;
        if (next < current) return into <= CellSize - HysteresisMargin ? next : current;
        return current;
    }

    void ShiftTo((int X, int Z) cell)
    {
        if (isDispatching)
        {
            GameLog.Error($"[WorldOriginManager] ShiftTo({cell}) reentered while a previous shift is still dispatching. A listener triggered another shift from inside OnWorldShifted — that is a contract violation. Dropping nested request.");
            return;
        }
        currentCell = cell;
        if (!EnableShifts)
        {
            (originX, originZ) = (0, 0);
            return;
        }
        double x = cell.X * (double)CellSize, z = cell.Z * (double)CellSize;
        var delta = new Vector3((float)(x - originX), 0, (float)(z - originZ));
        (originX, originZ) = (x, z);
        Dispatch(delta);
    }

    /// <summary>Everybody who listens now hears it once, whoever comes or goes meanwhile.</summary>
    void Dispatch(Vector3 delta)
    {
        listeners.RemoveAll(static listener => !Alive.IsAlive(listener));
        int count = listeners.Count;
        if (notified.Length < count) notified = new IWorldShiftListener[BitOperations.RoundUpToPowerOf2((uint)count)];
        listeners.CopyTo(notified);
        isDispatching = true;
        try
        {
            PhysicsWorld.Shift(delta, () =>
            {
                for (int i = 0; i < count; i++) Guard(notified[i].OnWorldShifted, delta);
            });
            if (AfterWorldShifted is { } after) Guard(after, delta);
        }
        finally
        {
            Array.Clear(notified);
            isDispatching = false;
        }
    }

    static void Guard(Action<Vector3> listener, Vector3 delta)
    {
        try
        {
            listener(delta);
        }
        catch (Exception fault)
        {
            Log.Error($"[WorldOriginManager] {fault}");
        }
    }
}
