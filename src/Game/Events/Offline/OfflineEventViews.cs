using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Events.Offline;

/// <summary>The card at an event's entrance: what the event is, and which reward is left.</summary>
public sealed class OfflineEventEntranceView : EventUIPanel
{
    public event Action? StartClicked;

    public void Present(EventHead head, int stars, Reward reward) => Draw(screen =>
        EventScreens.AddEntrance(screen, head, stars, reward, press =>
        {
            if (press == EventPress.Start) StartClicked?.Invoke();
            else PressExit();
        }));
}

/// <summary>The result of a successful run.</summary>
public sealed class OfflineEventCompletionView : EventUIPanel
{
    Area? amounts, doubleRewardButton;
    Button? nextButton;

    public event Action? ContinueClicked, DoubleRewardClicked;

    public void Present(EventHead head, EventResult result, bool allowDoubleReward) => Draw(screen =>
        (amounts, nextButton, doubleRewardButton) = EventScreens.AddCompletion(screen, head, result, allowDoubleReward, press =>
        {
            if (press == EventPress.DoubleReward) DoubleRewardClicked?.Invoke();
            else if (press == EventPress.Continue)
            {
                ContinueClicked?.Invoke();
                Hide();
            }
            else PressExit();
        }));

    /// <summary>Shows the higher reward after an advert.</summary>
    public void ShowReward(Reward reward)
    {
        if (amounts != null) amounts.Amounts(reward);
    }

    public void DisableDoubleRewardButton()
    {
        if (doubleRewardButton == null) return;
        doubleRewardButton.Object.SetActive(false);
        Focus.Set(nextButton); // not "Exit", which moves into its place
    }
}

/// <summary>The result of a failed run.</summary>
public sealed class OfflineEventFailureView : EventUIPanel
{
    public event Action? RetryClicked, TryWithUnlimitedNosClicked;

    static bool HasNitro => References.CurrentVehicle.CarManager is var car && car != null && car.carValuesManager.NitroCapacity > 0;

    public void Present(EventHead head, EventResult result) => Draw(screen =>
        EventScreens.AddFailure(screen, head, result, HasNitro, press =>
        {
            if (press == EventPress.Exit)
            {
                PressExit();
                return;
            }
            Hide(); // first, since the next run may fail at once and show it again
            if (press == EventPress.Retry) RetryClicked?.Invoke();
            else TryWithUnlimitedNosClicked?.Invoke();
        }));
}
