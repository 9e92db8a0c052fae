using Kestrava.Engine.Rooms;
using Kestrava.Realtime;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

/// <summary>
/// The pot of a race: how much each player has put in. The money itself is taken from the player's own wallet, see <see cref="Economy.RaceStake"/>.
/// </summary>
public sealed partial class RaceSessionBettingState : NetworkedComponent
{
    [Replicated] public partial bool IsPotOpen { get; private set; }
    [Replicated, Characters(32)] public partial string PotId { get; private set; } // under which the server keeps the stakes
    [Replicated] public partial int BaseEntryFee { get; private set; }
    [Replicated] public partial int BetIncrement { get; private set; }

    /// <summary>This player may raise again only after someone else has.</summary>
    [Replicated] public partial PlayerRef LastRaiser { get; private set; }
    [Replicated] public partial int TotalPot { get; private set; }
    [Replicated, Capacity(RaceSessionTracker.MaxDrivers * 2)] // includes drivers who have left the race
    public partial ReplicatedDictionary<PlayerRef, int> PlayerBets { get; }

    public event Action? PotUpdated;

    protected override void StateChanged(ReadOnlySpan<string> properties) => PotUpdated?.Invoke();

    internal void Configure(string pot, int baseFee, int increment)
    {
        if (!HasStateAuthority) return;
        PlayerBets.Clear();
        (PotId, IsPotOpen, TotalPot, LastRaiser) = (pot, pot.Length > 0, 0, PlayerRef.None);
        (BaseEntryFee, BetIncrement) = IsPotOpen ? (Math.Max(baseFee, 0), Math.Max(increment, 1)) : (0, 0);
    }

    internal void InitializePlayerBet(PlayerRef player)
    {
        if (IsPotOpen && !PlayerBets.ContainsKey(player)) Put(player, BaseEntryFee);
    }

    internal void RemovePlayerBet(PlayerRef player)
    {
        if (PlayerBets.Remove(player)) RecalculatePot();
    }

    void Put(PlayerRef player, int bet)
    {
        PlayerBets.Set(player, bet);
        RecalculatePot();
    }

    void RecalculatePot()
    {
        int sum = 0;
        foreach (var (_, bet) in PlayerBets) sum += bet;
        TotalPot = sum;
    }

    public int GetPlayerBet(PlayerRef player) => HasSpawned && IsPotOpen && PlayerBets.TryGetValue(player, out int bet) ? bet : 0;

    // ---- raising

    /// <summary>The player has already paid, so the request is repeated until the pot shows it or the lobby is closed.</summary>
    /// <param name="total">the player's whole stake after the raise, so that a request received twice raises only once</param>
    public void RequestRaiseBet(int total) => Insist("raise",
        () => GetPlayerBet(RoomRunner.LocalPlayer) >= total || Race.SessionState != RaceSessionState.Waiting,
        () => RPC_RequestRaiseBet(total), patience: 60);

    RaceSessionInstance Race => Get<RaceSessionInstance>()!;

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestRaiseBet(int total, CallInfo call)
    {
        var (race, player) = (Race, call.Sender);
        if (!HasStateAuthority || !IsPotOpen || player == LastRaiser || race.SessionState != RaceSessionState.Waiting || race.FindSlot(player) < 0) return;
        if (total != GetPlayerBet(player) + BetIncrement) return;
        Put(player, total);
        LastRaiser = player;
        race.KeepCountdownOpen(race.minCountdownAfterBetSeconds);
    }
}
