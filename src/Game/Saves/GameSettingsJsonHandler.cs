using Kestrava.Engine;

namespace Kestrava.Game.Saves;

/// <summary>Loads the settings on first use, and saves them a moment after they were changed.</summary>
public static class GameSettingsJsonHandler
{
    public const string FileName = "settings.json";
    const int SaveDebounceMs = 250;

    static readonly SavedDocument<GameSettingsData> file = new(FileName, LocalSaveDtoDefaults.Apply,
        new("[GameSettingsJsonHandler] Failed to save game settings: ", "[GameSettingsJsonHandler] Failed to save game settings sync: ",
            "[GameSettingsJsonHandler] Failed to load game settings: "));

    static bool _saveRequestScheduled;

    /// <summary>After every save.</summary>
    public static event Action? OnGameSettingsChanged
    {
        add => file.Saved += value;
        remove => file.Saved -= value;
    }

    public static string GetFilePath() => file.FilePath;
    public static bool HasSavedGameSettingsFile => file.Exists;

    const int HighQuality = 2; // the preset for which the game's look was designed

    /// <summary>The speed of this machine is not known yet, so the quality will be validated automatically.</summary>
    public static GameSettingsData CreateDefaultData() => new()
    {
        Quality = DeviceQualitySelector.GetRecommendedQuality(HighQuality), AutoQualityValidationPending = true,
    };

    public static GameSettingsData GetData() => GameSettingsData.Instance ?? Load();
    public static GameSettingsData Load() => GameSettingsData.Instance = file.Load() ?? CreateDefaultData();

    public static void Save() => file.Save(static () => GameSettingsData.Instance);

    /// <summary>Saves once for all requests within a quarter of a second.</summary>
    public static void RequestSave()
    {
        if (_saveRequestScheduled) return;
        _saveRequestScheduled = true;
        GameLoop.KeepAliveFor(SaveSoon());

        static async Task SaveSoon()
        {
            await Task.Delay(SaveDebounceMs);
            _saveRequestScheduled = false;
            Save();
        }
    }

    // ---- what the player wants different from the graphics preset

    public static void SetQualityOverride(string key, float value)
    {
        GetData().QualityOverrides[key] = value;
        RequestSave();
    }

    public static void SetQualityOverrides(IReadOnlyDictionary<string, float>? values)
    {
        if (values is not { Count: > 0 }) return;
        foreach (var (key, value) in values) GetData().QualityOverrides[key] = value;
        RequestSave();
    }

    /// <summary>True if any of them was set.</summary>
    public static bool ClearQualityOverrides(IEnumerable<string>? keysToClear, bool save)
    {
        bool changed = false;
        foreach (string key in keysToClear ?? []) changed |= GetData().QualityOverrides.Remove(key);
        if (changed && save) RequestSave();
        return changed;
    }

    // ---- the game chooses the quality by itself until the player does

    public static bool CanRunAutomaticQualityValidation() => GetData() is { AutoQualityValidationPending: true, HasUserGraphicsPreference: false };

    public static void CompleteAutomaticQualityValidation()
    {
        if (!GetData().AutoQualityValidationPending) return;
        GetData().AutoQualityValidationPending = false;
        RequestSave();
    }

    public static void MarkUserGraphicsPreference()
    {
        if (GetData().HasUserGraphicsPreference) return;
        GetData().HasUserGraphicsPreference = true;
        GetData().AutoQualityValidationPending = false;
        RequestSave();
    }

    static GameSettingsJsonHandler() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        file.Forget();
        _saveRequestScheduled = false;
    }
}
