/*
 * Holds the fixed table of challenges with their descriptions and prizes, and the pool from which
 * RoomFlash draws the next one. Get looks an objective up, and TryGetReward picks the prize for a
 * place from what Get returns. Nothing here changes after it is set up, so calls need no order.
 */
using Kestrava.Game.Economy;
using static Kestrava.Game.Roadside.Challenge.RoomFlash;

namespace Kestrava.Game.Roadside.Challenge;

/// <summary>What a round can be about, and what its first three win. No prize brings experience.</summary>
public static class RoomFlashObjectives
{
    public readonly record struct Info(string Description, Reward First, Reward Second, Reward Third);

    /// <summary>
    /// Pool is filled from the enum and not from this table, so an objective added to the enum
    /// needs an entry here too. Without one it can still be drawn, but has no description or
    /// prizes.
    /// </summary>
    static readonly Dictionary<FlashObjective, Info> Table = new()
    {
        [FlashObjective.TopSpeed] = new("Reach the highest top speed!", Gem(5), Gold(12), Cash(2000)),
        [FlashObjective.CarDamage] = new("Rack up the most crash damage!", Gem(5), Gold(10), Cash(1500)),
        [FlashObjective.BreakProps] = new("Smash the most objects!", Gold(15), Gold(8), Cash(1500)),
        [FlashObjective.Drift] = new("Hold the longest non-stop drift!", Gem(6), Gem(3), Gold(8)),
        [FlashObjective.Jump] = new("Land the longest single jump!", Gem(5), Gold(10), Cash(2000)),
        [FlashObjective.Airtime] = new("Stay airborne the longest!", Gold(15), Gold(8), Cash(1500)),
        [FlashObjective.SpeedTrap] = new("Hit the most speed traps!", Gem(4), Gold(10), Cash(2000)),
        [FlashObjective.NoDamageDistance] = new("Drive the farthest without crashing!", Gem(5), Gold(10), Cash(1500)),
        [FlashObjective.NoBrakeDistance] = new("Go the farthest at high speed without braking!", Gem(5), Gold(12), Cash(2000)),
        [FlashObjective.ReverseDistance] = new("Drive the farthest in reverse!", Gold(12), Gold(6), Cash(1000)),
        [FlashObjective.DriftCombo] = new("Score the highest drift combo!", Gem(6), Gem(3), Gold(10)),
        [FlashObjective.Flips] = new("Pull off the most flips!", Gold(12), Gold(6), Cash(1500)),
        [FlashObjective.ConstantSpeed] = new("Hold a steady speed the longest!", Gold(12), Gold(6), Cash(1000)),
        [FlashObjective.Spins] = new("Pull off the most 360° spins!", Gem(5), Gold(10), Cash(2000)),
    };

    /// <summary>Every objective has the same chance.</summary>
    public static readonly FlashObjective[] Pool = Enum.GetValues<FlashObjective>();

    static Reward Cash(int amount) => new(amount, 0, 0, 0);
    static Reward Gold(int amount) => new(0, amount, 0, 0);
    static Reward Gem(int amount) => new(0, 0, amount, 0);

    /// <summary>
    /// An objective without an entry gives a default Info, whose Description is null despite its
    /// type.
    /// </summary>
    public static Info Get(FlashObjective objective) => Table.GetValueOrDefault(objective);

    public static bool TryGetReward(FlashObjective objective, int placement, out Reward reward)
    {
        var info = Get(objective);
        // Places count from 1, unlike the winners' index in RoomFlash, which starts at 0. For
        // Drift, place 2 gives Gem(3); place 0 or 4 gives the default reward.
        reward = placement switch { 1 => info.First, 2 => info.Second, 3 => info.Third, _ => default };
        return !reward.IsEmpty;
    }
}
