using Kestrava.Engine.Interface;
using Kestrava.Game.Backend;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Saves;
using Kestrava.Game.Tests.Saves;

namespace Kestrava.Game.Tests.Events;

/// <summary>What happens to a player's stake when the room is lost, or the game is killed.</summary>
public sealed class StakeTests : SaveFolder
{
    [Theory]
    [InlineData(false, 3000)] // still in the lobby
    [InlineData(true, 0)]
    public void A_stake_is_refunded_after_a_crash_only_if_the_race_had_not_started(bool hasBegun, int cash)
    {
        StartWithAccount();
        CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, CurrencyManager.Cash - 3000, queueServerDelta: false);
        var stake = new RaceStake { Pot = "pot" };
        _ = stake.TryPay(3000);
        stake.Follow(3000, isClosed: hasBegun);
        Assert.True(UserDetailsJsonHandler.SaveUserDetailsSync(UserDetails.Instance!));
        for (int start = 0; start < 2; start++) // it is returned only once
        {
            StartWithAccount();
            Step();
            Assert.Equal(cash, CurrencyManager.Cash);
            Assert.Empty(UserDetails.Instance!.OpenStakes);
            Assert.True(UserDetailsJsonHandler.SaveUserDetailsSync(UserDetails.Instance));
        }
    }

    [Theory]
    [InlineData(300, 300, 0, false, false)] // too little, though all of it is earned
    [InlineData(1000, 200, 0, true, true)]
    [InlineData(1000, 900, 0, true, false)]
    [InlineData(2000, 1000, 500, true, true)] // some of it is being sent to a friend
    public void Players_who_cannot_enter_a_pot_race_are_offered_the_free_race(
        int cash, int earned, int sent, bool canPay, bool isUnearned)
    {
        StartWithAccount();
        UserDetails.Instance!.Account.UserId = "me";
        UserDetails.Instance.Books["me"] = new() { Told = Balances.Of(CurrencyType.Cash, cash), FreeCash = earned };
        CurrencyManager.Cash = cash;
        if (sent > 0) Ledger.SetAside("sent", Balances.Of(CurrencyType.Cash, -sent));
        var entrance = new OnlineRaceEventManager.EntranceState(true, false, 0, 8, EntryFee: 750, false, default, null);
        Assert.Equal((canPay, isUnearned), (entrance.CanPayFee, entrance.IsFeeUnearned));
        var card = Canvas.New("card").Object.Add<OnlineEventEntranceView>();
        card.ResetPrizeModeToInitial(entrance);
        Assert.Equal(canPay && !isUnearned, card.UsePotPrizeMode);
    }

    /// <summary>The others race on. A report of this player would contradict theirs and cost the winner the money.</summary>
    [Fact]
    public void A_disconnected_racer_does_not_report_a_winner()
    {
        StartWithAccount();
        var details = UserDetails.Instance!;
        details.Account.UserId = "me";
        var book = details.Books["me"] = new();
        var stake = new RaceStake { Pot = "pot" };
        _ = stake.TryPay(3000);
        stake.Follow(3000, isClosed: true);
        stake.LeaveToServer();
        Step();
        Assert.Equal("/pots/pot/leave", book.Wishes[^1].Path);
    }

    static void Step()
    {
        for (int i = 0; i < 5; i++) GameLoop.Step(1f / 60);
    }
}
