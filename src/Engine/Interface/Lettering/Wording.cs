using System.Globalization;
using System.Text;
using System.Text.RegularExpressions;

namespace Kestrava.Engine.Interface;

/// <summary>
/// The interface in another language. It is asked wherever a text is set, so that no screen knows of it; what has no translation stays as it is.
/// </summary>
public static partial class Wording
{
    /// <summary>A letter without looks. What begins or ends with it between two marks of a rich text stays as it was written, with its figures.</summary>
    public const string Quote = "\u200B";

    const int MostKept = 4000;

    static readonly Dictionary<string, string> known = []; // also what stays as it is
    static readonly Dictionary<string, Sentence?> forms = []; // for each text with "#" in place of its figures
    static IReadOnlyDictionary<string, string>? asWritten; // where "FINISH" is a line, and "Finish" the looks of a paint
    static Dictionary<string, string>? words;
    static List<Sentence> sentences = [];
    static HashSet<string> capitals = []; // texts that are written so in the table

    /// <summary>How the language writes its days and capitals.</summary>
    public static CultureInfo Culture { get; private set; } = CultureInfo.InvariantCulture;

    /// <summary>The game's digits are European, and an Arabic comma between them would look strange.</summary>
    public static NumberFormatInfo Numbers => (RunsLeft ? CultureInfo.InvariantCulture : Culture).NumberFormat;

    /// <summary>How many digits stand between two marks beyond the thousands: in India it is 12,34,567.</summary>
    public static int HigherGroup { get; private set; } = 3;

    /// <summary>Grows with each change of the language.</summary>
    internal static int Version { get; private set; }

    /// <summary>Written from right to left.</summary>
    public static bool RunsLeft => Culture.TextInfo.IsRightToLeft;

    /// <summary>For texts that stand one after the other: where the next one lies, and by which of its ends it hangs there.</summary>
    public static (int Sign, float Align) Way => RunsLeft ? (-1, 1) : (1, 0);

    /// <summary>
    /// From the texts as they were written to those of a language. "Day # of #" serves for every day, "{0} wants to race" for everybody, whose names stay
    /// as they are, and "No [0]" for everything that has a word of its own. A text in capitals needs no entry; if it has one, that says which letters are
    /// capitals: "# KM" is "# km" elsewhere. Null gives back the first language.
    /// </summary>
    public static void Speak(IReadOnlyDictionary<string, string>? language, CultureInfo? its = null)
    {
        asWritten = language;
        words = language?.DistinctBy(static text => text.Key, StringComparer.OrdinalIgnoreCase).ToDictionary(StringComparer.OrdinalIgnoreCase);
        sentences = [.. (words ?? []).Where(static text => text.Key.AsSpan().ContainsAny('{', '[')).OrderByDescending(static text => text.Key.Length)
            .Select(static text => new Sentence(text.Key, text.Value))];
        capitals = new((words ?? []).Keys.Where(IsInCapitals), StringComparer.OrdinalIgnoreCase);
        Culture = its ?? CultureInfo.InvariantCulture;
        HigherGroup = Numbers.NumberGroupSizes[^1];
        known.Clear();
        forms.Clear();
        Version++;
    }

    /// <summary>Whether this machine has letters for all of it.</summary>
    public static bool CanWrite(string text) => text.EnumerateRunes().All(static letter => Typeface.For(letter.Value, Weight.Medium).Has(letter.Value));

    /// <summary>A German ß has none of its own. Where a language knows no capitals, they would only turn "km" into "KM".</summary>
    public static string Capitals(string text) => Culture.NativeName.Any(char.IsLower) ? text.Replace("ß", "SS").ToUpper(Culture) : text;

    /// <summary>"#1,000" for "＃１，０００": Japanese and Chinese keyboards write codes and figures in wide signs.</summary>
    public static string Narrow(string text) => string.Concat(text.Select(static sign => sign is >= '！' and <= '～' ? (char)(sign - '！' + '!') : sign));

    /// <summary>"i" for "í", "oe" for "œ", "k" for the wide "ｋ" of a Japanese keyboard, and the letter itself where it has neither.</summary>
    public static string WithoutAccent(char letter) => letter switch
    {
        'ı' => "i", 'ø' => "o", 'Ø' => "O", 'ł' => "l", 'Ł' => "L", 'đ' => "d", 'Đ' => "D", // no sign on a letter, to the tables
        'œ' => "oe", 'Œ' => "Oe", 'æ' => "ae", 'Æ' => "Ae", 'ß' => "ss",
        _ => char.IsSurrogate(letter) ? $"{letter}" : letter.ToString().Normalize(NormalizationForm.FormKD)[..1],
    };

    public static string Of(string text)
    {
        if (words is null || text.Length == 0) return text;
        if (known.TryGetValue(text, out string? translated)) return translated;
        if (known.Count >= MostKept) known.Clear();
        return known[text] = Translate(text, words);
    }

    static string Translate(string text, Dictionary<string, string> words)
    {
        string form = Figure().Replace(text, "#");
        if (!forms.TryGetValue(form, out var sentence))
        {
            if (forms.Count >= MostKept) forms.Clear();
            forms[form] = sentence = asWritten!.TryGetValue(form, out string? translation) || words.TryGetValue(form, out translation)
                ? new(form, translation)
                : sentences.Find(sentence => sentence.Fits(text));
        }
        if (sentence is null)
            return Run().Replace(text, run => IsQuoted(run.Value) ? run.Value : run.Length == text.Length ? WithItsMarks(text) : Translate(run.Value, words));
        string translated = sentence.In(text, words);
        return IsInCapitals(text) && !capitals.Contains(form) ? Capitals(translated) : translated;
    }

    static bool IsQuoted(string text) => text.StartsWith(Quote, StringComparison.Ordinal) || text.EndsWith(Quote, StringComparison.Ordinal);
    static bool IsInCapitals(string text) => !text.Any(char.IsLower);

    /// <summary>The game writes 14,000.5; elsewhere it is 14.000,5 or 14 000,5. What only looks like it, as a version or an address, stays.</summary>
    static string WithItsMarks(string text) => Number().Replace(text, static number =>
    {
        var (whole, part) = (number.Groups["whole"].Value, number.Groups["part"].Value);
        if (whole.Contains(',')) whole = long.Parse(whole, NumberStyles.AllowThousands, CultureInfo.InvariantCulture).ToString("N0", Numbers);
        return part.Length == 0 ? whole : whole + Numbers.NumberDecimalSeparator + part;
    });

    /// <summary>A text with places for figures and names, and the same in the language.</summary>
    sealed class Sentence(string text, string translation)
    {
        readonly Lazy<Regex> form = new(() =>
        {
            int figure = 0;
            string places = EscapedPlace().Replace(Regex.Escape(text), place => place.Value == @"\#"
                ? $"(?<figure{figure++}>{AnyFigure})"
                : $"(?<part{place.Groups[1]}>.+?)");
            return new($"^{places}$", RegexOptions.IgnoreCase | RegexOptions.CultureInvariant); // within one line: others are texts of their own
        });

        public bool Fits(string other) => form.Value.IsMatch(other);

        public string In(string other, Dictionary<string, string> words)
        {
            var found = form.Value.Match(other).Groups;
            int figure = 0;
            return Place().Replace(translation, place => place.Value[0] switch
            {
                '#' => found[$"figure{figure++}"] is { Success: true } number ? WithItsMarks(number.Value) : "#", // or it stands for itself
                '{' => found[$"part{place.Groups[1]}"].Value,
                _ => Translate(found[$"part{place.Groups[1]}"].Value, words),
            });
        }
    }

    const string AnyFigure = @"[0-9]+(?:[.,/][0-9]+)*"; // also "3/10"; those of other scripts are a player's

    [GeneratedRegex(AnyFigure)]
    private static partial Regex Figure();

    [GeneratedRegex(@"(?<![\d.,_\p{L}])(?<whole>[0-9]{1,3}(?:,[0-9]{3}){1,5}|[0-9]+)(?:\.(?<part>[0-9]+))?(?![.,]?\d)", RegexOptions.ExplicitCapture)]
    private static partial Regex Number();

    /// <summary>What stands between two marks of a rich text or two ends of lines.</summary>
    [GeneratedRegex(@"(?<=^|>|\n| )[^<>\n ](?:[^<>\n]*[^<>\n ])?(?= *(?:<|\n|$))")]
    private static partial Regex Run();

    [GeneratedRegex(@"#|[{[](\d)[]}]")]
    private static partial Regex Place();

    [GeneratedRegex(@"\\#|\\[{[](\d)[]}]")]
    private static partial Regex EscapedPlace();
}
