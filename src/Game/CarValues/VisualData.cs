using System.Text.Json.Serialization;

namespace Kestrava.Game.CarValues;

/// <summary>How one car looks. Ids name parts of the catalogues; −1 is none.</summary>
[JsonObjectCreationHandling(JsonObjectCreationHandling.Populate)]
public sealed class VisualData
{
    public PaintDataJson?[]? paints = []; // one for each paint group of the body

    public WheelConfig frontWheel = new(rimId: 0, tireWidth: 235, tireAspectRatio: 25, tireDiameter: 19);
    public WheelConfig rearWheel = new(rimId: 0, tireWidth: 235, tireAspectRatio: 25, tireDiameter: 19);
    public byte rimPaintAxis; // rims are painted by axle 0 or by side 1

    // ---- body kit
    public int frontBumperId;
    public int rearBumperId;
    public int sideSkirtId;
    public int hoodId;
    public int fenderId;
    public int spoilerId = -1; // −2 none, −1 the model's own

    public int brakeDiscId;
    public int brakeCaliperId;
    public float brakeDiscDiameter = 245; // mm
    public float brakeCaliperRotation; // degrees

    // ---- attached parts
    public int licensePlateId;
    public int exhaustId;
    public int towbarId = -1;
    public int frontHoodId = -1;
    public int headHoodId = -1;

    // ---- lights; colours are "#" and RRGGBBAA
    public int strobeLightId = -1;
    public int lightbarId = -1;
    public int strobeGroupMask; // the groups that flash, as bits
    public string? strobeLightColorHex = "#FFFFFFFF";
    public int neonLightId = -1;
    public string? neonLightColorHex = "#FFFFFFFF";
    public int flagId = -1;

    // ---- decals of body, plate and windows, and the server's id of each baked texture
    public VinylDecalData?[]? vinyls = [];
    public string? vinylTextureId = "";
    public VinylDecalData?[]? licensePlateVinyls = [];
    public string? licensePlateVinylTextureId = "";
    public VinylDecalData?[]? windowVinyls = [];
    public string? windowVinylTextureId = "";
    public int licensePlateTemplateId; // 0 is the default template

    /// <summary>The copy shares paints and decals with the original.</summary>
    public VisualData Clone() => (VisualData)MemberwiseClone();
}
