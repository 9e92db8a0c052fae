using System.Numerics;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Liveries;

/// <summary>One licence plate design. The name of its picture contains the country: "LicensePlate_EU", "LicensePlate_US-2".</summary>
public sealed record PlateTemplateInfo(int netId, string name, string templateSprite)
{
    // ---- the default text of a new plate
    public NetworkColor defaultTextColor = new(0, 0, 0, 255);
    public Vector2 defaultTextPositionNormalized = new(0.5f); // 0, 0 is the plate's lower left corner
    public float defaultTextScaleMultiplier = 1;
}

/// <summary>The designs of licence plates that players choose from.</summary>
public sealed class PlateTemplateDatabase
{
    const string SpritePrefix = "LicensePlate_";

    /// <summary>The countries that share the European design.</summary>
    static readonly HashSet<string> europeanPlates =
    [
        "AT", "BE", "BG", "CY", "CZ", "DE", "DK", "EE", "ES", "FI", "FR", "GR", "HR", "HU",
        "IE", "IT", "LT", "LU", "LV", "MT", "NL", "PL", "PT", "RO", "SE", "SI", "SK", "TR",
    ];

    public List<PlateTemplateInfo> templates = [];

    public PlateTemplateInfo? GetTemplateByNetId(int netId) => templates.Find(template => template.netId == netId);

    /// <summary>Whether a plate belongs to a country, given as two letters.</summary>
    public static bool IsTemplateMatchForIso2(PlateTemplateInfo? template, string? iso2)
    {
        string country = iso2?.Trim().ToUpperInvariant() ?? "";
        if (template is null || template.templateSprite.Length == 0 || country.Length != 2 || !country.All(char.IsAsciiLetterUpper)) return false;
        bool isEuropean = europeanPlates.Contains(country);
        if (isEuropean && !template.name.Equals("Europe", StringComparison.OrdinalIgnoreCase)) return false;
        string sprite = SpritePrefix + (isEuropean ? "EU" : country);
        return template.templateSprite.Equals(sprite, StringComparison.OrdinalIgnoreCase)
            || template.templateSprite.StartsWith(sprite + "-", StringComparison.OrdinalIgnoreCase);
    }
}
