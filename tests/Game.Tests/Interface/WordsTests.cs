/*
 * Checks that texts shown to players are translated, that text written by players is not, and that
 * numbers and units are split correctly. Some tests compare the word lists of the languages;
 * others search the source code of the game and the server for texts and look them up.
 * Wording.Speak sets the language for the whole program, and Speak(null) ends it. Tests that
 * switch the language collect their results in arrays and reset it, so that later tests start
 * without a translation.
 */
using System.Text.RegularExpressions;
using Kestrava.Engine.Content;
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Social;

namespace Kestrava.Game.Tests.Interface;

public sealed class WordsTests
{
    /// <summary>A missing translation or placeholder would be noticed only by players who use that language.</summary>
    [Fact]
    public void Every_text_is_translated_into_every_language_with_its_placeholders()
    {
        // The first locale has no word list to check here. The keys of the second serve as the
        // measure for the others.
        var first = Words.In(LanguageManager.AvailableLocales[1]);
        foreach (string language in LanguageManager.AvailableLocales.Skip(1))
        {
            var words = Words.In(language);
            Assert.Equal(first.Keys.Order(), words.Keys.Order());
            string[] small = [.. words.Keys.Where(static text => text.Any(char.IsLower))]; // in capitals it may mean something else
            // Two keys that differ only in capitals, such as "Full" and "full", would fail here,
            // while "FULL" is exempt.
            Assert.Equal(small.Length, small.Distinct(StringComparer.OrdinalIgnoreCase).Count());
            Assert.All(words, static text =>
            {
                // A translation may change the order of the placeholders, as PlacesIn sorts them,
                // but it must use each as often as the key does.
                Assert.Equal(PlacesIn(text.Key), PlacesIn(text.Value));
                Assert.NotEqual("", text.Value);
                // A key with a digit and no bracket or brace is rejected: "Level 5" fails, "Level
                // #" and "Level {0}" pass.
                Assert.DoesNotMatch(@"^[^[{]*\d[^[{]*$", text.Key); // it would never be found: numbers are looked up as "#"
            });
        }
    }

    /// <summary>Authors of new texts see only their own language, so missing translations must be found here.</summary>
    [Fact]
    public void All_texts_on_screens_and_toasts_are_translated()
    {
        string[] names = ["Kestrava", "Tarn Coupé"];
        // Finds calls whose first argument is a string literal, plain or interpolated. Texts that
        // reach the screen through a variable are not found, so lists of names need tests of their
        // own.
        var said = new Regex("""
            (?:InfoToast\.\w+|\.(?:Text|Button|MainButton|Nothing|NothingFromServer|Tag|KeyHint|Field|Setting))\(\$?"((?:[^"\\]|\\.)*)"
            """, RegexOptions.IgnorePatternWhitespace);
        Wording.Speak(Words.In("ko"));
        var forgotten = from file in Directory.EnumerateFiles(Path.GetFullPath("../../src/Game", Storage.BakedFolder), "*.cs", SearchOption.AllDirectories)
            where !Regex.IsMatch(file, "Workbench|Debug") // texts for developers
            from Match text in said.Matches(File.ReadAllText(file))
            from line in Regex.Replace(text.Groups[1].Value, "{[^{}]*}", "7").Split("\\n")
            where Regex.IsMatch(Regex.Replace(line, "<[^>]*>", ""), "[a-z]{3}") && !names.Contains(line) && Wording.Of(line).All(char.IsAscii)
            select line;
        // The query runs only when it is listed here, and it calls Wording.Of. This must happen
        // before the language is reset, or every text would look untranslated.
        string[] english = [.. forgotten];
        Wording.Speak(null);
        Assert.Empty(english);
    }

    /// <summary>Players read these reasons as the server writes them. What it refuses with 400, 403 or 404, no screen offers.</summary>
    [Fact]
    public void Server_messages_about_friends_clans_mail_and_stakes_are_translated()
    {
        string server = Path.GetFullPath("../../src/Server", Storage.BakedFolder);
        // Takes string literals that begin with a capital letter and end with a full stop. A
        // refusal is recognised only if its code stands on the same line as the text.
        var said = from file in (string[])[.. Directory.GetFiles($"{server}/Social", "*.cs"), $"{server}/Notifications/Inbox.cs", $"{server}/Money/Pots.cs"]
            from line in File.ReadLines(file)
            where !Regex.IsMatch(line, @"Refused\(40[034]")
            from Match text in Regex.Matches(line, @"""([A-Z][^""]*\.)""")
            select text.Groups[1].Value;
        // Proves that the search still finds something. If the server's code changed its form, an
        // empty result would otherwise pass the next check.
        Assert.Contains("Your friend's room is full.", said);
        // German stands for the other languages too, since another test requires the same keys in
        // each of them.
        Assert.Empty(said.Except(Words.In("de").Keys));
    }

    /// <summary>These names come from lists, not from a screen's own lines.</summary>
    [Fact]
    public void Paintable_parts_have_translated_names()
    {
        string[] names = [.. Enum.GetValues<PaintCategory>().Except([PaintCategory.None]).Select(CarPaintManager.GetCategoryDisplayName),
            .. CustomPaintParts.OrderedKeys.Select(CustomPaintParts.DisplayNameOf)];
        Wording.Speak(Words.In("ko"));
        string[] english = [.. names.Where(static name => Wording.Of(name).All(char.IsAscii))];
        Wording.Speak(null);
        Assert.Empty(english);
    }

    [Fact]
    public void Upgrade_parts_are_translated_with_the_name_of_what_they_improve()
    {
        Wording.Speak(Words.In("de"));
        // The part's name is translated on its own and moves behind the word for parts, while a
        // leading "+3" stays in front.
        string[] shown = [Wording.Of("Brake parts"), Wording.Of("+3 Engine control parts")];
        Wording.Speak(null);
        Assert.Equal(["Teile: Bremsen", "+3 Teile: Motorsteuerung"], shown);
    }

    [Fact]
    public void Text_written_by_players_is_not_translated()
    {
        Wording.Speak(Words.In("de"));
        // Each text stands inside a colour tag and again after a space, as in a chat line. Real
        // words and names such as "No" and "Jordan" are used because a word list may contain them.
        string[] shown = [.. new[] { PlayerText.HarmlessName("Jordan"), PlayerText.HarmlessLine("No"), PlayerText.HarmlessName("Ann") }
            .Select(static text => Wording.Of($"<color=#FFFFFF>{text}</color> {text}"))];
        float width = Pen.WidthOf(PlayerText.HarmlessName("Jordan"), new(15));
        Wording.Speak(null);
        // The protection leaves invisible characters of no width (U+200B) in the text. They are
        // removed before the comparison, and the equal widths show that they take up no room.
        Assert.Equal(["Jordan", "No", "Ann"], shown.Select(static text => text.Replace("\u200B", "").Split(' ')[^1]));
        Assert.Equal(Pen.WidthOf("Jordan", new(15)), width);
    }

    /// <summary>The code of India, "in", is also a word that the store translates.</summary>
    [Fact]
    public void Region_codes_are_not_translated()
    {
        Wording.Speak(Words.In("fr"));
        string[] shown =
        [
            Wording.Of("Private room code region 'us' does not match your current region 'in'. Share 'in:Q7' instead."),
            Wording.Of("Failed to switch to region 'in'."),
        ];
        Wording.Speak(null);
        Assert.Equal(["La région 'us' du code n'est pas la tienne, 'in'. Partage plutôt 'in:Q7'.", "Impossible de passer à la région 'in'."], shown);
    }

    [Fact]
    public void A_chat_line_stays_as_written_when_the_language_changes()
    {
        // The second line tests numbers: with a German culture, points and commas would swap their
        // roles and change what the player wrote.
        string[] said = [LineOf("Garage"), LineOf("1,500 or 1.500?")];
        Wording.Speak(Words.In("de"), LanguageManager.CultureOf("de"));
        string[] german = [.. said.Select(Wording.Of)];
        Wording.Speak(Words.In("ar"), LanguageManager.CultureOf("ar"));
        string[] arabic = [.. said.Select(Wording.Of)];
        Wording.Speak(null);
        Assert.Equal(said, german);
        Assert.Equal(said, arabic);

        static string LineOf(string text) => $"<color=#FFFFFF>Ann:</color> {PlayerText.HarmlessLine(text)}";
    }

    /// <summary>Names are not translated, so the text beside them is easily left untranslated too.</summary>
    [Fact]
    public void Status_text_beside_a_players_name_is_translated()
    {
        GameLoop.Begin();
        var screen = Canvas.New("road").Area;
        var row = PersonRow.New(screen);
        row.Show("Ann", "1", 0, "wants to be your friend");
        // The language changes after the row was filled, so the status must follow without another
        // call of Show.
        Wording.Speak(Words.In("tr"));
        // WidthOf measures the text as the current language words it. Equal widths mean that the
        // row has not protected its status from translation as it does a name.
        Assert.Equal(Pen.WidthOf(row.Where.Content, row.Where.Style), row.Where.NaturalWidth, 0.5f);
        Wording.Speak(null);
    }

    /// <summary>Only the number is drawn large, wherever a language puts it. Translated units are not capitalised: "M" would mean a million.</summary>
    [Theory]
    [InlineData("en", "Time left: 22.3s", "Time left:", "22.3", "s")]
    [InlineData("en", "312KPH", "", "312", "KPH")]
    [InlineData("en", "+0.4S", "", "+0.4", "S")]
    [InlineData("en", "GO", "GO", "", "")]
    [InlineData("de", "Time left: 22.3s", "Rest:", "22.3", "s")]
    [InlineData("de", "312KPH", "", "312", "km/h")]
    [InlineData("de", "999.5 M", "", "999.5", "m")]
    [InlineData("tr", "+2s", "", "+2", "sn")]
    public void A_text_is_split_into_words_number_and_unit(string language, string text, string before, string figure, string unit)
    {
        Wording.Speak(language == "en" ? null : Words.In(language));
        // The text is translated before it is split, so "before" and "unit" come back in the
        // language. No culture is set, so the figure keeps its decimal point even in German.
        var parts = FigureParts.Of(text);
        Wording.Speak(null);
        Assert.Equal(new(before, figure, unit), parts);
    }

    /// <summary>
    /// Finds "#" and single digits in brackets or braces, such as "{0}" or "[1]", and sorts them so
    /// that word order does not matter.
    /// </summary>
    static IEnumerable<string> PlacesIn(string text) => Regex.Matches(text, @"#|[{[]\d[]}]").Select(static place => place.Value).Order();
}
