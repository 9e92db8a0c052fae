using System.Numerics;
using Kestrava.Engine.Rooms;

namespace Kestrava.Game.CarValues;

public enum MaterialType : byte { Gloss, Satin, Matte, Pearl, VelvetSoftTouch, Frozen, AnodizedLike, Chrome }

public enum BaseMaterialType : byte { BodyPaint, Window, Rim, CustomizableMaterial }

/// <summary>The paint of one group of a car's surfaces, as every peer sees it.</summary>
public record struct PaintData
{
    public NetworkColor color;
    public MaterialType material;
    public BaseMaterialType baseMaterial;
    [Characters(8)] public string? customMaterialId;

    public PaintData(NetworkColor color, MaterialType material, BaseMaterialType baseMaterial, string? customMaterialId = "")
    {
        this.color = color;
        this.material = material;
        this.baseMaterial = baseMaterial;
        this.customMaterialId = customMaterialId;
    }

    public readonly PaintDataJson ToJson() => new(this);
    public static PaintData FromJson(PaintDataJson saved) => saved.ToPaintData();
}

/// <summary>The places of a car's paints, one for each group of its surfaces.</summary>
public static class PaintSlots
{
    const int Body = 0, Rims = 1, RearRims = 6; // higher slots are for parts added to the body

    /// <summary>A finish or pattern is bought once for all surfaces of a kind: for all rims, or for the body with its wings and bumpers.</summary>
    public static int KindOf(int slot) => slot == RearRims ? Rims : slot > RearRims ? Body : slot;
}

/// <summary>The same paint in a save file, where it also remembers the name of its group.</summary>
public sealed class PaintDataJson
{
    public string? groupName;
    public string? colorHex;
    public MaterialType material;
    public BaseMaterialType baseMaterial;
    public string? customMaterialId;

    public PaintDataJson() { }

    public PaintDataJson(PaintData paint)
    {
        colorHex = paint.color.ToHex();
        material = paint.material;
        baseMaterial = paint.baseMaterial;
        customMaterialId = paint.customMaterialId ?? "";
    }

    public PaintData ToPaintData() => new(new NetworkColor(colorHex), material, baseMaterial, customMaterialId ?? "");
    public Vector4 ToColor() => new NetworkColor(colorHex).ToColor();
}
