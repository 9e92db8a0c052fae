using Kestrava.Game.Backend;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Tests.Saves;

namespace Kestrava.Game.Tests.Events;

/// <summary>A player's money in a pot whose room was lost in the middle of the race.</summary>
public sealed class StakeTests : SaveFolder
{
    [Theory]
    [InlineData("first life", 0)] // only this player's line was cut, and the others raced on
    [InlineData("second life", 3000)]
    public void It_comes_back_when_the_race_ended_for_everybody(string answering, int cash)
    {
        CurrencyManager.Cash = 3000;
        APIManager.Server = ("first life", 1);
        var stake = new RaceStake();
        Assert.True(stake.TryPay(3000));
        stake.LeaveToServer();
        Step();
        Assert.Equal(0, CurrencyManager.Cash);
        APIManager.Server = (answering, 2);
        Step();
        Assert.Equal(cash, CurrencyManager.Cash);
    }

    static void Step()
    {
        for (int i = 0; i < 5; i++) GameLoop.Step(1f / 60);
    }
}
