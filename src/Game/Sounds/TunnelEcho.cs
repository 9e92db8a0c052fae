using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Sound;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Sounds;

/// <summary>Everything echoes while the player's car is in a tunnel.</summary>
public sealed class TunnelEcho : Component
{
    [Needed] public CarManager carManager = null!;
    [Needed] public CarContactDetector contactDetector = null!;

    public Snapshot? outsideSnapshot, tunnelSnapshot;
    public float snapshotTransitionTime = 0.3f; // s
    public string tunnelTag = "Tunnel";

    int _tunnelTriggerCount; // a tunnel may have several, and they overlap
    bool _isCurrentVehicle;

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
        if (_isCurrentVehicle && _tunnelTriggerCount > 0) BlendTo(outsideSnapshot);
    }

    void OnTriggerDetected(Collider other)
    {
        if (other.Object.Tag == tunnelTag && ++_tunnelTriggerCount == 1 && _isCurrentVehicle) BlendTo(tunnelSnapshot);
    }

    void OnTriggerExited(Collider other)
    {
        if (other.Object.Tag == tunnelTag && --_tunnelTriggerCount == 0 && _isCurrentVehicle) BlendTo(outsideSnapshot);
    }

    /// <summary>Who gets into a car in a tunnel hears the tunnel. Who leaves one there takes no echo along.</summary>
    void OnCurrentVehicleChanged(VehicleManager? vehicle)
    {
        bool was = _isCurrentVehicle;
        _isCurrentVehicle = CarSoundManager.IsCurrentVehicle(carManager);
        if (_isCurrentVehicle == was || _tunnelTriggerCount == 0) return;
        if (_isCurrentVehicle) BlendTo(tunnelSnapshot);
        else if (vehicle == null) BlendTo(outsideSnapshot);
    }

    void BlendTo(Snapshot? snapshot)
    {
        if (snapshot is not null) Audio.Mixer.BlendTo(snapshot, snapshotTransitionTime);
    }
}
