using System.Numerics;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Liveries;

/// <summary>The sides of a car that a decal of a design can be on.</summary>
public enum DesignSide { Left, Right, Front, Rear, Roof, Flanks }

/// <summary>A shape or text of a ready-made design, as defined in <c>content/parts/designs.json</c>.</summary>
public sealed class DesignDecal
{
    public string shape = "", text = "";
    public DesignSide on;
    public float[] at = [0, 0], size = [1, 1]; // metres
    public NetworkColor color;
    public float turn;
    public bool isItalic;
}

/// <summary>A ready-made livery that every player can use.</summary>
public sealed class VinylDesign
{
    public string name = "";
    public List<DesignDecal> decals = [];

    public SavedVinylGroup ToGroup(VinylDatabase catalogue)
    {
        var group = new SavedVinylGroup { name = name };
        foreach (var decal in decals)
        {
            var info = decal.text.Length > 0 ? catalogue.GetFirstTextVinyl()
                : catalogue.vinyls.Find(vinyl => vinyl.store!.displayName.Equals(decal.shape, StringComparison.OrdinalIgnoreCase));
            if (info is null) throw new InvalidDataException($"The design \"{name}\" wants a decal \"{decal.shape}\", which does not exist");
            if (decal.on != DesignSide.Flanks) group.vinyls.Add(Place(decal, info, (PaintSheet)decal.on, mirrored: false));
            else group.vinyls.AddRange([Place(decal, info, PaintSheet.Left, mirrored: true), Place(decal, info, PaintSheet.Right, mirrored: false)]);
        }
        return group;
    }

    /// <summary>
    /// Decals for both flanks are drawn for the left one, where the nose points to the left. On the right flank shapes are mirrored, but never text.
    /// </summary>
    static VinylDecalData Place(DesignDecal decal, VinylInfo info, PaintSheet sheet, bool mirrored)
    {
        bool flips = decal.on == DesignSide.Flanks && !mirrored && !info.isText;
        var place = PaintSheets.Foot(sheet) + new Vector2(mirrored ? -decal.at[0] : decal.at[0], decal.at[1]) - new Vector2(VinylPainter.HalfSide);
        return new()
        {
            netId = info.netId, position = new(place, 0), scale = new(flips ? -decal.size[0] : decal.size[0], decal.size[1]), color = decal.color.ToColor(),
            rotation = flips ? -decal.turn : decal.turn, isText = info.isText, text = decal.text, isBold = true, isItalic = decal.isItalic,
        };
    }
}

public sealed class VinylDesignDatabase
{
    public List<VinylDesign> designs = [];
}
