using System.Numerics;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Catalogues;

// What can be put on a car or carried by a character. netId is the number that cars save and send; prefab is the address of the part's model,
// store the item that sells it.

public enum BodyKitType { FrontBumper, RearBumper, SideSkirts, Fender }

public enum CarLightType { StrobeLight, Lightbar, Neon }

public enum CarPartType { Exhaust, Towbar, FrontHood, HeadHood }

public sealed class BodyKitData
{
    public int netId;
    public BodyKitType bodyKitType;
    public string kit = ""; // the name that all of its parts share
    public StoreItem? store;
    public string? prefab;
}

public sealed class BrakeDiscData
{
    public int netId;
    public StoreItem? store;
    public string? discPrefab;
}

public sealed class BrakeCaliperData
{
    public int netId;
    public StoreItem? store;
    public string? caliperPrefab;
}

public sealed class RimData
{
    public int netId;
    public StoreItem? store;
    public string? rimPrefab;
}

/// <summary>Its id is its place in the list.</summary>
public sealed class SpoilerData
{
    public StoreItem? store;
    public string? prefab;
}

public sealed class CarLightData
{
    public int netId;
    public CarLightType lightType;
    public bool hasCustomColor;
    public int colorChangeCost;
    public StoreItem? store;
    public string? lightPrefab;
}

public sealed class CarPartData
{
    public int netId;
    public CarPartType partType;
    public StoreItem? store;
    public string? partPrefab;
}

public sealed class FlagData
{
    public int netId;
    public string? flagTexture;
    public StoreItem? store;
}

public sealed class LicensePlateData
{
    public int id;
    public string plateName = "";
    public string? thumbnail;
}

public sealed class EmoteData
{
    public int netId;
    public string emoteName = "";
    public StoreItem? store;
}

/// <summary>A gift that players can find in the world, where it has the same id.</summary>
public sealed class GiftDefinition
{
    public string giftId = "";
    public string displayName = "";
}

public sealed class CharacterModelData
{
    public int characterId; // 0 is none
    public string addressKey = "";

    // The colours of its eight regions, as red, green, blue and alpha.
    public Vector4 color0 = Vector4.One, color1 = Vector4.One, color2 = Vector4.One, color3 = Vector4.One;
    public Vector4 color4 = Vector4.One, color5 = Vector4.One, color6 = Vector4.One, color7 = Vector4.One;

    public bool isInOverall; // the character has no separate trousers

    public Vector4 GetColor(int region) => region switch
    {
        0 => color0, 1 => color1, 2 => color2, 3 => color3, 4 => color4, 5 => color5, 6 => color6, _ => color7,
    };
}

/// <summary>Things scattered over the world that pay when found, and again when all are found.</summary>
public sealed class CollectibleSet
{
    public string id = "";
    public string title = "";
    public int requiredCount = 1;
    public RewardGrant pickupReward;
    public RewardGrant completionReward;
}
