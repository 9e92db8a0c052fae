/*
 * Lists the body kits that the current car's own database has and puts the chosen ones on the car.
 * Enabled gathers the kits type by type into one flat list, notes where each heading starts and
 * hands both to Offer. The callbacks given to Offer work with positions in that list and translate
 * them to a type and a netId. Reading and writing the car go through a pair of switches on the
 * type, which must stay in step.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>Bumpers, skirts and fenders in one list, each kind under its heading. This tab has no tools.</summary>
public sealed class BodyKitPanelController : WorkshopPanel
{
    /// <summary>
    /// This order decides the order of the list and its headings.
    /// </summary>
    static readonly BodyKitType[] OrderedBodyKitTypes = [BodyKitType.FrontBumper, BodyKitType.RearBumper, BodyKitType.SideSkirts, BodyKitType.Fender];

    public static BodyKitPanelController Build(Area screen) => screen.Child<BodyKitPanelController>("Body kit");

    protected override void Enabled()
    {
        // Kits belong to a car, so without its data or database there is nothing to list, and the
        // panel switches itself off before it touches the camera.
        if (Values.carScriptableData?.bodyKitDatabase is not { } database)
        {
            Log.Error($"No BodyKitDatabase assigned to the CarScriptableData for {Values.carName}");
            Object.SetActive(false);
            return;
        }
        UpdateCameraView(BodyKitType.FrontBumper);
        var kits = new List<BodyKitData>();
        var headers = new List<CustomizationListHeaderData>();
        foreach (var type in OrderedBodyKitTypes)
        {
            // The count before adding is the position of the type's first kit. With 3 front
            // bumpers, no rear bumper and 2 side skirts, the headings stand at 0 and 3, and the
            // rear bumper gets none.
            int start = kits.Count;
            kits.AddRange(database.GetBodyKitsByType(type).OfType<BodyKitData>());
            if (kits.Count > start) headers.Add(new(GetHeaderTitle(type), start));
        }
        // Worn gives up to one position for each type, since a car wears a front bumper and a
        // fender at once. A type whose saved id is not in the list gives -1 and is filtered out.
        Offer(new()
        {
            Choices = [.. kits.Select(static kit => new PartChoice(kit.store, kit.kit))], // the heading says what kind of part it is
            Headers = [.. headers],
            Worn = () => OrderedBodyKitTypes
                .Select(type => kits.FindIndex(kit => kit.bodyKitType == type && kit.netId == GetCurrentBodyKitIndex(type)))
                .Where(static index => index >= 0),
            Preview = index =>
            {
                // The camera turns first to the side where the kit sits, as neighbours in the list
                // can belong to different ends of the car.
                UpdateCameraView(kits[index].bodyKitType);
                SetCurrentBodyKitIndex(kits[index].bodyKitType, kits[index].netId);
            },
        });
    }

    static string GetHeaderTitle(BodyKitType type) => type switch
    {
        BodyKitType.FrontBumper => "Front Bumper",
        BodyKitType.RearBumper => "Rear Bumper",
        BodyKitType.SideSkirts => "Side Skirts",
        _ => type.ToString(),
    };

    /// <summary>
    /// The front bumper has no case of its own and gets the default view.
    /// </summary>
    static void UpdateCameraView(BodyKitType type) => Look(type switch
    {
        BodyKitType.RearBumper => CustomizationViewType.Rear,
        BodyKitType.SideSkirts => CustomizationViewType.SideRear,
        BodyKitType.Fender => CustomizationViewType.SideFront,
        _ => CustomizationViewType.Default,
    });

    static int GetCurrentBodyKitIndex(BodyKitType type) => type switch
    {
        BodyKitType.FrontBumper => Values.FrontBumperId,
        BodyKitType.RearBumper => Values.RearBumperId,
        BodyKitType.SideSkirts => Values.SideSkirtId,
        _ => Values.FenderId,
    };

    /// <summary>
    /// Must name the same value for a type as GetCurrentBodyKitIndex, or a previewed kit would not
    /// be found as the worn one.
    /// </summary>
    static void SetCurrentBodyKitIndex(BodyKitType type, int id)
    {
        switch (type)
        {
            case BodyKitType.FrontBumper: Values.FrontBumperId = id; break;
            case BodyKitType.RearBumper: Values.RearBumperId = id; break;
            case BodyKitType.SideSkirts: Values.SideSkirtId = id; break;
            default: Values.FenderId = id; break;
        }
    }
}
