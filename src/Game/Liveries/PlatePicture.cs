using Kestrava.Engine.Drawing;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using SkiaSharp;

namespace Kestrava.Game.Liveries;

/// <summary>The picture of a licence plate: the design of a country with the owner's decals on top.</summary>
public static class PlatePicture
{
    public const int Width = 1040, Height = 220; // pixels

    static readonly Dictionary<int, SKImage> grounds = []; // by template id

    public static Texture New() => new(Width, Height, name: "plate") { Repeats = false };

    public static void Paint(Texture plate, int templateId, IEnumerable<VinylDecalData?> decals) => PreparePainting(plate, templateId, decals)();

    /// <summary>Returns an action that paints the plate and may run on any thread.</summary>
    public static Action PreparePainting(Texture plate, int templateId, IEnumerable<VinylDecalData?> decals)
    {
        var (cuts, ground) = (VinylPainter.Prepare(decals, References.VinylDatabase!), GroundOf(templateId));
        return () => VinylPainter.Paint(plate, cuts, null, ground);
    }

    /// <summary>Template 0 is plain white.</summary>
    static SKImage GroundOf(int templateId)
    {
        if (grounds.TryGetValue(templateId, out var known)) return known;
        if (References.PlateTemplateDatabase?.GetTemplateByNetId(templateId)?.templateSprite is { Length: > 0 } sprite)
        {
            using var file = File.OpenRead(CarContent.PathOfPicture("plates/" + sprite));
            return grounds[templateId] = SKImage.FromEncodedData(file);
        }
        using var surface = SKSurface.Create(new SKImageInfo(8, 8));
        surface.Canvas.Clear(SKColors.White);
        return grounds[templateId] = surface.Snapshot();
    }
}
