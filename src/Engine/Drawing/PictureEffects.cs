using System.Numerics;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// What is done to the finished picture, as a lens and a film would. Menus and cameras change it; 0 switches an effect off.
/// </summary>
public static class PictureEffects
{
    public static float Bloom { get; set; }         // multiplies what the hour of the day asks for
    public static float Vignette { get; set; }      // how much darker the corners are
    public static float Exposure { get; set; }      // stops, added
    public static float Contrast { get; set; }      // -100 to 100
    public static float Saturation { get; set; }    // -100 to 100
    public static float ColorFringes { get; set; }  // 0 to 1, towards the corners

    /// <summary>How long the shutter stays open, as a share of a sixtieth of a second: what rushes past is smeared, the car stays sharp.</summary>
    public static float MotionBlur { get; set; }

    /// <summary>Drawn over everything, linear; alpha 1 hides the world.</summary>
    public static Vector4 Veil { get; set; }

    static PictureEffects() => Reset();

    internal static void Reset()
    {
        Bloom = 1;
        Vignette = 0.38f;
        Exposure = Contrast = Saturation = ColorFringes = MotionBlur = 0;
        Veil = default;
    }
}
