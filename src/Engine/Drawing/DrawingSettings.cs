namespace Kestrava.Engine.Drawing;

/// <summary>Set by the player's quality settings. All values take effect with the next frame.</summary>
public static class DrawingSettings
{
    /// <summary>Resolution of the picture relative to the window, along each side; below 1 the picture is scaled up.</summary>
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

    /// <summary>Number of samples along each view ray for sunlight scattered in the air; 0 for clear air without light shafts.</summary>
    public static int SunShafts { get; set; }

    /// <summary>Samples per pixel along edges: 1, 2, 4 or 8. 0 chooses 4 with a graphics card and 1 with software rendering.</summary>
    public static int Multisampling { get; set; }

    /// <summary>If off, there is one sample per pixel and no smoothing of the finished picture.</summary>
    public static bool EdgeSmoothing { get; set; }

    public static bool AmbientOcclusion { get; set; }

    /// <summary>Blurs fast motion, as far as <see cref="PictureEffects.MotionBlur"/> asks for it.</summary>
    public static bool MotionBlur { get; set; }
    public static int MotionBlurQuality { get; set; }     // 0 to 2, for the number of samples
    public static float MotionBlurIntensity { get; set; } // multiplies the length of the blur

    /// <summary>Screen-space reflections on wet roads and water.</summary>
    public static bool ScreenReflections { get; set; }
    public static int ReflectionSteps { get; set; }

    public static bool Stars { get; set; }
    public static bool HorizonClouds { get; set; }  // low clouds over the sea and the hills
    public static bool OverheadClouds { get; set; }

    /// <summary>The shadows of clouds drift over the land.</summary>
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
