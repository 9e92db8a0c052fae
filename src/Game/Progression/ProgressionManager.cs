using Kestrava.Engine.Objects;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>Has the player's progress at hand while the game runs, and keeps it when the game is left.</summary>
public sealed partial class ProgressionManager : Component
{
    public static ProgressionManager? Instance { get; private set; }

    public PlayerStatistics? Statistics => ProgressionSaveData.Instance?.Statistics;

    protected override void Created()
    {
        Instance = this;
        ProgressionJsonHandler.GetData();
    }

    protected override void Paused(bool paused)
    {
        if (paused) SaveStatistics();
    }

    protected override void Quitting() => SaveStatistics();

    static void SaveStatistics()
    {
        if (!StatisticsTracker.HasChanges) return;
        ProgressionJsonHandler.SaveSync();
        StatisticsTracker.HasChanges = false;
    }
}
