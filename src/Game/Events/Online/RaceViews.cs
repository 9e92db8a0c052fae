using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Interface.Widgets;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

/// <summary>The card at a race's entrance: opens a lobby or joins one.</summary>
public sealed class OnlineEventEntranceView : EventUIPanel
{
    (string Race, RaceSessionInstance? Lobby, bool IsPot, bool CanGo) shown; // what the main button does

    public event Action? CreateClicked;

    /// <summary>Everyone pays into a pot, and the winner takes it.</summary>
    public bool UsePotPrizeMode { get; private set; } = true;

    public event Action? PrizeModeChanged;

    /// <summary>Preselects the free race for players who cannot pay the fee, so that their first press opens a lobby.</summary>
    public void ResetPrizeModeToInitial(OnlineRaceEventManager.EntranceState state) => UsePotPrizeMode = state is { CanPayFee: true, IsFeeUnearned: false };

    /// <summary>A rematch keeps the prize mode of the last race, even if another player had chosen it.</summary>
    public void OfferAgain(bool isPot) => UsePotPrizeMode = isPot;

    public void Configure(Icon icon, string race, string course, OnlineRaceEventManager.EntranceState state)
    {
        bool isPot = state.HasLobby ? state.UsesPotPrizeMode : UsePotPrizeMode;
        string fee = $"Entry Fee :  <sprite=0> {(isPot ? state.EntryFee : 0):N0}";
        string? lobby = !state.HasLobby ? null : state.SessionState != RaceSessionState.Waiting ? "Race is on"
            : state.CurrentParticipants >= state.MaxParticipants ? "Full"
            : state.CurrentParticipants switch { 0 => "", 1 => "1 is waiting", var drivers => $"{drivers} are waiting" }; // the last one may just have left
        bool isUnearned = isPot && state.IsFeeUnearned, canGo = (state.CanCreateLobby || state.CanJoinLobby) && !isUnearned;
        var now = (race, state.Session, isPot, canGo);
        bool goesOn = IsVisible && now == shown; // another driver has joined or left
        shown = now;
        Draw(screen => RaceScreens.AddEntrance(screen, icon, race, course, isPot, fee, !isPot || state.CanPayFee, lobby, isUnearned, canGo, press =>
        {
            if (press == RacePress.Go) CreateClicked?.Invoke();
            else if (press == RacePress.Exit) PressExit();
            else
            {
                UsePotPrizeMode = press == RacePress.Pot;
                PrizeModeChanged?.Invoke();
            }
        }), goesOn);
    }
}

public sealed class OnlineEventLobbyView : EventUIPanel
{
    (Text Says, Text Seconds) countdown;
    (int Seconds, string WaitsFor) shown;

    public event Action<RacePress>? Pressed;

    public void Show(LobbyPage lobby)
    {
        Draw(screen => countdown = RaceScreens.AddLobby(screen, lobby, press => Pressed?.Invoke(press)), goesOn: true);
        shown = default;
    }

    public void ShowSeconds(int seconds, string waitsFor)
    {
        if ((seconds, waitsFor) == shown) return;
        shown = (seconds, waitsFor);
        RaceScreens.ShowCountdown(countdown, seconds, waitsFor);
    }
}

public sealed class OnlineEventResultView : EventUIPanel
{
    string? pot;
    Text? whenPaid;

    public event Action? RematchClicked;

    public void Configure(string title, bool isPot, OnlineRaceEventManager.OnlineRaceOutcome outcome)
    {
        pot = outcome.Pot;
        Draw(screen => whenPaid = RaceScreens.AddResult(screen, title, isPot, outcome, press =>
        {
            if (press == RacePress.Rematch) RematchClicked?.Invoke();
            else PressExit();
        }));
    }

    protected override void Enabled() => Ledger.HeardOfPots += HearOfPots;
    protected override void Disabled() => Ledger.HeardOfPots -= HearOfPots;

    void HearOfPots(IReadOnlyList<string> open)
    {
        if (whenPaid != null && !open.Contains(pot)) whenPaid.Object.SetActive(false);
    }
}
