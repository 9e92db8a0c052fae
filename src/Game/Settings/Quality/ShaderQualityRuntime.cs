using Kestrava.Engine.Drawing;

namespace Kestrava.Game.Settings.Quality;

/// <summary>
/// Sets how much work is done for each pixel. Two keywords tell every shader what to leave out. At the lowest level cars reflect only the sky, land and
/// roads lose their grain and relief, walls their highlights, trees and grass everything but sun, sky and lamps, and all shadows are equally soft. At the
/// medium level only cars reflect more than the sky, and soft shadow edges are sampled half as often.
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
