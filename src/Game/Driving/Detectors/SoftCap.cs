namespace Kestrava.Game.Driving.Detectors;

/// <summary>Diminishing returns for rewards.</summary>
static class SoftCap
{
    /// <summary>The part of the amount above the cap is multiplied by <paramref name="weightBeyond"/>. A cap of 0 or less means no cap.</summary>
    public static float Apply(float amount, float cap, float weightBeyond) =>
        amount <= 0 ? 0 : cap <= 0 || amount <= cap ? amount : cap + (amount - cap) * weightBeyond;
}
