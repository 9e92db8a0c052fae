using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>What the player did for a reward, so that the screen can say so.</summary>
public enum RewardHudEventType { Default, PropImpact, Drift, Jump }

/// <summary>Money and experience for something the player did.</summary>
public readonly record struct Reward
{
    public readonly int cash, gold, gem, xp;
    public readonly bool useCustomXp; // the experience is not worked out from the money

    public Reward(int cash, int gold, int gem, int xp)
    {
        (this.cash, this.gold, this.gem, this.xp) = (Math.Max(cash, 0), Math.Max(gold, 0), Math.Max(gem, 0), Math.Max(xp, 0));
        useCustomXp = true;
    }

    public bool IsEmpty => cash <= 0 && gold <= 0 && gem <= 0 && xp < 1;

    /// <summary>The player has received something, for this.</summary>
    public static event Action<Reward, RewardHudEventType>? OnApplied;

    public void Apply(RewardHudEventType hudEvent)
    {
        if (IsEmpty || UserDetails.Instance is not { } details) return;
        var progress = details.Progress;
        progress.Cash = Add(progress.Cash, cash);
        progress.Gold = Add(progress.Gold, gold);
        progress.Gem = Add(progress.Gem, gem);
        progress.Xp = Add(progress.Xp, xp);
        UserDetailsJsonHandler.SaveUserDetails(details);
        OnApplied?.Invoke(this, hudEvent);
    }

    static int Add(int had, int more) => (int)Math.Min((long)had + more, int.MaxValue);
}
