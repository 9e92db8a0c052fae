using System.Numerics;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Liveries;

/// <summary>The sides of a car that a drawing stands on.</summary>
public enum DesignSide { Left, Right, Front, Rear, Roof, Flanks }

/// <summary>A shape or words of a finished design, as <c>content/parts/designs.json</c> tells it.</summary>
public sealed class DesignDecal
{
    public string shape = "", text = "";
    public DesignSide on;
    public float[] at = [0, 0], size = [1, 1]; // metres
    public NetworkColor color;
    public float turn;
    public bool isItalic;
}

/// <summary>A finished livery for everybody.</summary>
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

    /// <summary>On the left flank the way to the nose runs to the left. Shapes are drawn for it, and mirrored on the right; words never are.</summary>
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
