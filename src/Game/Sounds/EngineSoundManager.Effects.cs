/*
 * Decides when the exhaust pops: on the road the synthesiser's crackle is sent to the other peers,
 * in the showroom letting go of the gas triggers it locally. Both share one cooldown.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Input;

namespace Kestrava.Game.Sounds;

/// <summary>Exhaust pops, on the road and in the showroom.</summary>
public sealed partial class EngineSoundManager
{
    void HandleMufflerCracklePlayed()
    {
        // Crackles can follow each other closely, so at most one message goes out per 0.2 s.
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
        // With an idle of 800 rpm, the volume is 0.35 at 800, 0.675 at 1200 and full at 1600.
        _presence = values == null ? 1 : Maths.Lerp(RestingPresence, 1, rpm / MathF.Max(values.IdleRPM, 1) - 1);
        ApplyEngineVolume();
        Write(rpm, 0, gas, gearbox != null ? gearbox.currentGear : 0, gearbox != null && gearbox.IsShifting);
    }

    /// <summary>Releasing the gas at high revs makes the exhaust pop, half of the time.</summary>
    public void TryPlayMenuExhaustPop(float rpm, float gas)
    {
        // Compares with the last call's rpm, as the revs may already have dropped in the frame of
        // the release.
        bool letsGo = gas <= GAS_THRESHOLD && _menuPrevGas > GAS_THRESHOLD && _menuPrevRpm >= MENU_EXHAUST_POP_MIN_RPM;
        (_menuPrevGas, _menuPrevRpm) = (gas, rpm);
        if (!letsGo || Clock.Time - _lastExhaustPopRpcTime < ExhaustPopRpcCooldown) return;
        // The cooldown starts before the dice are thrown, so a release without a pop uses it up
        // too.
        _lastExhaustPopRpcTime = Clock.Time;
        if (Random.Shared.NextSingle() < MENU_EXHAUST_POP_CHANCE) carManager!.PlayExhaustPopLocal();
    }
}
