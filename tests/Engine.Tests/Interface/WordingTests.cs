/*
 * Checks how Wording.Of turns a text into the current language, which Wording.Speak sets from a
 * dictionary and, where given, a culture. That language is shared static state, so each test
 * speaks first and Dispose takes it back afterwards. The tables cover patterns, capitals,
 * formatting tags and number separators. One test compares drawn pixels to show that typed text is
 * left alone, and the last checks that plain number formatting ignores the system locale.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using SkiaSharp;

namespace Kestrava.Engine.Tests.Interface;

public sealed class WordingTests : IDisposable
{
    /// <summary>
    /// xUnit calls this after each test case; without it the language would carry over into later
    /// ones.
    /// </summary>
    public void Dispose() => Wording.Speak(null);

    /// <summary>
    /// Tags and line breaks stay in place while the text between them is translated. Text without a
    /// matching entry, such as "Play 2", comes back as it is, since "Play" has no place for a
    /// number.
    /// </summary>
    [Theory]
    [InlineData("Play", "Spielen")]
    [InlineData("PLAY", "SPIELEN")]
    [InlineData("No play", "Kein Spielen")]
    [InlineData("Day 3 of 7", "Tag 3 von 7")]
    [InlineData("Max_2000 wants to race for 1,500", "Für 1,500 fordert dich Max_2000 heraus")]
    [InlineData("Day wants to race for 5", "Für 5 fordert dich Day heraus")]
    [InlineData("<size=30>Play</size>\n <color=#FFC20F>Day 1 of 2 <sprite=3></color>",
        "<size=30>Spielen</size>\n <color=#FFC20F>Tag 1 von 2 <sprite=3></color>")]
    [InlineData("No play yet.\nDay 3 of 7", "Noch kein Spiel.\nTag 3 von 7")]
    [InlineData("Finish", "Lackart")]
    [InlineData("FINISH", "ZIEL")] // a word that means something else in capitals
    [InlineData("Max_2000", "Max_2000")]
    [InlineData("Play 2", "Play 2")]
    [InlineData("Name or #id", "Name oder #id")]
    public void Translations_put_numbers_and_names_in_the_right_place(string text, string translated)
    {
        // "#" stands for a number, "{0}" for a name that is kept and "[0]" for words that are
        // translated too: "No play" becomes "Kein" plus the entry for "Play", but a racer called
        // Day stays Day. An exact entry wins over a pattern, so "No play yet." does not go through
        // "No [0]". "PLAY" has no entry of its own and gets "Spielen" in capitals, whereas
        // "FINISH" has one.
        Wording.Speak(new Dictionary<string, string>
        {
            ["Play"] = "Spielen", ["Day # of #"] = "Tag # von #", ["No [0]"] = "Kein [0]", ["No play yet."] = "Noch kein Spiel.",
            ["{0} wants to race for #"] = "Für # fordert dich {0} heraus",
            ["Name or #id"] = "Name oder #id", ["Finish"] = "Lackart", ["FINISH"] = "ZIEL",
        });
        Assert.Equal(translated, Wording.Of(text));
        // Asked again because the answer must not depend on whether the text was seen before.
        Assert.Equal(translated, Wording.Of(text));
    }

    /// <summary>
    /// German swaps point and comma, and Hindi groups by two digits above the thousands. Figures
    /// with several points, a letter in front or colons are no plain numbers and stay, as do
    /// figures in other digits.
    /// </summary>
    [Theory]
    [InlineData("de", "14,000", "14.000")]
    [InlineData("de", "Day 1.5 of 2,000,000", "Tag 1,5 von 2.000.000")]
    [InlineData("de", "<sprite=0> 63,782.25", "<sprite=0> 63.782,25")]
    [InlineData("de", "1.8/3 km", "1,8/3 km")]
    [InlineData("de", "127.0.0.1 V1.5 23:34:58", "127.0.0.1 V1.5 23:34:58")]
    [InlineData("hi", "1,234,567", "12,34,567")]
    [InlineData("de", "۱۲,۳۴۵", "۱۲,۳۴۵")]
    [InlineData("ar", "14,000.5", "14,000.5")]
    public void Numbers_use_the_separators_of_the_language(string language, string text, string translated)
    {
        Wording.Speak(new Dictionary<string, string> { ["Day # of #"] = "Tag # von #" }, CultureInfo.GetCultureInfo(language));
        Assert.Equal(translated, Wording.Of(text));
    }

    [Theory]
    [InlineData("de", "3 km fahren", "3 KM FAHREN")]
    [InlineData("ja", "3 km 走ろう", "3 km 走ろう")]
    [InlineData("ar", "قُد 3 km", "قُد 3 km")]
    public void Text_in_capitals_stays_so_only_in_languages_with_capitals(string language, string translated, string shouted)
    {
        // The expected sentence becomes its own pattern: "3 km fahren" is entered as "# km
        // fahren", and Of has to put the 3 back.
        Wording.Speak(new Dictionary<string, string> { ["Drive # km"] = translated.Replace('3', '#') }, CultureInfo.GetCultureInfo(language));
        // The capitals have no entry, so they are found through "Drive # km". German then raises
        // the whole result, "km" included; the other two leave it.
        Assert.Equal((translated, shouted), (Wording.Of("Drive 3 km"), Wording.Of("DRIVE 3 KM")));
    }

    [Fact]
    public void Text_in_an_input_field_is_not_translated()
    {
        GameLoop.Begin();
        var line = Canvas.New("screen").Area.Child<WrittenLine>();
        line.Area.Hang(At.TopLeft, 300, 40);
        line.Field = line.Object.Add<InputField>();
        line.Field.Text = "Play";
        byte[] written = Pictures.Draw().Bytes;
        // The language changes between two drawings of the same field, so equal pixels mean that
        // "Play" was not replaced.
        Wording.Speak(new Dictionary<string, string> { ["Play"] = "Spielen" });
        Assert.Equal(written, Pictures.Draw().Bytes);
        line.Field.Text = "Spielen";
        // Shows that the comparison can fail at all: another text does change the pixels.
        Assert.NotEqual(written, Pictures.Draw().Bytes);
    }

    sealed class WrittenLine : Graphic
    {
        /// <summary>
        /// Must be set before the first drawing, because Draw uses it unchecked.
        /// </summary>
        public InputField Field = null!;

        protected override void Draw(Pen pen) => Field.DrawText(pen, SKColors.White, SKColors.Gray, SKColors.Blue);
    }

    /// <summary>./test sets a locale in which figures look like 14.000,5.</summary>
    [Fact]
    public async Task Number_formats_do_not_depend_on_the_system_locale() =>
        Assert.Equal(("14,000.5", "14,000.5"), ($"{14000.5:N1}", await Task.Run(static () => $"{14000.5:N1}")));
}
