namespace Kestrava.Engine.Drawing;

/// <summary>What the player's quality settings drive. All take effect with the next frame.</summary>
public static class DrawingSettings
{
    /// <summary>Pixels drawn for each pixel of the window's side; below 1 the picture is enlarged.</summary>
    public static float RenderScale { get; set; }

    /// <summary>Frames a second at most; 0 for no limit.</summary>
    public static int FrameCap { get; set; }

    /// <summary>Multiplies the distances at which things lose detail and vanish.</summary>
    public static float DrawDistance { get; set; }

    public static bool Shadows { get; set; }
    public static float ShadowDistance { get; set; } // metres
    public static int ShadowCascades { get; set; }   // 1 to 4
    public static int ShadowMapSize { get; set; }    // pixels
    public static int ShadowSamples { get; set; }    // for one soft edge, 4 to 32

    /// <summary>Shadows are sharp where a thing touches the ground, and soften with the distance to it.</summary>
    public static bool ContactHardening { get; set; }

    /// <summary>Steps in which the air is asked for the sunlight that it throws back; 0 for clear air without shafts.</summary>
    public static int SunShafts { get; set; }

    /// <summary>Samples of a pixel on every edge: 1, 2, 4 or 8. 0 takes 4 with a graphics card, and 1 where the processor draws.</summary>
    public static int Multisampling { get; set; }

    /// <summary>Off, a pixel has one sample and the finished picture stays as it is.</summary>
    public static bool EdgeSmoothing { get; set; }

    public static bool AmbientOcclusion { get; set; }

    /// <summary>What rushes past is smeared, as far as <see cref="PictureEffects.MotionBlur"/> asks for it.</summary>
    public static bool MotionBlur { get; set; }
    public static int MotionBlurQuality { get; set; }     // 0 to 2: of how many copies a smear is made
    public static float MotionBlurIntensity { get; set; } // multiplies its length

    /// <summary>Wet roads and water mirror what the picture shows.</summary>
    public static bool ScreenReflections { get; set; }
    public static int ReflectionSteps { get; set; }

    public static bool Stars { get; set; }
    public static bool HorizonClouds { get; set; }  // those that stand low over the sea and the hills
    public static bool OverheadClouds { get; set; }

    /// <summary>The sun comes and goes: the shadows of clouds drift over the land.</summary>
    public static bool CloudShadows { get; set; }

    static DrawingSettings() => Reset();

    internal static void Reset()
    {
        RenderScale = 1;
        FrameCap = 0;
        DrawDistance = 1;
        Shadows = true;
        ShadowDistance = 190;
        ShadowCascades = 3;
        ShadowMapSize = 2048;
        ShadowSamples = 16;
        ContactHardening = true;
        SunShafts = 12;
        Multisampling = 0;
        EdgeSmoothing = true;
        AmbientOcclusion = MotionBlur = true;
        (MotionBlurQuality, MotionBlurIntensity) = (1, 1);
        ScreenReflections = true;
        ReflectionSteps = 16;
        Stars = HorizonClouds = OverheadClouds = CloudShadows = true;
    }
}
