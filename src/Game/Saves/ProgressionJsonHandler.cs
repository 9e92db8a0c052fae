/*
 * Keeps the progression in ProgressionSaveData.Instance, loads it on first use and writes it
 * through a SavedDocument. Both ways of saving put the user details first: Save through the After
 * hook, SaveSync by writing them itself if their save is still running.
 */
using Kestrava.Engine;
using Kestrava.Engine.Time;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Saves;

/// <summary>Loads and saves tasks, skills, achievements and reward calendars.</summary>
public static class ProgressionJsonHandler
{
    public const string FileName = "progression.json";
    const double ShortestTimeBetweenSyncSaves = 0.5; // seconds; pausing and quitting may both ask

    static readonly SavedDocument<ProgressionSaveData> file = new(FileName, LocalSaveDtoDefaults.Apply,
        new("[ProgressionJsonHandler] Failed to save: ", "[ProgressionJsonHandler] Failed to save sync: ", "[ProgressionJsonHandler] Failed to load: "))
    {
        After = UserDetailsJsonHandler.FinishSaving, // the money of a claimed reward must be saved first
    };

    /// <summary>
    /// Negative infinity makes the elapsed time infinite, so the first SaveSync is not held back.
    /// </summary>
    static double _lastSyncSaveTimestamp = double.NegativeInfinity;

    public static string GetFilePath() => file.FilePath;
    public static ProgressionSaveData GetData() => ProgressionSaveData.Instance ?? Load();
    public static ProgressionSaveData Load() => ProgressionSaveData.Instance = file.Load() ?? new();

    public static void Save()
    {
        // Taken now, so that this request keeps its record even if Instance is replaced before the
        // writing.
        var document = ProgressionSaveData.Instance;
        file.Save(() => document);
    }

    public static void SaveSync()
    {
        double now = Clock.SinceStart;
        // After a save at 10.0, a call at 10.3 is skipped and one at 10.5 goes through. A negative
        // difference, from a clock that started again, also goes through.
        if (ProgressionSaveData.Instance is not { } document || now - _lastSyncSaveTimestamp is >= 0 and < ShortestTimeBetweenSyncSaves) return;
        if (!UserDetailsJsonHandler.FinishSaving().IsCompleted) UserDetailsJsonHandler.SaveUserDetailsSync(UserDetails.Instance!);
        // The time is noted only on success, so a failed save can be repeated at once.
        if (file.SaveSync(document)) _lastSyncSaveTimestamp = now;
    }

    static ProgressionJsonHandler() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        file.Forget();
        _lastSyncSaveTimestamp = double.NegativeInfinity;
    }
}
