using Kestrava.Engine.Interface;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>No spoiler, the stock one if the car has one, and the wings of the catalogue.</summary>
public sealed class SpoilerPanelController : WorkshopPanel
{
    const int None = -2, Stock = -1; // special ids; others are indices in the catalogue

    public static SpoilerPanelController Build(Area screen) => screen.Child<SpoilerPanelController>("Spoiler");

    protected override void Enabled()
    {
        Look(CustomizationViewType.Rear, CameraFocusAnchor.Spoiler);
        var wings = References.SpoilerDatabase?.customSpoilers ?? [];
        bool hasStock = Values.carScriptableData?.spoilerId == Stock;
        int first = hasStock ? 2 : 1; // row of the first wing
        Offer(new()
        {
            Choices =
            [
                new(null, "No Spoiler"),
                .. hasStock ? [new PartChoice(null, "Standard") { Sign = Icons.Spoiler }] : Array.Empty<PartChoice>(),
                .. wings.Select(static wing => new PartChoice(wing?.store)),
            ],
            Worn = () => Values.SpoilerId < wings.Count ? [RowOf(Values.SpoilerId)] : [],
            Preview = row => Values.SpoilerId = row >= first ? row - first : row == 0 ? None : Stock,
        });

        int RowOf(int id) => id >= 0 ? id + first : id == Stock && hasStock ? 1 : 0;
    }
}
