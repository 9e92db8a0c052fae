using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Driving;

/// <summary>The dirt on a car. Where the car is simulated it runs ahead of the published amount, which moves in steps.</summary>
public sealed class GrimeAccumulation : Component
{
    [Needed] public CarManager carManager = null!;
    [Needed] public CarValuesManager carValuesManager = null!;

    byte? runtimeGrimeAmount;

    bool HasAuthorityState => carManager.HasRuntimeStateAuthority;

    public void SetGrimeAmountAuthority(byte amount)
    {
        runtimeGrimeAmount = amount;
        carValuesManager.GrimeAmountByte = amount;
    }

    public void FlushRuntimeGrimeToValues()
    {
        if (runtimeGrimeAmount is { } amount && HasAuthorityState) carValuesManager.GrimeAmountByte = amount;
    }

    public byte GetCurrentGrimeAmountForSave() =>
        runtimeGrimeAmount is { } amount && HasAuthorityState ? amount : carValuesManager.GrimeAmountByte;
}
