using System.Text.RegularExpressions;
using Kestrava.Game.Interface;

namespace Kestrava.Game.Tests.Interface;

public sealed class WordsTests
{
    /// <summary>A missing translation or a lost figure would be seen only by those who speak the language.</summary>
    [Fact]
    public void EveryTextIsThereInEveryLanguageWithAllItsFigures()
    {
        var first = Words.In(LanguageManager.AvailableLocales[1]);
        foreach (string language in LanguageManager.AvailableLocales.Skip(1))
        {
            var words = Words.In(language);
            Assert.Equal(first.Keys.Order(), words.Keys.Order());
            Assert.Equal(words.Count, words.Keys.Distinct(StringComparer.OrdinalIgnoreCase).Count());
            Assert.All(words, static text =>
            {
                Assert.Equal(PlacesIn(text.Key), PlacesIn(text.Value));
                Assert.NotEqual("", text.Value);
            });
        }
    }

    static IEnumerable<string> PlacesIn(string text) => Regex.Matches(text, @"#|[{[]\d[]}]").Select(static place => place.Value).Order();
}
