using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.World;

/// <summary>
/// Keeps the scene's coordinates near zero, because floats are too coarse far away from it. A world position is a scene position plus
/// the origin, which always lies on a corner of a grid. When the player has gone far enough into another cell, the origin moves there at
/// the end of the frame, and every listener moves its stored positions back by the same amount, so nothing seems to move.
/// </summary>
[OnlyOne(Second.GoesAlone, "[WorldOriginManager] Multiple instances detected. Destroying duplicate on '{0}'.")]
public sealed partial class WorldOriginManager : Component
{
    public const float DefaultCellSize = 250;
    // share of a cell that the player must have entered before the origin moves, so that driving along a border does not shift it all the time
    const float MarginShare = 0.125f;

    static readonly List<IWorldShiftListener> s_pendingListeners = new(64); // subscribed before there was a manager

    readonly List<IWorldShiftListener> _listeners = new(64);
    IWorldShiftListener[] _dispatchScratch = new IWorldShiftListener[64];
    double _originWorldX_d, _originWorldZ_d;
    (int X, int Z) _currentCell;
    bool _isDispatching, _shiftsEnabledLastEvaluate;
    long _lastShiftEvaluatedFrame = -1;
    Routine? _endOfFrameCoroutine;

    /// <summary>If false, the player's cell is still tracked but the origin stays at zero.</summary>
    public bool EnableShifts = true;

    public static WorldOriginManager? Instance => Only<WorldOriginManager>.Living;
    public static float CellSize { get; private set; } = DefaultCellSize;
    public static float HysteresisMargin => CellSize * MarginShare;

    /// <summary>Raised once per shift, after all listeners have moved.</summary>
    public static event Action<Vector3>? AfterWorldShifted;

    public bool IsOriginInitialized { get; private set; }
    public bool ShiftsEnabled => EnableShifts;

    // ---- converting positions

    /// <summary>Zero without a manager; then world and scene positions are the same.</summary>
    public static Vector3 OriginWorld => Instance?.Origin ?? Vector3.Zero;
    public static (int X, int Z) CurrentCell => Instance?._currentCell ?? default;

    public static Vector3 LocalFromWorld(Vector3 worldPosition) => worldPosition - OriginWorld;
    public static Vector3 WorldFromLocal(Vector3 localPosition) => localPosition + OriginWorld;

    Vector3 Origin => new((float)_originWorldX_d, 0, (float)_originWorldZ_d);

    static (int X, int Z) CellOf(Vector3 world) => (Maths.FloorToInt(world.X / CellSize), Maths.FloorToInt(world.Z / CellSize));

    public static void SetRuntimeCellSize(float chunkSize) => CellSize = chunkSize >= 1 ? chunkSize : DefaultCellSize;

    public static void RefreshCellSizeFromReferences() =>
        SetRuntimeCellSize(References.ChunkStreamingManifest?.chunkSize ?? DefaultCellSize);

    // ---- listeners

    public static void Subscribe(IWorldShiftListener? listener)
    {
        if (!Alive.IsAlive(listener)) return;
        s_pendingListeners.RemoveAll(static waiting => !Alive.IsAlive(waiting));
        var list = Instance?._listeners ?? s_pendingListeners;
        if (!list.Contains(listener)) list.Add(listener);
    }

    public static void Unsubscribe(IWorldShiftListener listener)
    {
        Instance?._listeners.Remove(listener);
        s_pendingListeners.Remove(listener);
    }

    // ---- lifecycle

    protected override void Created()
    {
        RefreshCellSizeFromReferences();
        _shiftsEnabledLastEvaluate = EnableShifts;
        foreach (var listener in s_pendingListeners)
            if (!_listeners.Contains(listener)) _listeners.Add(listener);
        s_pendingListeners.Clear();
    }

    protected override void Enabled() => _endOfFrameCoroutine = StartRoutine(FollowTarget());
    protected override void Disabled() => StopRoutine(_endOfFrameCoroutine);

    protected override void Destroyed()
    {
        _listeners.Clear();
        PhysicsWorld.Shift(-Origin, static () => { }); // puts the physics back to a zero origin for the next world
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

    /// <summary>Sets the origin near the player's first position in the session.</summary>
    public void InitializeOrigin(Vector3 worldPosition)
    {
        if (!References.HasBakedWorld) return;
        if (IsOriginInitialized)
        {
            GameLog.Warn($"[WorldOriginManager] InitializeOrigin called twice (worldPos={worldPosition}). "
                + "Subsequent calls no-op; origin is seeded once per session.");
            return;
        }
        var old = Origin;
        IsOriginInitialized = true;
        _currentCell = CellOf(worldPosition);
        if (EnableShifts) (_originWorldX_d, _originWorldZ_d) = (_currentCell.X * (double)CellSize, _currentCell.Z * (double)CellSize);
        GameLog.Info($"[WorldOriginManager] InitializeOrigin worldPos={worldPosition} cell={_currentCell} originWorld=({_originWorldX_d},{_originWorldZ_d})");
        if (Origin == old) return;
        DispatchShift(Origin - old);
        _lastShiftEvaluatedFrame = Clock.Frame;
    }

    /// <summary>Moves the origin at once. Call it before teleporting the player, so that they arrive in the shifted scene.</summary>
    public void SnapOriginToWorldPosition(Vector3 worldPosition)
    {
        if (!References.HasBakedWorld) return;
        if (!IsOriginInitialized)
        {
            InitializeOrigin(worldPosition);
            return;
        }
        if (CellOf(worldPosition) == _currentCell) return;
        ShiftTo(CellOf(worldPosition));
        _lastShiftEvaluatedFrame = Clock.Frame;
    }

    void EvaluateShift()
    {
        if (_lastShiftEvaluatedFrame == Clock.Frame) return;
        _lastShiftEvaluatedFrame = Clock.Frame;
        if (!IsOriginInitialized) return;
        bool switchedOn = EnableShifts && !_shiftsEnabledLastEvaluate;
        _shiftsEnabledLastEvaluate = EnableShifts;
        if (switchedOn && (_originWorldX_d != _currentCell.X * (double)CellSize || _originWorldZ_d != _currentCell.Z * (double)CellSize))
        {
            ShiftTo(_currentCell);
            return;
        }
        if (!WorldTrackedTargetResolver.TryGetLocalGameplayTarget(out var target)) return;
        var cell = (Follow(_currentCell.X, target.WorldPosition.X), Follow(_currentCell.Z, target.WorldPosition.Z));
        if (cell != _currentCell) ShiftTo(cell);
    }

    /// <summary>The cell along one axis. It changes only when the target is past the margin.</summary>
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
        if (_isDispatching)
        {
            GameLog.Error($"[WorldOriginManager] ShiftTo({cell}) reentered while a previous shift is still dispatching. "
                + "A listener triggered another shift from inside OnWorldShifted — that is a contract violation. Dropping nested request.");
            return;
        }
        _currentCell = cell;
        if (!EnableShifts)
        {
            (_originWorldX_d, _originWorldZ_d) = (0, 0);
            return;
        }
        double x = cell.X * (double)CellSize, z = cell.Z * (double)CellSize;
        var delta = new Vector3((float)(x - _originWorldX_d), 0, (float)(z - _originWorldZ_d));
        (_originWorldX_d, _originWorldZ_d) = (x, z);
        DispatchShift(delta);
    }

    /// <summary>Notifies every current listener exactly once, even if listeners are added or removed meanwhile.</summary>
    void DispatchShift(Vector3 delta)
    {
        _listeners.RemoveAll(static listener => !Alive.IsAlive(listener));
        int count = _listeners.Count;
        if (_dispatchScratch.Length < count) _dispatchScratch = new IWorldShiftListener[BitOperations.RoundUpToPowerOf2((uint)count)];
        _listeners.CopyTo(_dispatchScratch);
        _isDispatching = true;
        try
        {
            PhysicsWorld.Shift(delta, () =>
            {
                for (int i = 0; i < count; i++) Guard(_dispatchScratch[i].OnWorldShifted, delta);
            });
            if (AfterWorldShifted is { } after) Guard(after, delta);
        }
        finally
        {
            Array.Clear(_dispatchScratch);
            _isDispatching = false;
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
            Log.Report(fault);
        }
    }
}
