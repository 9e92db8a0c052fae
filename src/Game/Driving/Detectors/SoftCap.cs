namespace Kestrava.Game.Driving.Detectors;

/// <summary>More of the same is worth less.</summary>
static class SoftCap
{
    /// <summary>What lies beyond the cap counts with its own weight; a cap of 0 or less is none.</summary>
    public static float Apply(float amount, float cap, float weightBeyond) =>
        amount <= 0 ? 0 : cap <= 0 || amount <= cap ? amount : cap + (amount - cap) * weightBeyond;
}
