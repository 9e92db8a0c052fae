/*
 * Paints a car's decals into textures and lays them over its materials. Started launches one task
 * for the paint and one for the windows, and neither waits for the other. Finished textures are
 * kept in pictures until Destroyed frees them.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Liveries;

namespace Kestrava.Game.Garage.Showroom;

/// <summary>The decals of a car on a podium. They are painted while the player approaches.</summary>
sealed class PodiumLivery : Component
{
    const int BodyPixels = 1024, WindowPixels = 512;

    [Needed] public string Car = null!;
    [Needed] public VisualData Looks = null!;

    readonly List<Texture> pictures = [];

    protected override void Started()
    {
        _ = Wear(CarMaterial.Paint, Looks.vinyls, CarContent.Car(Car).PaintWays, BodyPixels);
        _ = Wear(CarMaterial.Window, Looks.windowVinyls, [], WindowPixels);
    }

    async Task Wear(string surface, VinylDecalData?[]? records, PaintWay[] ways, int pixels)
    {
        // Without decals or a catalogue no texture is made.
        if (records is not { Length: > 0 } || References.VinylDatabase is not { } catalogue) return;
        var picture = await VinylPainter.PaintLivery(records, catalogue, ways, pixels);
        await Renderer.Send(picture);
        // The component may have been destroyed during the awaits. Destroyed has then already run,
        // so the picture must be freed here.
        if (this == null)
        {
            picture.Destroy();
            return;
        }
        pictures.Add(picture);
        var levels = new List<MeshRenderer>();
        Object.FindInChildren(levels);
        // Several meshes can share a material, and Distinct gives each one overlay.
        foreach (var material in levels.SelectMany(static level => level.Materials).OfType<Material>().Where(material => material.Name == surface).Distinct())
            CarPaintManager.PutOverlay(material, picture);
    }

    protected override void Destroyed() => pictures.ForEach(static picture => picture.Destroy());
}
