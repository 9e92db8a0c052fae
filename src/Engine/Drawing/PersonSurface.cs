namespace Kestrava.Engine.Drawing;

/// <summary>What a person's surface is made of.</summary>
public enum Stuff { Skin, Cloth, Denim, Leather, Hair, Eye, Gloss, Knit }

/// <summary>
/// Surface numbers of people: one of eight regions, whose colours the material sets ("_Color0" to "_Color7"), combined with what it is made of. A vertex's
/// tint holds the depth of folds, brightness (half is neutral), redness, and how much sky it sees.
/// </summary>
public static class PersonSurface
{
    public const int First = 200, Regions = 8;

    public static int Of(int region, Stuff stuff) => First + region * 8 + (int)stuff;
}
