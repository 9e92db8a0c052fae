using Kestrava.Engine;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Foundation.Utilities;

namespace Kestrava.Game.CarValues;

/// <summary>
/// Who hears of a change, and when. The writer's listeners hear it at once. Other peers hear once for each tick in which something changed, with all
/// its groups together; a listener reads the values again that it needs.
/// </summary>
public sealed partial class CarValuesManager
{
    public const ushort AERODYNAMICS_FLAG = 0x0001, TRANSMISSION_FLAG = 0x0002, ENGINE_FLAG = 0x0004, CHASSIS_FLAG = 0x0008, POWERTRAIN_FLAG = 0x0010;
    public const ushort RIM_FLAG = 0x0020, TIRE_FLAG = 0x0040, PAINT_FLAG = 0x0080, BODYKIT_FLAG = 0x0100, BRAKE_FLAG = 0x0200, SUSPENSION_FLAG = 0x0400;
    public const ushort SPOILER_FLAG = 0x0800, LICENSEPLATE_FLAG = 0x1000, PARTS_FLAG = 0x2000, LIGHTS_FLAG = 0x4000;
    public const ushort AllConsumerFlags = 0x7FFF;
    const ushort None = 0; // nobody needs to hear of it

    public const ushort DrivetrainFlags = TRANSMISSION_FLAG | ENGINE_FLAG | POWERTRAIN_FLAG;

    public event Action<CarValuesManager>? OnValuesChanged, OnDrivetrainChanged, OnMaintenanceChanged;
    public event Action<CarValuesManager>? OnAerodynamicsChanged, OnTransmissionChanged, OnEngineChanged, OnChassisChanged, OnPowertrainChanged;
    public event Action<CarValuesManager>? OnPaintChanged, OnRimChanged, OnTireChanged, OnBodyKitChanged, OnBrakeChanged, OnSuspensionChanged;
    public event Action<CarValuesManager>? OnSpoilerChanged, OnLicensePlateChanged, OnPartsChanged, OnLightsChanged;

    ushort pendingNetworkChangeFlags; // written here since the last tick that told the others
    ushort lastProcessedRemoteChangeSerial;
    bool emittedInitNotify; // this peer's listeners have heard of everything once

    /// <summary>At the state authority the groups that wait for the next tick, elsewhere those of the last news, in menus none.</summary>
    public ushort ChangeFlags
    {
        get => !IsNetworkedMode ? (ushort)0 : HasNetworkStateAuthority ? pendingNetworkChangeFlags : NetworkedChangeFlags;
        set
        {
            if (IsNetworkedMode && HasNetworkStateAuthority) pendingNetworkChangeFlags = value;
        }
    }

    // ---- at the writer

    bool isSilent; // a whole record is being read; its groups are told at the end
    ushort untoldFlags; // written since

    /// <summary>Returns the groups in which something has got another content.</summary>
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

    /// <summary>A value of these groups has got another content through its property.</summary>
    void HandleWrite(ushort flags)
    {
        if (isSilent) untoldFlags |= flags;
        if (isSilent || flags == None) return;
        if (IsNetworkedMode)
        {
            if (!HasNetworkStateAuthority) return; // the write won't stick
            Queue(flags);
        }
        NotifyChanges(flags);
    }

    /// <summary>Tells everybody about values that were written silently.</summary>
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
        if (isBetweenPackets) return; // they leave at every other tick, and each can tell of one change
        NetworkedChangeFlags = pendingNetworkChangeFlags;
        NetworkedChangeSerial++;
        pendingNetworkChangeFlags = 0;
        LogChangeFlags("Owner PUBLISH {0} flags=0x{1:X} serial={2}", NetworkedChangeFlags);
    }

    // ---- at the others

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
        heardFlags |= changes == 1 ? NetworkedChangeFlags : AllConsumerFlags; // after a hitch only the last ones are known
        TellHeard();
    }

    static readonly RateLimit news = new(3, seconds: 1); // of one player; other wheels and bumpers cost a part of a frame
    ushort heardFlags; // and not told yet
    bool isBetweenPackets;

    static CarValuesManager() => Statics.ResetWith(news.Clear);

    /// <summary>Whoever changes his car all the time is seen with the newest now and then.</summary>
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

    // ---- telling this peer's listeners

    public void NotifyChangesForAll() => NotifyChanges(AllConsumerFlags);

    void EmitInitNotifyOnce()
    {
        if (emittedInitNotify) return;
        (emittedInitNotify, lastProcessedRemoteChangeSerial) = (true, NetworkedChangeSerial);
        NotifyChangesForAll();
    }

    /// <summary>What is built on another value is told after it: the gearbox after the engine, the chassis after the wheels.</summary>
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
