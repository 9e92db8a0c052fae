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

/// <summary>Everything echoes while the player's car is in a tunnel, and a little between houses.</summary>
public sealed class TunnelEcho : Component
{
    const float LooksEvery = 0.5f, StreetTransitionTime = 1.2f; // s
    const float EarHeight = 2.2f, WidestStreet = 16; // metres: over hedges and parked cars, and from the car to the houses

    [Needed] public CarManager carManager = null!;
    [Needed] public CarContactDetector contactDetector = null!;

    public Snapshot? outsideSnapshot, streetSnapshot, tunnelSnapshot;
    public float snapshotTransitionTime = 0.3f; // s
    public string tunnelTag = "Tunnel";

    readonly HashSet<Collider> tunnels = []; // around the car; one may have several, and they overlap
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

    /// <summary>Where a car stands alone the land goes, and its tunnels without a goodbye.</summary>
    bool IsInTunnel
    {
        get
        {
            tunnels.RemoveWhere(static tunnel => tunnel == null || !tunnel.IsActiveAndEnabled);
            return tunnels.Count > 0;
        }
    }

    Snapshot? OpenAir => _isBetweenWalls ? streetSnapshot : outsideSnapshot;

    /// <summary>One gap between two houses does not end a street: on each side two rays look for it, one ahead and one back.</summary>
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

    /// <summary>Who gets into a car in a tunnel hears the tunnel. Who leaves one there takes no echo along.</summary>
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
