using Kestrava.Engine;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Foundation.Utilities;

namespace Kestrava.Game.CarValues;

/// <summary>
/// Notifies listeners of changes: on the peer that writes a value at once, on other peers once per packet, with all changed groups together. Listeners then
/// read the values that they need again.
/// </summary>
public sealed partial class CarValuesManager
{
    public const ushort AERODYNAMICS_FLAG = 0x0001, TRANSMISSION_FLAG = 0x0002, ENGINE_FLAG = 0x0004, CHASSIS_FLAG = 0x0008, POWERTRAIN_FLAG = 0x0010;
    public const ushort RIM_FLAG = 0x0020, TIRE_FLAG = 0x0040, PAINT_FLAG = 0x0080, BODYKIT_FLAG = 0x0100, BRAKE_FLAG = 0x0200, SUSPENSION_FLAG = 0x0400;
    public const ushort SPOILER_FLAG = 0x0800, LICENSEPLATE_FLAG = 0x1000, PARTS_FLAG = 0x2000, LIGHTS_FLAG = 0x4000;
    public const ushort AllConsumerFlags = 0x7FFF;
    const ushort None = 0; // no listeners to notify

    public const ushort DrivetrainFlags = TRANSMISSION_FLAG | ENGINE_FLAG | POWERTRAIN_FLAG;

    public event Action<CarValuesManager>? OnValuesChanged, OnDrivetrainChanged, OnMaintenanceChanged;
    public event Action<CarValuesManager>? OnAerodynamicsChanged, OnTransmissionChanged, OnEngineChanged, OnChassisChanged, OnPowertrainChanged;
    public event Action<CarValuesManager>? OnPaintChanged, OnRimChanged, OnTireChanged, OnBodyKitChanged, OnBrakeChanged, OnSuspensionChanged;
    public event Action<CarValuesManager>? OnSpoilerChanged, OnLicensePlateChanged, OnPartsChanged, OnLightsChanged;

    ushort pendingNetworkChangeFlags; // groups that changed here and are not published to the other peers yet
    ushort lastProcessedRemoteChangeSerial;
    bool emittedInitNotify; // this peer's listeners have had their first notification, which covers everything

    /// <summary>With state authority, the groups that wait to be published; on other peers those received last; in menus none.</summary>
    public ushort ChangeFlags
    {
        get => !IsNetworkedMode ? (ushort)0 : HasNetworkStateAuthority ? pendingNetworkChangeFlags : NetworkedChangeFlags;
        set
        {
            if (IsNetworkedMode && HasNetworkStateAuthority) pendingNetworkChangeFlags = value;
        }
    }

    // ---- on the peer that writes

    bool isSilent; // a whole record is being applied; its groups are notified at the end
    ushort untoldFlags; // groups that changed meanwhile

    /// <summary>Runs <paramref name="write"/> without notifying anyone. Returns the groups in which something has changed.</summary>
    ushort Silently(Action write)
    {
        var (wasSilent, before) = (isSilent, untoldFlags);
        (isSilent, untoldFlags) = (true, 0);
        try { write(); }
        finally { isSilent = wasSilent; }
        ushort written = untoldFlags;
        untoldFlags |= before;
        return written;
    }

    /// <summary>Called when a value of these groups has been changed through its property.</summary>
    void HandleWrite(ushort flags)
    {
        if (isSilent) untoldFlags |= flags;
        if (isSilent || flags == None) return;
        if (IsNetworkedMode)
        {
            if (!HasNetworkStateAuthority) return; // the state authority will overwrite the value
            Queue(flags);
        }
        NotifyChanges(flags);
    }

    /// <summary>Notifies all listeners, here and on other peers, of values that were written silently.</summary>
    public void PublishChanges(ushort flags)
    {
        if (flags == 0) return;
        if (IsNetworkedMode && HasNetworkStateAuthority) Queue(flags);
        NotifyChanges(flags);
    }

    void Queue(ushort flags)
    {
        pendingNetworkChangeFlags |= flags;
        LogChangeFlags("Owner PENDING {0} flag=0x{1:X}", flags);
    }

    protected override void NetworkTick()
    {
        TellHeard();
        if (!IsNetworkedMode || !HasNetworkStateAuthority || pendingNetworkChangeFlags == 0) return;
        isBetweenPackets = !isBetweenPackets;
        if (isBetweenPackets) return; // packets are sent at every other tick, and each can carry only one change
        NetworkedChangeFlags = pendingNetworkChangeFlags;
        NetworkedChangeSerial++;
        pendingNetworkChangeFlags = 0;
        LogChangeFlags("Owner PUBLISH {0} flags=0x{1:X} serial={2}", NetworkedChangeFlags);
    }

    // ---- on the other peers

    void HearChangeSerial()
    {
        if (IsOwner || NetworkedChangeFlags == 0 || !IsFitForRemoteNotify) return;
        int changes = (ushort)(NetworkedChangeSerial - lastProcessedRemoteChangeSerial);
        if (changes == 0)
        {
            LogChangeFlags("Remote DUPLICATE IGNORED {0} flags=0x{1:X} serial={2}", NetworkedChangeFlags);
            return;
        }
        lastProcessedRemoteChangeSerial = NetworkedChangeSerial;
        LogChangeFlags("Remote RECEIVED {0} flags=0x{1:X} serial={2}", NetworkedChangeFlags);
        heardFlags |= changes == 1 ? NetworkedChangeFlags : AllConsumerFlags; // if some were missed, only the groups of the last one are known
        TellHeard();
    }

    static readonly RateLimit news = new(3, seconds: 1); // per player; changing wheels or bumpers takes up part of a frame
    ushort heardFlags; // received, but listeners are not notified yet
    bool isBetweenPackets;

    static CarValuesManager() => Statics.ResetWith(news.Clear);

    /// <summary>If a player changes their car all the time, listeners are only notified now and then, with the latest values.</summary>
    void TellHeard()
    {
        if (heardFlags == 0 || !news.Allows(NetworkedObject.StateAuthority)) return;
        ushort flags = heardFlags;
        heardFlags = 0;
        NotifyChanges(flags);
    }

    void HearInitialized()
    {
        if (!IsOwner && IsFitForRemoteNotify) EmitInitNotifyOnce();
    }

    bool IsFitForRemoteNotify => NetworkedIsInitialized == 1 && IsLiveDriveReady;

    void HearFuelType()
    {
        if (HasNetworkStateAuthority || !IsReadyForConsumers) return;
        heardFlags |= ENGINE_FLAG;
        TellHeard();
    }

    void HearGrime()
    {
        if (!HasNetworkStateAuthority && NetworkedIsInitialized == 1) OnMaintenanceChanged?.Invoke(this);
    }

    void HearNitro()
    {
        if (!HasNetworkStateAuthority) Hub.nitroSystem.NotifyNitroChanged(NitroActive);
    }

    void HearVinylTexture()
    {
        TryGetVisualManagers(out var vinyls, out _);
        if (vinyls != null) vinyls.OnNetworkedVinylIdChanged(VinylTextureId);
    }

    void HearWindowVinylTexture()
    {
        TryGetVisualManagers(out var vinyls, out _);
        if (vinyls != null) vinyls.OnNetworkedWindowVinylIdChanged(WindowVinylTextureId);
    }

    void HearLicensePlateVinylTexture()
    {
        TryGetVisualManagers(out _, out var plates);
        if (plates != null) plates.OnNetworkedLicensePlateVinylIdChanged(LicensePlateVinylTextureId);
    }

    // ---- notifying this peer's listeners

    public void NotifyChangesForAll() => NotifyChanges(AllConsumerFlags);

    void EmitInitNotifyOnce()
    {
        if (emittedInitNotify) return;
        (emittedInitNotify, lastProcessedRemoteChangeSerial) = (true, NetworkedChangeSerial);
        NotifyChangesForAll();
    }

    /// <summary>The order of notification. Groups come after those that they depend on: the gearbox after the engine, the chassis after the wheels.</summary>
    static readonly (ushort Groups, Func<CarValuesManager, Action<CarValuesManager>?> Listeners)[] toldInOrder =
    [
        (AERODYNAMICS_FLAG, static car => car.OnAerodynamicsChanged),
        (ENGINE_FLAG, static car => car.OnEngineChanged),
        (TRANSMISSION_FLAG, static car => car.OnTransmissionChanged),
        (RIM_FLAG, static car => car.OnRimChanged),
        (TIRE_FLAG, static car => car.OnTireChanged),
        (PAINT_FLAG, static car => car.OnPaintChanged),
        (BODYKIT_FLAG, static car => car.OnBodyKitChanged),
        (BRAKE_FLAG, static car => car.OnBrakeChanged),
        (CHASSIS_FLAG, static car => car.OnChassisChanged),
        (POWERTRAIN_FLAG, static car => car.OnPowertrainChanged),
        (DrivetrainFlags, static car => car.OnDrivetrainChanged),
        (SUSPENSION_FLAG, static car => car.OnSuspensionChanged),
        (SPOILER_FLAG, static car => car.OnSpoilerChanged),
        (LICENSEPLATE_FLAG, static car => car.OnLicensePlateChanged),
        (PARTS_FLAG, static car => car.OnPartsChanged),
        (LIGHTS_FLAG, static car => car.OnLightsChanged),
    ];

    public void NotifyChanges(ushort flags)
    {
        if (flags == 0) return;
        OnValuesChanged?.Invoke(this);
        foreach (var (groups, listeners) in toldInOrder)
        {
            if ((flags & groups) == 0) continue;
            if (groups == TRANSMISSION_FLAG && IsNetworkedMode) PullCustomGearRatiosFromNetwork();
            listeners(this)?.Invoke(this);
        }
        TellFollowers(flags);
    }
}
