using Kestrava.Engine.Physics;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving.Sounds;

/// <summary>What the engine's sound does to others: flames, and the echo of a tunnel.</summary>
public sealed partial class EngineSoundManager
{
    int _tunnelTriggerCount; // several may overlap

    // ---- flames

    void HandleMufflerCracklePlayed()
    {
        if (_isMenu || !carManager!.HasRuntimeStateAuthority || Clock.Time - _lastExhaustPopRpcTime < ExhaustPopRpcCooldown) return;
        _lastExhaustPopRpcTime = Clock.Time;
        carManager.RPC_PlayExhaustPop();
    }

    void FollowShowroom()
    {
        var values = carManager!.carValuesManager;
        float rpm = useExternalMenuControl ? externalMenuRPM : values == null ? 0 : values.IdleRPM;
        float gas = useExternalMenuControl ? externalMenuGas : InputManager.GasInput;
        var gearbox = carManager.transmission;
        TryPlayMenuExhaustPop(rpm, gas);
        Write(rpm, 0, gas, gearbox != null ? gearbox.currentGear : 0, gearbox != null && gearbox.IsShifting);
    }

    /// <summary>Letting go of a revving engine makes it pop, every other time.</summary>
    public void TryPlayMenuExhaustPop(float rpm, float gas)
    {
        bool letsGo = gas <= GAS_THRESHOLD && _menuPrevGas > GAS_THRESHOLD && _menuPrevRpm >= MENU_EXHAUST_POP_MIN_RPM;
        (_menuPrevGas, _menuPrevRpm) = (gas, rpm);
        if (!letsGo || Clock.Time - _lastExhaustPopRpcTime < ExhaustPopRpcCooldown) return;
        _lastExhaustPopRpcTime = Clock.Time;
        if (Random.Shared.NextSingle() < MENU_EXHAUST_POP_CHANCE) carManager!.PlayExhaustPopLocal();
    }

    // ---- tunnels

    void OnTriggerDetected(Collider other)
    {
        if (other.Object.Tag == tunnelTag && ++_tunnelTriggerCount == 1) BlendForTunnel();
    }

    void OnTriggerExited(Collider other)
    {
        if (other.Object.Tag != tunnelTag) return;
        _tunnelTriggerCount = Math.Max(_tunnelTriggerCount - 1, 0);
        if (_tunnelTriggerCount == 0) BlendForTunnel();
    }

    /// <summary>The player hears the place where his own car is. A car that he leaves in a tunnel takes the echo with it.</summary>
    void BlendForTunnel()
    {
        if (outsideSnapshot is null || tunnelSnapshot is null) return;
        if (_isCurrentVehicle) Audio.Mixer.BlendTo(_tunnelTriggerCount > 0 ? tunnelSnapshot : outsideSnapshot, snapshotTransitionTime);
        else if (_tunnelTriggerCount > 0 && References.CurrentVehicle.VehicleManager == null) Audio.Mixer.BlendTo(outsideSnapshot, snapshotTransitionTime);
    }

    public void TestApplyOutside()
    {
        if (outsideSnapshot is not null) Audio.Mixer.BlendTo(outsideSnapshot, snapshotTransitionTime);
    }

    public void TestApplyTunnel()
    {
        if (tunnelSnapshot is not null) Audio.Mixer.BlendTo(tunnelSnapshot, snapshotTransitionTime);
    }
}
