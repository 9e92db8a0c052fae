using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Sounds;

/// <summary>Adds an echo to all sounds while the player's car is in a tunnel, and a slight one between houses.</summary>
public sealed class TunnelEcho : Component
{
    const float LooksEvery = 0.5f, StreetTransitionTime = 1.2f; // s
    const float EarHeight = 2.2f, WidestStreet = 16; // metres: above hedges and parked cars; from the car to the houses

    [Needed] public CarManager carManager = null!;
    [Needed] public CarContactDetector contactDetector = null!;

    public Snapshot? outsideSnapshot, streetSnapshot, tunnelSnapshot;
    public float snapshotTransitionTime = 0.3f; // s
    public string tunnelTag = "Tunnel";

    readonly HashSet<Collider> tunnels = []; // triggers around the car; a tunnel may have several that overlap
    bool _isCurrentVehicle, _isBetweenWalls;
    double _looksNext;

    protected override void Started()
    {
        _isCurrentVehicle = CarSoundManager.IsCurrentVehicle(carManager);
        contactDetector.OnTriggerDetected += OnTriggerDetected;
        contactDetector.OnTriggerExited += OnTriggerExited;
        References.OnCurrentVehicleChanged += OnCurrentVehicleChanged;
    }

    protected override void Destroyed()
    {
        contactDetector.OnTriggerDetected -= OnTriggerDetected;
        contactDetector.OnTriggerExited -= OnTriggerExited;
        References.OnCurrentVehicleChanged -= OnCurrentVehicleChanged;
        if (_isCurrentVehicle && (IsInTunnel || _isBetweenWalls)) BlendTo(outsideSnapshot);
    }

    protected override void Frame()
    {
        if (!_isCurrentVehicle || IsInTunnel || Clock.Time < _looksNext) return;
        _looksNext = Clock.Time + LooksEvery;
        bool isBetweenWalls = HasWall(-1) && HasWall(1);
        if (isBetweenWalls == _isBetweenWalls) return;
        _isBetweenWalls = isBetweenWalls;
        BlendTo(OpenAir, StreetTransitionTime);
    }

    /// <summary>Tunnels may be unloaded together with the land around a parked car, without an exit event.</summary>
    bool IsInTunnel
    {
        get
        {
            tunnels.RemoveWhere(static tunnel => tunnel == null || !tunnel.IsActiveAndEnabled);
            return tunnels.Count > 0;
        }
    }

    Snapshot? OpenAir => _isBetweenWalls ? streetSnapshot : outsideSnapshot;

    /// <summary>Two rays on each side, one slightly ahead and one slightly back, so that a gap between two houses does not end a street.</summary>
    bool HasWall(int side)
    {
        var ears = Transform.Position + Vector3.UnitY * EarHeight;
        var across = Transform.Right * side;
        return Sees(across + 0.4f * Transform.Forward) || Sees(across - 0.4f * Transform.Forward);
        bool Sees(Vector3 way) => PhysicsWorld.Raycast(ears, Vector3.Normalize(way with { Y = 0 }), WidestStreet, out var wall, 1 << Layers.Default)
            && wall.Surface != (byte)Surface.Bark && MathF.Abs(wall.Normal.Y) < 0.5f;
    }

    void OnTriggerDetected(Collider other)
    {
        if (other.Object.Tag != tunnelTag) return;
        bool wasInTunnel = IsInTunnel;
        tunnels.Add(other);
        if (!wasInTunnel && _isCurrentVehicle) BlendTo(tunnelSnapshot);
    }

    void OnTriggerExited(Collider other)
    {
        if (tunnels.Remove(other) && !IsInTunnel && _isCurrentVehicle) BlendTo(OpenAir);
    }

    /// <summary>A player who gets into a car in a tunnel hears the echo; one who gets out there does not keep it.</summary>
    void OnCurrentVehicleChanged(VehicleManager? vehicle)
    {
        bool was = _isCurrentVehicle;
        _isCurrentVehicle = CarSoundManager.IsCurrentVehicle(carManager);
        if (_isCurrentVehicle == was) return;
        if (!_isCurrentVehicle && _isBetweenWalls)
        {
            _isBetweenWalls = false;
            BlendTo(outsideSnapshot, StreetTransitionTime);
        }
        if (!IsInTunnel) return;
        if (_isCurrentVehicle) BlendTo(tunnelSnapshot);
        else if (vehicle == null) BlendTo(outsideSnapshot);
    }

    void BlendTo(Snapshot? snapshot) => BlendTo(snapshot, snapshotTransitionTime);

    static void BlendTo(Snapshot? snapshot, float seconds)
    {
        if (snapshot is not null) Audio.Mixer.BlendTo(snapshot, seconds);
    }
}
