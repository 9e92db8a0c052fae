using Kestrava.Engine.Objects;

namespace Kestrava.Game.Menus.Progress;

/// <summary>Tasks, the reward of the day, and what is paid for watching.</summary>
public sealed class ProgressPanelManager : Component
{
    public enum Tab { Tasks, DailyReward, Watch }

    public static ProgressPanelManager? Instance { get; private set; }

    protected override void Created()
    {
        if (Instance == null) Instance = this;
    }

    public void ShowTab(Tab tab, bool showCategory) { }
}
