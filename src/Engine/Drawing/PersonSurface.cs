namespace Kestrava.Engine.Drawing;

/// <summary>What a person's surface is made of.</summary>
public enum Stuff { Skin, Cloth, Denim, Leather, Hair, Eye, Gloss, Knit }

/// <summary>
/// People have surfaces of their own: one of eight regions, whose colour the material knows ("_Color0" to "_Color7"), and what it is made of.
/// A vertex's tint holds the depth of folds, its brightness (half is as it is), redness, and the sky that it sees.
/// </summary>
public static class PersonSurface
{
    public const int First = 200, Regions = 8;

    public static int Of(int region, Stuff stuff) => First + region * 8 + (int)stuff;
}
