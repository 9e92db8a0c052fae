/*
 * Supplies the building blocks of event parameters: the agreed texts, small parameter makers, and
 * converters from names and ids to stable tokens. The converters end in a fallback such as "none"
 * or "pfp_00" where a value is missing, so an event keeps its keys. Session and menu numbers are
 * read from AnalyticsContext, which the logging methods of this class advance.
 */
using System.Text;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Analytics;

/// <summary>The fixed values that events use, and the conversion of the game's names to such values.</summary>
public static partial class GameAnalytics
{
    public const string None = "none";

    public static class EnterSources
    {
        public const string FirstRun = "first_run", NewSession = "new_session", ReturnFromGame = "return_from_game", Kicked = "kicked";
    }

    public static class CarPurchaseSources
    {
        public const string Ftue = "ftue", Garage = "garage", Podium = "podium", PlayerSell = "player_sell";
    }

    public static class PlayModes
    {
        public const string QuickPlay = "quick_play", SelectedLobby = "selected_lobby", Private = "private";
    }

    public static class MenuButtons
    {
        public const string Shop = "shop", Tuning = "tuning", Garage = "garage", Play = "play", Settings = "settings", Friends = "friends";
        public const string DailyTask = "daily_task", CharacterStatus = "char_status";
    }

    public static class TopLevelScreens
    {
        public const string Shop = "shop", Tuning = "tuning", Garage = "garage", Settings = "settings", Friends = "friends";
        public const string DailyTask = "daily_task", CharacterStatus = "char_status";
    }

    public static class TuningSections
    {
        public const string Customize = "customize", Upgrade = "upgrade", Suspension = "suspension", Maintenance = "maintenance";
    }

    public static string NoneIfEmpty(string? value) => string.IsNullOrWhiteSpace(value) ? None : value;
    public static AnalyticsParam ValueParam(long value) => new("value", value);
    /// <summary>
    /// Sent as text, in the same form that AppPlatformAnalyticsBackend gives to a bool.
    /// </summary>
    public static AnalyticsParam BoolParam(string key, bool value) => new(key, value ? "true" : "false");
    public static AnalyticsParam SessionNumberParam() => new("session_number", AnalyticsContext.SessionNumber);
    /// <summary>
    /// Reads the count without raising it; LogMenuEnter does that.
    /// </summary>
    public static AnalyticsParam MenuEntranceCountParam() => new("menu_entrance_count", AnalyticsContext.CurrentMenuEntranceCount);

    /// <summary>
    /// Blank entries are left out: "a", null, " " and "b" give "a,b". A null list, or one with only
    /// blanks, gives "none".
    /// </summary>
    public static string Csv(IEnumerable<string?>? values) =>
        NoneIfEmpty(string.Join(',', (values ?? []).Where(static text => !string.IsNullOrWhiteSpace(text))));

    /// <summary>"Sport  Tires!" becomes "sport_tires_".</summary>
    public static string NormalizeToken(string? value)
    {
        // A run of other characters leaves one underscore, also at the start: "  A" becomes "_a".
        // An underscore counts as such a character, so "a__b" becomes "a_b". Null gives an empty
        // text, not "none".
        var token = new StringBuilder();
        foreach (char letter in value ?? "")
            if (char.IsLetterOrDigit(letter)) token.Append(char.ToLowerInvariant(letter));
            else if (token.Length == 0 || token[^1] != '_') token.Append('_');
        return token.ToString();
    }

    /// <summary>
    /// Without a database, an entry or a name, the id itself is used with at least two digits: 7
    /// gives "pfp_07", 123 gives "pfp_123" and -3 gives "pfp_00".
    /// </summary>
    public static string GetProfilePictureId(int profilePictureId, ProfilePictureDatabase? database) =>
        database is not null && database.TryGetById(profilePictureId, out var picture) && picture is { Name.Length: > 0 }
            ? NormalizeToken(picture.Name) : $"pfp_{Math.Max(0, profilePictureId):00}";

    /// <summary>
    /// Takes the token from the address key, with the same kind of fallback: 4 gives "model_04".
    /// </summary>
    public static string GetCharacterModelId(int characterModelId) =>
        CharacterRegistryHolder.TryGetCharacterById(characterModelId, out var model) && !string.IsNullOrEmpty(model.addressKey)
            ? NormalizeToken(model.addressKey) : $"model_{Math.Max(0, characterModelId):00}";

    /// <summary>
    /// The second part of the parsed key is ignored, so two owned cars of one model give the same
    /// value.
    /// </summary>
    public static string GetOwnedCarModelId(string? ownedCarKey) => CarJsonHandler.TryParseOwnedCarKey(ownedCarKey, out string model, out _) ? model : None;
}
