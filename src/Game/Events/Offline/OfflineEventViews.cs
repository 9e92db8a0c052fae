using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Events.Offline;

/// <summary>Beside the road, before a run: what the event is, and what it still pays.</summary>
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

/// <summary>After a run that reached its goal.</summary>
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

    /// <summary>What it pays now, after a film.</summary>
    public void ShowReward(Reward reward)
    {
        if (amounts != null) amounts.Amounts(reward);
    }

    public void DisableDoubleRewardButton()
    {
        if (doubleRewardButton == null) return;
        doubleRewardButton.Object.SetActive(false);
        Focus.Set(nextButton); // "Exit" moves into its place
    }
}

/// <summary>After a run that did not.</summary>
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
            Hide(); // first, for the next run may fail at once and open it again
            if (press == EventPress.Retry) RetryClicked?.Invoke();
            else TryWithUnlimitedNosClicked?.Invoke();
        }));
}
