using System.Text.Json;
using Kestrava.Engine.Content;
using Kestrava.Game.Interface;

namespace Kestrava.Game.Tests.Interface;

public sealed class WordsTests
{
    static readonly JsonSerializerOptions rules = new() { ReadCommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };

    /// <summary>A missing translation or a lost figure would be seen only by those who speak the language.</summary>
    [Fact]
    public void EveryTextIsThereInEveryLanguageWithAllItsFigures()
    {
        var words = JsonSerializer.Deserialize<Dictionary<string, string[]>>(File.ReadAllText(Path.Combine(Storage.TablesFolder, "words.json")), rules)!;
        Assert.NotEmpty(words);
        Assert.All(words, static text =>
        {
            Assert.Equal(LanguageManager.AvailableLocales.Count - 1, text.Value.Length);
            Assert.All(text.Value, translated => Assert.Equal(text.Key.Count(static c => c == '#'), translated.Count(static c => c == '#')));
            Assert.DoesNotContain("", text.Value);
        });
    }
}
