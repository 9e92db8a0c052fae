/*
 * Turns a reward into text for the screen, either as a plain list of money with icons or by
 * filling a template. ApplyTemplate has Compile cut a template into literal and placeholder parts,
 * keeps these in a shared cache and writes the figures of this reward into them. Both routes build
 * their money lists in BuildInlineText, which leaves out figures below 1. Parts hold no figures,
 * so one compiled template serves all rewards.
 */
using System.Collections.Concurrent;
using System.Globalization;
using System.Text;

namespace Kestrava.Game.Economy;

// In templates, {cash}, {gold}, {gem} and {xp} stand for the figures, and {inline} for all money with its icons. After a colon, {inline} takes
// "nl" for a line each, "xp" to add experience and "plus" for a "+" in front.
public readonly partial record struct Reward
{
    public const string XpSpriteTag = "<sprite=3>";

    enum TemplatePartKind { Literal, Cash, Gold, Gem, Xp, Inline }

    readonly record struct InlineOptions(string Separator, bool IncludeXp, bool WithPlus);

    /// <summary>
    /// Options matters only for Inline parts, which get theirs from ReadOptions; in the other kinds
    /// it stays at its default, with a null separator.
    /// </summary>
    readonly record struct TemplatePart(TemplatePartKind Kind, string Literal = "", InlineOptions Options = default);

    /// <summary>
    /// The number format is not in the key, because it is applied only when the parts are filled
    /// in. Each distinct template stays in memory, so put figures in through placeholders and not
    /// into the template itself.
    /// </summary>
    static readonly ConcurrentDictionary<string, TemplatePart[]> compiled = new(StringComparer.Ordinal);

    public string ToInlineText() => BuildInlineText(cash, gold, gem, 0, "N0", includeXp: false, CultureInfo.InvariantCulture, " ");

    /// <summary>
    /// With a space as separator, 1500 cash, 0 gold and 20 gems in "N0" and the invariant culture
    /// become "1,500", the cash icon, "20" and the gem icon.
    /// </summary>
    public static string BuildInlineText(int cash, int gold, int gem, int xp, string format, bool includeXp, CultureInfo culture, string separator)
    {
        var text = new StringBuilder();
        Append(cash, CurrencyManager.GetCurrencyIcon(CurrencyType.Cash));
        Append(gold, CurrencyManager.GetCurrencyIcon(CurrencyType.Gold));
        Append(gem, CurrencyManager.GetCurrencyIcon(CurrencyType.Gem));
        if (includeXp) Append(xp, XpSpriteTag);
        return text.ToString();

        void Append(int amount, string icon)
        {
            if (amount < 1) return;
            // Checks the text so far and not the position, so that a skipped figure leaves no
            // stray separator.
            if (text.Length > 0) text.Append(separator);
            text.Append(amount.ToString(format, culture)).Append(' ').Append(icon);
        }
    }

    public string ApplyTemplate(string? template, string? numberFormat = null)
    {
        if (string.IsNullOrEmpty(template)) return "";
        string format = string.IsNullOrEmpty(numberFormat) ? "N0" : numberFormat;
        var text = new StringBuilder();
        foreach (var part in compiled.GetOrAdd(template, Compile))
            text.Append(part.Kind switch
            {
                TemplatePartKind.Cash => Write(cash),
                TemplatePartKind.Gold => Write(gold),
                TemplatePartKind.Gem => Write(gem),
                TemplatePartKind.Xp => Write(Xp),
                TemplatePartKind.Inline => FillInline(part.Options, format),
                _ => part.Literal,
            });
        return text.ToString();

        string Write(int number) => number.ToString(format, CultureInfo.InvariantCulture);
    }

    string FillInline(InlineOptions options, string format)
    {
        string text = BuildInlineText(
            cash, gold, gem, options.IncludeXp ? Xp : 0, format, options.IncludeXp, CultureInfo.InvariantCulture, options.Separator);
        // The "+" stands once before the whole list, not before each figure, and an empty list
        // stays empty.
        return options.WithPlus && text.Length > 0 ? "+" + text : text;
    }

    /// <summary>
    /// Cuts from left to right: "Won {cash}!" becomes the literal "Won ", a Cash part and the
    /// literal "!".
    /// </summary>
    static TemplatePart[] Compile(string template)
    {
        var parts = new List<TemplatePart>();
        int from = 0;
        while (from < template.Length)
        {
            int open = template.IndexOf('{', from), close = open < 0 ? -1 : template.IndexOf('}', open);
            if (close < 0) open = template.Length; // an open brace that is never closed is text
            // Skips the empty text between two placeholders that touch, or before one that opens
            // the template.
            if (open > from) parts.Add(new(TemplatePartKind.Literal, template[from..open]));
            if (close < 0) break;
            parts.Add(ToPart(template[(open + 1)..close]));
            from = close + 1;
        }
        return [.. parts];
    }

    /// <summary>
    /// Names are case-sensitive. An unknown one goes back into the text with its braces, so a
    /// misspelt placeholder shows on the screen instead of vanishing.
    /// </summary>
    static TemplatePart ToPart(string token) => token switch
    {
        "cash" => new(TemplatePartKind.Cash),
        "gold" => new(TemplatePartKind.Gold),
        "gem" => new(TemplatePartKind.Gem),
        "xp" => new(TemplatePartKind.Xp),
        _ when token.StartsWith("inline", StringComparison.Ordinal) => new(TemplatePartKind.Inline, Options: ReadOptions(token["inline".Length..])),
        _ => new(TemplatePartKind.Literal, $"{{{token}}}"),
    };

    /// <summary>
    /// Gets what follows "inline": ":nl,xp" puts each figure on its own line and adds experience.
    /// Options ignore case, unknown ones are passed over, and of two separators the last one
    /// counts.
    /// </summary>
    static InlineOptions ReadOptions(string text)
    {
        var options = new InlineOptions(" ", false, false);
        if (!text.StartsWith(':')) return options;
        foreach (string option in text[1..].Split(',', StringSplitOptions.TrimEntries))
            options = option.ToLowerInvariant() switch
            {
                "nl" => options with { Separator = "\n" },
                "space" or "spaces" => options with { Separator = " " },
                "xp" => options with { IncludeXp = true },
                "plus" => options with { WithPlus = true },
                _ => options,
            };
        return options;
    }
}
