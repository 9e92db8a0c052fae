using System.Globalization;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>What a new player starts with.</summary>
public static class FirstRunService
{
    const int FirstCash = 40000;

    public static void PerformFirstRun(UserDetails details)
    {
        GameLog.Info("[FirstRunService] Performing first-run initialization...");
        if (details.Progress is { Cash: 0, Gold: 0, Gem: 0 } money)
        {
            money.Cash = FirstCash;
            GameLog.Info($"[FirstRunService] Initial currency granted: Cash={money.Cash}, Gold={money.Gold}, Gem={money.Gem}");
        }
        string language = CultureInfo.CurrentUICulture.TwoLetterISOLanguageName;
        details.LanguageCode = language == "iv" ? "en" : language; // "iv" is no language, but a machine without one
        details.IsLanguageDifferentFromPhone = false;
    }
}
