using System.Text;
using System.Text.RegularExpressions;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>
/// Loads shader sources, which are files inside the assembly. A line <c>#include "name"</c> inserts another one; compiler errors are traced back to the
/// file and line that caused them.
/// </summary>
static partial class ShaderText
{
    static readonly Dictionary<string, string> files = [];

    /// <summary>Returns the complete source for the compiler, and the names of the files that it consists of.</summary>
    public static string Assemble(string name, string head, List<string> names)
    {
        var text = new StringBuilder("#version 410 core\n");
        text.Append(head);
        Append(name, text, names);
        return text.ToString();
    }

    static void Append(string name, StringBuilder text, List<string> names)
    {
        int number = names.Count, line = 0;
        names.Add(name);
        text.Append($"#line 1 {number}\n");
        foreach (string row in Read(name).AsSpan().EnumerateLines().ToStrings())
        {
            line++;
            if (Include().Match(row) is { Success: true } include)
            {
                string wanted = include.Groups[1].Value;
                if (!names.Contains(wanted)) Append(wanted, text, names);
                text.Append($"#line {line + 1} {number}\n");
            }
            else
            {
                text.Append(row).Append('\n');
                if (Branch().IsMatch(row)) text.Append($"#line {line + 1} {number}\n"); // a skipped branch may contain includes
            }
        }
    }

    static string Read(string name)
    {
        if (files.TryGetValue(name, out string? known)) return known;
        using var stream = typeof(ShaderText).Assembly.GetManifestResourceStream($"Shaders/{name}")
            ?? throw new FileNotFoundException($"There is no shader text \"{name}\"");
        return files[name] = new StreamReader(stream).ReadToEnd();
    }

    /// <summary>Turns "0:12(3): error" or "0(12) : error" into "scene.fragment.glsl, line 12: error".</summary>
    public static string Explain(string complaints, List<string> names) => Place().Replace(complaints, match =>
    {
        int file = int.Parse(match.Groups[1].Value);
        return file < names.Count ? $"{names[file]}, line {match.Groups[2].Value}:" : match.Value;
    });

    static List<string> ToStrings(this SpanLineEnumerator lines)
    {
        var list = new List<string>();
        foreach (var line in lines) list.Add(line.ToString());
        return list;
    }

    [GeneratedRegex("""^\s*#include\s+"([^"]+)"\s*$""")]
    private static partial Regex Include();

    [GeneratedRegex(@"^\s*#(else|elif|endif)\b")]
    private static partial Regex Branch();

    [GeneratedRegex(@"(?<=^|ERROR: |\n)(\d+)[:(](\d+)(?:\(\d+\)|\))?\s*:")]
    private static partial Regex Place();
}
