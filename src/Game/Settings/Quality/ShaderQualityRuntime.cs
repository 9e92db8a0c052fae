using Kestrava.Engine.Drawing;

namespace Kestrava.Game.Settings.Quality;

/// <summary>
/// How much each pixel is worth. Every shader knows two words by which it leaves things out: at the lowest level cars mirror only the sky, land and
/// roads lose their grain and their relief, walls their highlights, trees and grass all but sun, sky and lamps, and all shadows are equally soft; at the
/// middle one only cars mirror more than that, and soft edges are asked for half as often.
/// </summary>
public static class ShaderQualityRuntime
{
    public const int Low = 0, Medium = 1, High = 2;
    public const string MediumKeyword = "_SHADER_QUALITY_MEDIUM", LowKeyword = "_SHADER_QUALITY_LOW";

    public static int CurrentLevel { get; private set; } = High;

    public static void Apply(int level)
    {
        CurrentLevel = Math.Clamp(level, Low, High);
        Shader.SetGlobalKeyword(LowKeyword, CurrentLevel == Low);
        Shader.SetGlobalKeyword(MediumKeyword, CurrentLevel == Medium);
        TerrainShaderQuality.SetLevel(CurrentLevel);
        ShaderDowngradeRuntime.SetLevel(CurrentLevel);
    }
}
