using System.Numerics;
using System.Text.Json.Serialization;
using Kestrava.Game.Liveries;

namespace Kestrava.Game.CarValues;

/// <summary>The layers of a car that carry decals. A save file stores these names.</summary>
public enum VinylType { Paint, LicensePlate, Window }

/// <summary>What the livery editor works on.</summary>
public enum VinylTarget { CarBody, LicensePlate, Window }

/// <summary>One decal on a car: a shape of the catalogue or a text.</summary>
public sealed class VinylDecalData
{
    public int netId;
    [JsonConverter(typeof(XyzJson))] public Vector3 position;
    public float rotation;
    [JsonConverter(typeof(XyJson))] public Vector2 scale = Vector2.One;
    [JsonConverter(typeof(RgbaJson))] public Vector4 color = Vector4.One; // red, green, blue and opacity
    [JsonConverter(typeof(XyzJson))] public Vector3 hitPoint;
    [JsonConverter(typeof(XyzJson))] public Vector3 hitNormal;
    public bool isText;
    public string? text;
    public bool isBold;
    public bool isItalic;
    public int fontId;

    public VinylDecalData Clone() => (VinylDecalData)MemberwiseClone();

    public static VinylDecalData?[] CloneArray(VinylDecalData?[]? decals) =>
        decals is null ? [] : Array.ConvertAll(decals, static decal => decal?.Clone());
}
