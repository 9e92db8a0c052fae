using System.Numerics;

namespace Kestrava.Game.Navigation.Following;

/// <summary>Where a car beside the road has to go first.</summary>
public readonly record struct RouteApproachView(bool isApproaching, Vector3 worldPosition);

/// <summary>What is still possible at the intersection that the car is in.</summary>
public readonly record struct RouteIntersectionView(int intersectionId, int ingressPort, uint survivorMask, int plannedIndex)
{
    /// <summary>−1 unless only one maneuver is left.</summary>
    public readonly int soleSurvivorIndex = CountBits(survivorMask) == 1 ? FirstSurvivor(survivorMask) : -1;

    public int SurvivorCount => CountBits(survivorMask);
    public bool Survives(int index) => index is >= 0 and < 32 && (survivorMask >> index & 1) != 0;

    public static int CountBits(uint mask) => BitOperations.PopCount(mask);
    public static int FirstSurvivor(uint mask) => mask == 0 ? -1 : BitOperations.TrailingZeroCount(mask);
}
