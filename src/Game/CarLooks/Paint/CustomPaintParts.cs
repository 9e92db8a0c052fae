using Kestrava.Game.Cameras.Orbit;

namespace Kestrava.Game.CarLooks.Paint;

/// <summary>The parts that are painted separately, in the order of their paint slots.</summary>
public static class CustomPaintParts
{
    public const string SpoilerKey = "spoiler", FrontHoodKey = "front_hood", HeadHoodKey = "head_hood";
    public static readonly string[] OrderedKeys = [SpoilerKey, FrontHoodKey, HeadHoodKey];

    public static int ReservedSlotCount => OrderedKeys.Length;
    public static int GetSlotOffset(string customKey) => Array.IndexOf(OrderedKeys, customKey);
    public static string? GetKey(int offset) => OrderedKeys.ElementAtOrDefault(offset);
    public static string GroupOf(string customKey) => "Custom/" + customKey;

    public static string DisplayNameOf(string customKey) => customKey switch
    {
        SpoilerKey => "Spoiler",
        FrontHoodKey => "Front Hood",
        _ => "Head Hood",
    };

    public static (CustomizationViewType View, CameraFocusAnchor Anchor) ViewOf(string customKey) => customKey switch
    {
        SpoilerKey => (CustomizationViewType.Rear, CameraFocusAnchor.Spoiler),
        FrontHoodKey => (CustomizationViewType.TopFront, CameraFocusAnchor.FrontHood),
        _ => (CustomizationViewType.Top, CameraFocusAnchor.HeadHood),
    };
}

/// <summary>A part on the car that the paint shop offers separately, and how the camera shows it.</summary>
public sealed record CustomPaintEntry(string customKey, string displayName, int groupIndex, CustomizationViewType cameraView, CameraFocusAnchor cameraAnchor);
