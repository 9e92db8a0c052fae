using Kestrava.Engine.Drawing;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Menus.Intro;

/// <summary>The colours to choose from in each of a character's eight regions, and presets that go well together.</summary>
public static class CharacterPalettes
{
    public const int Regions = PersonSurface.Regions;

    public static readonly NetworkColor[] EyePalette = Colors("#3A2418", "#6B4423", "#7A6332", "#566B3F", "#667078", "#2F5277");
    public static readonly NetworkColor[] SkinPalette = Colors("#DDB49B", "#C99373", "#A96E4F", "#865238", "#633A27", "#412417");
    public static readonly NetworkColor[] HairPalette = Colors("#17120F", "#332014", "#704629", "#A87342", "#C9A05A", "#8F3F28");
    public static readonly NetworkColor[] TopSecondaryPalette = Colors("#E8E1D3", "#8FA9C4", "#C3A16B", "#1D1B1A", "#7A8B6A", "#7A2F3A");
    public static readonly NetworkColor[] TopMainPalette = Colors("#242629", "#1F314D", "#315778", "#334833", "#65313A", "#8B643C");
    public static readonly NetworkColor[] DetailPalette = Colors("#B08A3C", "#A3423A", "#2E6D69", "#D7C7A2", "#536E89", "#303236");
    public static readonly NetworkColor[] BottomPalette = Colors("#17191C", "#32363A", "#243B5A", "#8F7855", "#46513D", "#4A3324");
    public static readonly NetworkColor[] ShoesPalette = Colors("#151515", "#3A2418", "#8A5E35", "#DED8CC", "#5A2329", "#2B2D31");

    static readonly NetworkColor[][] palettes =
        [EyePalette, SkinPalette, HairPalette, TopSecondaryPalette, TopMainPalette, DetailPalette, BottomPalette, ShoesPalette];

    /// <summary>One preset each, with a digit per region: the index of its colour in that region's palette.</summary>
    public static readonly string[] PresetIndexCombos =
    [
        "01101011", "12000400", "20312323", "33223032", "44034004", "02425151", "31542225", "53151310", "05030500", "10205411", "52312021", "24133245",
        "41504324", "13221032", "42010415", "35103011", "50402124", "21305052", "04031500", "32545232", "43210505", "10124031", "25413321", "01050114",
        "54305422",
    ];

    public static NetworkColor[] Of(int region) => palettes[Math.Clamp(region, 0, Regions - 1)];

    /// <summary>If the index is not that of a preset, every region gets a random colour.</summary>
    public static void ApplyPresetToColors(int presetIndex, NetworkColor[]? colors)
    {
        if (colors is null || colors.Length < Regions) return;
        bool isPreset = (uint)presetIndex < (uint)PresetIndexCombos.Length;
        for (int region = 0; region < Regions; region++)
        {
            var palette = Of(region);
            colors[region] = palette[isPreset ? PresetIndexCombos[presetIndex][region] - '0' : Random.Shared.Next(palette.Length)];
        }
    }

    /// <summary>Whether two colours look alike; their opacity is ignored.</summary>
    public static bool ColorsMatch(NetworkColor a, NetworkColor b)
    {
        const float Tolerance = 0.01f * 255;
        return Math.Abs(a.r - b.r) < Tolerance && Math.Abs(a.g - b.g) < Tolerance && Math.Abs(a.b - b.b) < Tolerance;
    }

    static NetworkColor[] Colors(params string[] texts) => [.. texts.Select(static text => new NetworkColor(text))];
}
