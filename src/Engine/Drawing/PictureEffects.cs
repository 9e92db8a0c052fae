using System.Numerics;

namespace Kestrava.Engine.Drawing;

/// <summary>Post-processing of the finished picture, like the effects of a lens and film. Menus and cameras change it; 0 switches an effect off.</summary>
public static class PictureEffects
{
    public static float Bloom { get; set; }         // multiplies the value for the time of day
    public static float Vignette { get; set; }      // how much darker the corners are
    public static float Exposure { get; set; }      // stops, added
    public static float Contrast { get; set; }      // -100 to 100
    public static float Saturation { get; set; }    // -100 to 100
    public static float ColorFringes { get; set; }  // 0 to 1, towards the corners

    /// <summary>Exposure time as a fraction of 1/60 s. It blurs what rushes past, while the car stays sharp.</summary>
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
