using System.Globalization;
using System.Text;
using System.Text.RegularExpressions;

namespace Kestrava.Engine.Interface;

/// <summary>
/// Translates the interface. It is called wherever text is laid out, so screens do not need to know about it. Text without a translation stays as it is.
/// </summary>
public static partial class Wording
{
    /// <summary>An invisible character. A piece of text between two tags that begins or ends with it stays as it was written, including its numbers.</summary>
    public const string Quote = "\u200B";

    const int MostKept = 4000;

    static readonly Dictionary<string, string> known = []; // also texts that stay as they are
    static readonly Dictionary<string, Sentence?> forms = []; // for each text with "#" in place of its numbers
    static IReadOnlyDictionary<string, string>? asWritten; // by exact case: "FINISH" is a line on the road, "Finish" the look of a paint
    static Dictionary<string, string>? words;
    static List<Sentence> sentences = [];
    static HashSet<string> capitals = []; // texts that the table contains in capitals

    /// <summary>For the names of days, and for capitals.</summary>
    public static CultureInfo Culture { get; private set; } = CultureInfo.InvariantCulture;

    /// <summary>European digits with Arabic separators would look strange, so languages that run to the left use the English format.</summary>
    public static NumberFormatInfo Numbers => (RunsLeft ? CultureInfo.InvariantCulture : Culture).NumberFormat;

    /// <summary>Number of digits between two separators above the thousands: 2 in India, as in 12,34,567.</summary>
    public static int HigherGroup { get; private set; } = 3;

    /// <summary>Increases with each change of the language.</summary>
    internal static int Version { get; private set; }

    /// <summary>Written from right to left.</summary>
    public static bool RunsLeft => Culture.TextInfo.IsRightToLeft;

    /// <summary>For texts that follow each other: the direction of the next one, and which of its ends is placed there.</summary>
    public static (int Sign, float Align) Way => RunsLeft ? (-1, 1) : (1, 0);

    /// <summary>
    /// Sets the language, as a table from the original texts to their translations. "#" stands for any number, as in "Day # of #"; "{0}" for a name that stays
    /// as it is, as in "{0} wants to race"; "[0]" for something that is translated itself, as in "No [0]". A text in capitals needs no entry of its own. If it
    /// has one, that decides which letters are capitals: "# KM" may become "# km". Null restores the original language.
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

    /// <summary>Whether this machine has fonts for all of it.</summary>
    public static bool CanWrite(string text) => text.EnumerateRunes().All(static letter => Typeface.For(letter.Value, Weight.Medium).Has(letter.Value));

    /// <summary>The German ß becomes SS. In languages without capitals nothing changes, because that would only turn "km" into "KM".</summary>
    public static string Capitals(string text) => Culture.NativeName.Any(char.IsLower) ? text.Replace("ß", "SS").ToUpper(Culture) : text;

    /// <summary>"#1,000" for "＃１，０００": Japanese and Chinese keyboards type codes and numbers in wide characters.</summary>
    public static string Narrow(string text) => string.Concat(text.Select(static sign => sign is >= '！' and <= '～' ? (char)(sign - '！' + '!') : sign));

    /// <summary>"i" for "í", "oe" for "œ", "k" for the wide "ｋ" of a Japanese keyboard. Other letters stay as they are.</summary>
    public static string WithoutAccent(char letter) => letter switch
    {
        'ı' => "i", 'ø' => "o", 'Ø' => "O", 'ł' => "l", 'Ł' => "L", 'đ' => "d", 'Đ' => "D", // letters of their own, according to Unicode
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

    /// <summary>
    /// Writes numbers in the format of the language: 14,000.5 becomes 14.000,5 or 14 000,5. What only looks like a number, such as a version or an address,
    /// stays.
    /// </summary>
    static string WithItsMarks(string text) => Number().Replace(text, static number =>
    {
        var (whole, part) = (number.Groups["whole"].Value, number.Groups["part"].Value);
        if (whole.Contains(',')) whole = long.Parse(whole, NumberStyles.AllowThousands, CultureInfo.InvariantCulture).ToString("N0", Numbers);
        return part.Length == 0 ? whole : whole + Numbers.NumberDecimalSeparator + part;
    });

    /// <summary>A text with placeholders for numbers and names, and its translation.</summary>
    sealed class Sentence(string text, string translation)
    {
        readonly Lazy<Regex> form = new(() =>
        {
            int figure = 0;
            string places = EscapedPlace().Replace(Regex.Escape(text), place => place.Value == @"\#"
                ? $"(?<figure{figure++}>{AnyFigure})"
                : $"(?<part{place.Groups[1]}>.+?)");
            return new($"^{places}$", RegexOptions.IgnoreCase | RegexOptions.CultureInvariant); // within one line, because other lines are texts of their own
        });

        public bool Fits(string other) => form.Value.IsMatch(other);

        public string In(string other, Dictionary<string, string> words)
        {
            var found = form.Value.Match(other).Groups;
            int figure = 0;
            return Place().Replace(translation, place => place.Value[0] switch
            {
                '#' => found[$"figure{figure++}"] is { Success: true } number ? WithItsMarks(number.Value) : "#", // or an ordinary "#"
                '{' => found[$"part{place.Groups[1]}"].Value,
                _ => Translate(found[$"part{place.Groups[1]}"].Value, words),
            });
        }
    }

    const string AnyFigure = @"[0-9]+(?:[.,/][0-9]+)*"; // also "3/10"; digits of other scripts come only from players

    [GeneratedRegex(AnyFigure)]
    private static partial Regex Figure();

    [GeneratedRegex(@"(?<![\d.,_\p{L}])(?<whole>[0-9]{1,3}(?:,[0-9]{3}){1,5}|[0-9]+)(?:\.(?<part>[0-9]+))?(?![.,]?\d)", RegexOptions.ExplicitCapture)]
    private static partial Regex Number();

    /// <summary>Text between two tags or line ends.</summary>
    [GeneratedRegex(@"(?<=^|>|\n| )[^<>\n ](?:[^<>\n]*[^<>\n ])?(?= *(?:<|\n|$))")]
    private static partial Regex Run();

    [GeneratedRegex(@"#|[{[](\d)[]}]")]
    private static partial Regex Place();

    [GeneratedRegex(@"\\#|\\[{[](\d)[]}]")]
    private static partial Regex EscapedPlace();
}
