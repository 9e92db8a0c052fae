/*
 * Fills a new player's document with starting money and the phone's language. Only the object
 * passed in is changed: nothing here saves it or loads the balances into CurrencyManager.
 */
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>What a new player starts with.</summary>
public static class FirstRunService
{
    public const int InitialCash = 40000, InitialGold = 0, InitialGem = 0;

    public static void PerformFirstRun(UserDetails details)
    {
        // Without progress the language is left alone too.
        if (details.Progress is null) return;
        GameLog.Info("[FirstRunService] Performing first-run initialization...");
        SetInitialCurrency(details);
        SetInitialLanguageFromPhone(details);
    }

    /// <summary>Players who already have money keep it.</summary>
    public static void SetInitialCurrency(UserDetails details)
    {
        // All three balances must be exactly 0, so a player with no cash but 1 gem gets nothing.
        if (details.Progress is not { Cash: 0, Gold: 0, Gem: 0 } money) return;
        (money.Cash, money.Gold, money.Gem) = (InitialCash, InitialGold, InitialGem);
        GameLog.Info($"[FirstRunService] Initial currency granted: Cash={money.Cash}, Gold={money.Gold}, Gem={money.Gem}");
    }

    public static void SetInitialLanguageFromPhone(UserDetails details)
    {
        details.LanguageCode = LanguageManager.GetPhoneLanguageCode();
        details.IsLanguageDifferentFromPhone = false;
    }
}
