namespace Kestrava.Game.CarValues;

/// <summary>The car's own gear ratios, and the peaks of its engine.</summary>
public sealed partial class CarValuesManager
{
    public const int MaxCustomGearRatios = 10;

    float[]? gearRatios;

    /// <summary>
    /// First gear first, all above 0; null for an electric car. Available on other peers even before their first notification about the gearbox.
    /// </summary>
    public float[]? CustomGearRatios
    {
        get
        {
            if (gearRatios is null && IsNetworkedMode) PullCustomGearRatiosFromNetwork();
            return gearRatios;
        }
    }

    public float LeadingDriveGear => gearRatios is { } ratios ? ratios[0] : NetworkedCustomGearRatios[0];

    /// <summary>Ratios without a usable first gear are ignored.</summary>
    public void ApplyCustomGearRatios(float[]? ratios)
    {
        if (!CarDriveReady.HasLeadingDriveGears(ratios)) return;
        CacheCustomGearRatios(ratios);
        if (!IsNetworkedMode || !HasNetworkStateAuthority) return;
        bool differs = false;
        for (int i = 0; i < MaxCustomGearRatios; i++)
        {
            float wanted = i < ratios.Length ? ratios[i] : 0;
            differs |= NetworkedCustomGearRatios[i] != wanted;
            NetworkedCustomGearRatios[i] = wanted;
        }
        if (!differs) return;
        pendingNetworkChangeFlags |= TRANSMISSION_FLAG;
        if (isSilent) untoldFlags |= TRANSMISSION_FLAG;
    }

    void PullCustomGearRatiosFromNetwork()
    {
        Span<float> ratios = stackalloc float[MaxCustomGearRatios];
        for (int i = 0; i < MaxCustomGearRatios; i++) ratios[i] = NetworkedCustomGearRatios[i];
        CacheCustomGearRatios(ratios);
    }

    /// <summary>Keeps the ratios up to the first unusable one. The array is reused as long as the number of gears stays the same.</summary>
    void CacheCustomGearRatios(ReadOnlySpan<float> ratios)
    {
        int count = 0;
        while (count < Math.Min(ratios.Length, MaxCustomGearRatios) && CarDriveReady.IsUsable(ratios[count])) count++;
        if (count == 0) gearRatios = null;
        else if (gearRatios?.Length != count) gearRatios = ratios[..count].ToArray();
        else ratios[..count].CopyTo(gearRatios);
    }

    // ---- the model's peaks; every peer reads them from the catalogue

    public float PeakTorqueNm { get; private set; }
    public float PeakTorqueRpm { get; private set; }
    public float PeakPowerHp { get; private set; }
    public float PeakPowerRpm { get; private set; }
}
