using System.Numerics;
using System.Text.RegularExpressions;
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus;
using Kestrava.Game.Saves;

namespace Kestrava.Pilot;

/// <summary>Presses anything, and stops as soon as the game does what it never may. The only thing it never does is to confirm leaving the game.</summary>
sealed partial class Toddler(float seconds, int seed)
{
    const int Remembers = 20;               // steps
    const int LeavesAfter = 40, WayOut = 6; // steps; presses of Escape and Enter that must lead out of any screen
    const double LongestPage = 60;          // s that it may stay the same, whatever is pressed
    const float LongestHold = 3, Deep = 50; // s; m below the sea, where no ground is

    static readonly string[] keys = // keys that lead somewhere are listed more often
    [
        .. "W W W W W+A W+D W+A W+D S S+A Space E F B C R LeftShift LeftCtrl L Z X V I K G H O M Y Q U J N P T Tab Enter Enter".Split(' '),
        .. "Escape Escape Backspace Left Right Up Down 1 2 3 MouseLeft MouseRight PadSouth PadEast PadStart PadUp PadDown".Split(' '),
    ];
    static readonly string[] words = ["hi", "Bo", "0", "-1", "1000", "99999999999", "#ff0000", "Über uns", "🚗", "the quick brown fox jumps over the lazy dog"];

    readonly Random chance = new(seed);
    readonly Queue<string> steps = new();
    string? complaint;
    Balances earned; // in this step; the player sees it fly in
    string page = "", language = "";
    Dictionary<string, string> translations = []; // into that language
    double pageSince = Clock.UnscaledTime;

    public void Play()
    {
        Log.Written += HearLog;
        CurrencyManager.OnCurrencyAdded += HearEarned;
        try
        {
            string read = Read();
            int count = 0;
            for (double end = Clock.UnscaledTime + seconds; Clock.UnscaledTime < end;)
            {
                if (++count % LeavesAfter == 0) read = Leave(read);
                var had = CurrencyManager.Wallet;
                earned = default;
                DoAnything();
                string readBefore = read;
                read = Read();
                if ((FindFault(read) ?? FindLoss(CurrencyManager.Wallet - had - earned, readBefore + read)) is { } fault)
                    throw new Failure($"{fault}\n  seed {seed}, after {string.Join(", ", steps)}");
            }
        }
        finally
        {
            Log.Written -= HearLog;
            CurrencyManager.OnCurrencyAdded -= HearEarned;
        }
    }

    void HearLog(LogLevel level, string line) => complaint ??= level == LogLevel.Error ? line : null;
    void HearEarned(CurrencyType type, int amount, RewardHudEventType _) => earned += Balances.Of(type, amount);

    void DoAnything()
    {
        var buttons = Eyes.Buttons().GroupBy(static button => button.Name).ToArray(); // a hundred colours are as likely as one way out
        float time = chance.NextSingle() * LongestHold;
        int wish = chance.Next(24);
        if (ConfirmationDialog.IsOpen && ConfirmationDialog.Instance!.titleText.Content.Contains("quit")) Do("no", static () => Hands.Tap("Escape"));
        else if (wish < 12 && buttons.Length > 0)
        {
            var (name, at) = Any([.. Any(buttons)]);
            Do($"[{name}]", () => Hands.Click(at));
        }
        else if (wish == 12 && Any(words) is var word) Do($"\"{word}\"", () => Hands.Write(word));
        else if (wish == 13) Do($"waits {time:0.0} s", () => PlayedGame.Run(time));
        else if (wish < 17 && Eyes.Texts() is { Count: > 0 } texts && Any(texts) is var (text, place)) // a tab, a row, the end of a slider
            Do($"'{text}'", () => Hands.Click(place));
        else if (Any(keys) is var key) Do($"{key} {time:0.0} s", () => Hands.Hold(key, time));
    }

    /// <summary>Leaves a screen as an impatient player does: back to the road or to the main menu.</summary>
    string Leave(string from)
    {
        for (int i = 0; i < WayOut && !IsOut; i++)
        {
            Do("Escape", static () => Hands.Tap("Escape"));
            PlayedGame.Run(1);
            bool isAsked = ConfirmationDialog.IsOpen; // to confirm leaving, or to take a reward
            if (!IsOut && (isAsked || Eyes.WithoutDigits(Read()) == Eyes.WithoutDigits(from))) Do("Enter", static () => Hands.Tap("Enter"));
            from = Read();
        }
        return IsOut ? Read() : throw new Failure($"No way out of {from}\n  seed {seed}, after {string.Join(", ", steps)}");
    }

    static bool IsOut => !Focus.HasPanel || GameState.IsInMenu && MenuTransitionManager.Instance?.CurrentState == MenuState.Main;

    void Do(string step, Action act)
    {
        Console.WriteLine($"  {step}");
        steps.Enqueue(step);
        if (steps.Count > Remembers) steps.Dequeue();
        act();
    }

    T Any<T>(IReadOnlyList<T> list) => list[chance.Next(list.Count)];

    static string Read() => string.Join(" | ", Eyes.Texts().Select(static text => text.Name));

    string? FindFault(string read)
    {
        if (complaint is not null) return complaint;
        if (Traveller.CarOrNone is not null && !(Traveller.Place.Y > -Deep)) return $"The car is at {Traveller.Place}";
        if (RawText().Match(read) is { Success: true } raw) return $"There stands \"{raw.Value}\" in {read}";
        if (FindForeign() is { } foreign) return $"\"{foreign}\" is not translated";
        if (Eyes.WithoutDigits(read) is var now && now != page) (page, pageSince) = (now, Clock.UnscaledTime);
        return Clock.UnscaledTime - pageSince > LongestPage ? $"Nothing leads on from {read}" : null;
    }

    /// <summary>A text that is shown in the game's first language, although the player's own has a translation for it.</summary>
    string? FindForeign()
    {
        string first = LanguageManager.AvailableLocales[0], now = LanguageManager.Instance?.GetCurrentLocaleCode() ?? first;
        if (now != language) (language, translations) = (now, now == first ? [] : Kestrava.Game.Interface.Words.In(now));
        return Eyes.Texts().Find(text => translations.TryGetValue(text.Name, out string? own) && own != text.Name && !translations.ContainsValue(text.Name)).Name;
    }

    /// <summary>Money that is owed or that came or went without a notice, and whatever a restart would take or bring back.</summary>
    static string? FindLoss(Balances change, string read)
    {
        string figures = string.Concat(read.Where(char.IsDigit).Select(char.GetNumericValue));
        foreach (int amount in (int[])[change.Cash, change.Gold, change.Gem])
            if (amount != 0 && !figures.Contains($"{Math.Abs((long)amount)}")) return $"{change} came without a word";
        PlayedGame.Until(static () => UserDetailsJsonHandler.FinishSaving().IsCompleted, LongestPage);
        var (player, saved) = (UserDetails.Instance!, UserDetailsJsonHandler.LoadUserDetails()!);
        var (has, kept) = (CurrencyManager.Wallet with { Xp = 0 }, new Balances(saved.Progress.Cash, saved.Progress.Gold, saved.Progress.Gem, Xp: 0));
        if (has.HasDebt() || has != kept) return $"The player has {has}, and {kept} is saved";
        var (things, keptThings) = (ThingsOf(player), ThingsOf(saved));
        return things != keptThings ? $"The player has {things}, and {keptThings} is saved" : null;
    }

    static string ThingsOf(UserDetails player) => LocalSaveJsonSerializer.Serialize(new { player.OwnedCarKeys, player.Inventory, player.CrateInventory });

    /// <summary>Text that was not meant for players: a gap to fill, a mark of the layout, a name from the code, or no number.</summary>
    [GeneratedRegex(@"\{\w*\}|\[\w*\]|\b[A-Z]+_[A-Z_]+\b|</?\w+[=>]|\b[a-z]+_[a-z_]+\b|Kestrava\.|\b(NaN|null|Infinity)\b|∞")]
    private static partial Regex RawText();
}
