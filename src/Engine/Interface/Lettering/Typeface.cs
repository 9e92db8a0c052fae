using System.Reflection;
using System.Text;
using HarfBuzzSharp;
using SkiaSharp;
using SkiaSharp.HarfBuzz;

namespace Kestrava.Engine.Interface;

/// <summary>One font file, for drawing and for shaping. The game ships with its own font; characters of other scripts come from the system.</summary>
public sealed class Typeface
{
    const char UsualHangul = '한'; // some fonts hold only the first syllable

    static readonly float[] hangulPens = [0.075f, 0.088f, 0.1f, 0.112f]; // for each weight, in parts of the size; dense letters need finer pens than Latin ones
    static readonly Typeface[] own = ReadOwn(); // all weights at once, since the package that holds them is loaded whole
    static readonly Typeface?[] hangul = new Typeface?[4];
    static readonly Dictionary<(int Character, Weight Weight), Typeface> found = [];
    static readonly Dictionary<string, Typeface> fromSystem = [];
    static readonly HashSet<Script> missing = [];

    public readonly SKTypeface Face;
    public readonly int UnitsPerEm;
    readonly SKFont asker;
    HarfBuzzSharp.Font? shaper;

    Typeface(SKTypeface face)
    {
        Face = face;
        asker = new(face);
        UnitsPerEm = Math.Max(1, face.UnitsPerEm);
    }

    /// <summary>Loads the whole file, so it is created only for fonts that are really used.</summary>
    public HarfBuzzSharp.Font Shaper => shaper ??= MakeShaper();

    HarfBuzzSharp.Font MakeShaper()
    {
        using var stream = Face.OpenStream(out int index);
        var font = new HarfBuzzSharp.Font(new Face(stream.ToHarfBuzzBlob(), index));
        font.SetScale(UnitsPerEm, UnitsPerEm);
        font.SetFunctionsOpenType();
        return font;
    }

    public bool Has(int character) => asker.ContainsGlyph(character);

    public static Typeface Own(Weight weight) => own[(int)weight];

    /// <summary>The game's own font, or the system's best one for a character that it lacks. Without either, the game's own, which shows a box.</summary>
    public static Typeface For(int character, Weight weight)
    {
        if (found.TryGetValue((character, weight), out var typeface)) return typeface;
        return found[(character, weight)] = Find(character, weight);
    }

    static Typeface Find(int character, Weight weight)
    {
        var usual = Own(weight);
        if (usual.Has(character)) return usual;
        bool isHangul = Hangul.Has(character);
        if (FromSystem(isHangul ? UsualHangul : character, weight) is { } other) return other;
        if (isHangul) return hangul[(int)weight] ??= new(SKTypeface.FromData(SKData.CreateCopy(Hangul.MakeFont(hangulPens[(int)weight]))));
        if (missing.Add(Writing.Of(character))) Log.Warn($"No font has the character U+{character:X4}, and others like it may be missing too");
        return usual;
    }

    /// <summary>Null when no font has the character: the system returns its best font even then.</summary>
    static Typeface? FromSystem(int character, Weight weight)
    {
        var style = weight == Weight.Bold ? SKFontStyle.Bold : SKFontStyle.Normal;
        if (SKFontManager.Default.MatchCharacter(null, style, null, character) is not { } face) return null;
        string name = $"{face.FamilyName} {face.FontWeight}";
        if (!fromSystem.TryGetValue(name, out var typeface)) fromSystem[name] = typeface = new(face);
        return typeface.Has(character) ? typeface : null;
    }

    /// <summary>
    /// The font's package is embedded in this assembly and keeps its files in one resource: an index of path, position and length, then the files.
    /// </summary>
    static Typeface[] ReadOwn()
    {
        using var packed = typeof(Typeface).Assembly.GetManifestResourceStream("Typeface")!;
        byte[] package = new byte[packed.Length];
        packed.ReadExactly(package);
        using var stream = Assembly.Load(package).GetManifestResourceStream("!AvaloniaResources")!;
        using var reader = new BinaryReader(stream, Encoding.UTF8);
        int indexLength = reader.ReadInt32();
        reader.ReadInt32(); // version of the index
        var files = new Dictionary<string, (int Place, int Length)>();
        for (int left = reader.ReadInt32(); left > 0; left--) files[reader.ReadString()] = (reader.ReadInt32(), reader.ReadInt32());
        return [.. Enum.GetNames<Weight>().Select(weight => Read(files[$"/Assets/Inter-{weight}.ttf"]))];

        Typeface Read((int Place, int Length) file)
        {
            stream.Position = 4 + indexLength + file.Place;
            return new(SKTypeface.FromData(SKData.CreateCopy(reader.ReadBytes(file.Length))));
        }
    }
}
