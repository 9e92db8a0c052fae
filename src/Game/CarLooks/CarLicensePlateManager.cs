/*
 * Keeps a plate on the front and rear bumpers and decides which picture they show. Changes to the
 * car's content, its plate values or the player's country lead to RefreshPlatePresentation, which
 * settles template and text, has the slots wear the part and then prints the picture. Picture
 * prefers a finished picture, then painted lettering, then the template's sprite. Lettering is
 * painted asynchronously: Picture starts Letter, which prints again once its result is ready.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.CarLooks.Parts;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Liveries;

namespace Kestrava.Game.CarLooks;

/// <summary>The licence plates of a car, one on each bumper that has a place for it.</summary>
public sealed class CarLicensePlateManager : Component
{
    [Needed] public CarManager carManager = null!;

    PartSlot? front, rear;
    /// <summary>
    /// Handed in through SetPreviewVinylTexture and not destroyed here, whereas lettered belongs to
    /// this component and is destroyed when replaced or at the end.
    /// </summary>
    Texture? baked; // from the plate editor, or from another player
    Texture? lettered; // with the owner's text
    (object Decals, int Design) letteredFrom;

    /// <summary>Path of the plate's picture on the server; empty if there is none.</summary>
    public string VinylPath { get; private set; } = "";

    CarValuesManager Values => carManager.carValuesManager;

    protected override void Created()
    {
        var loader = carManager.carContentLoader;
        if (loader == null) return;
        front = new(loader, part => Put(part, CarSocketType.LicensePlateFront));
        rear = new(loader, part => Put(part, CarSocketType.LicensePlateRear));
        loader.OnExteriorLoaded += _ => RefreshPlatePresentation();
        loader.OnExteriorUnloaded += _ => ClearAllPlates();
        carManager.carSocketManager!.OnSocketTypesChanged += Move;
        Values.OnLicensePlateChanged += Refresh;
        APIManager.OnCountryIso2Ready += Refresh;
    }

    protected override void Destroyed()
    {
        // This event belongs to the type and outlives the car; a handler left on it would keep
        // this component referenced and still call it.
        APIManager.OnCountryIso2Ready -= Refresh;
        ClearAllPlates();
        if (lettered != null) lettered.Destroy();
    }

    void Refresh(CarValuesManager values) => RefreshPlatePresentation();
    void Refresh(string country) => RefreshPlatePresentation();

    public void ClearAllPlates()
    {
        front?.Clear();
        rear?.Clear();
    }

    public void RefreshPlatePresentation()
    {
        var values = Values;
        // Both slots are created together, so a missing front also means no rear: the car has no
        // content loader.
        if (front is null || !values.IsReadyForConsumers || !carManager.carContentLoader!.IsContentLoaded) return;
        if (IsPreview(values) && CarValuesManager.ResolvePreviewLicensePlateTemplateId() is var preview && preview != values.LicensePlateTemplateId)
        {
            // The text is stored before the template, because setting the template re-enters this
            // method. Going from template 3 to 7, the nested call already finds the text for 7,
            // sees that the ids match and carries on to the printing.
            values.LicensePlateVinyls = CarValuesManager.NewPlateText(preview);
            values.SetLicensePlateTemplate(preview); // its event calls this method again
            return;
        }
        if (IsUnowned(values) && values.LicensePlateVinyls.Length == 0)
            values.LicensePlateVinyls = CarValuesManager.NewPlateText(values.LicensePlateTemplateId);
        UpdateLicensePlate(values.LicensePlateId);
        ApplyPlateOverlay();
    }

    /// <summary>A car in the shop shows a plate from the player's country.</summary>
    static bool IsPreview(CarValuesManager values) => IsUnowned(values) && References.CurrentVehicle.CarValuesManager == values;

    /// <summary>
    /// A car that cannot be edited here does not count as unowned even if its key is empty, so no
    /// text is made up for it.
    /// </summary>
    static bool IsUnowned(CarValuesManager values) => values.CanEdit && values.ownedCarKey.Length == 0;

    public void UpdateLicensePlate(int plateId)
    {
        // Id 0 is a real part, licenseplate_0; only negative ids mean no plate.
        string? address = plateId < 0 ? null : $"licenseplate_{plateId}";
        front?.Wear(address);
        rear?.Wear(address);
    }

    void Move(IReadOnlySet<CarSocketType> changed)
    {
        if (changed.Contains(CarSocketType.LicensePlateFront)) front?.Refit();
        if (changed.Contains(CarSocketType.LicensePlateRear)) rear?.Refit();
    }

    /// <summary>
    /// Without a socket the result is empty and that bumper goes bare. A new plate gets its picture
    /// here, since ApplyPlateOverlay reaches only plates that the slots already hold.
    /// </summary>
    IEnumerable<SceneObject> Put(CarPart part, CarSocketType type)
    {
        if (carManager.carSocketManager!.GetSocket(type) is not { } socket) yield break;
        var plate = LicensePlate.Fix(part, socket);
        plate.Get<LicensePlate>()!.SetBaseTexture(Picture());
        yield return plate;
    }

    // ---- what is printed on them

    IEnumerable<LicensePlate> Plates => (rear?.Worn ?? []).Concat(front?.Worn ?? [])
        .Where(static plate => plate != null).Select(static plate => plate.Get<LicensePlate>()!);

    Texture? Picture()
    {
        if (baked != null) return baked;
        if (Values.CanEdit || Values.LicensePlateVinyls.Length > 0) // an owner's plate may be blank
        {
            var wanted = ((object)Values.LicensePlateVinyls, Values.LicensePlateTemplateId);
            // Decals are compared by reference because of the cast to object: a new object with
            // equal content starts another painting, a change inside the same object does not.
            // Until the first painting is done, lettered is null and the template's sprite is
            // shown.
            if (letteredFrom != wanted) _ = Letter(wanted);
            if (lettered != null) return lettered;
        }
        var design = CarValuesManager.TryGetPlateTemplateDatabase()?.GetTemplateByNetId(Values.LicensePlateTemplateId);
        return design is null ? null : CarContent.Picture("plates/" + design.templateSprite);
    }

    /// <summary>Paints the plate on another thread. Until that is done, the plate keeps its old picture.</summary>
    async Task Letter((object Decals, int Design) wanted)
    {
        // Set before the first await, so that further calls of Picture, such as for the second
        // plate, do not start the same painting again.
        letteredFrom = wanted;
        var picture = PlatePicture.New();
        await Worker.Run(PlatePicture.PreparePainting(picture, Values.LicensePlateTemplateId, Values.LicensePlateVinyls));
        await Renderer.Send(picture);
        // While this waited, the component may have been destroyed or other text requested. If B
        // is requested while A is being painted, A finds letteredFrom at B and discards its own
        // picture, which nothing else would destroy.
        if (this == null || letteredFrom != wanted)
        {
            picture.Destroy();
            return;
        }
        // The plates may still show the old picture, so the new one has to be applied right after
        // this.
        if (lettered != null) lettered.Destroy();
        lettered = picture;
        ApplyPlateOverlay();
    }

    public void ApplyPlateOverlay() => ApplyLicensePlateVinylTexture(Picture());

    public void ApplyLicensePlateVinylTexture(Texture? texture)
    {
        foreach (var plate in Plates) plate.SetBaseTexture(texture);
    }

    /// <summary>Shows a finished picture; null returns to the chosen design.</summary>
    public void SetPreviewVinylTexture(Texture? texture)
    {
        baked = texture;
        ApplyPlateOverlay();
    }

    /// <summary>
    /// Reports only a finished picture that was handed in; with lettering or a template's sprite on
    /// the plates it returns false.
    /// </summary>
    public bool TryGetLoadedPlateVinylTexture([System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out Texture? texture) => (texture = baked) != null;

    /// <summary>
    /// Prefers the rear plate, because Plates lists it before the front one.
    /// </summary>
    public bool TryGetAnyPlate([System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out LicensePlate? plate) => (plate = Plates.FirstOrDefault()) != null;

    /// <summary>
    /// Leaves Values untouched, unlike SetLicensePlateVinylTextureId, which also stores the id
    /// there.
    /// </summary>
    public void OnNetworkedLicensePlateVinylIdChanged(string vinylId)
    {
        VinylPath = VinylTextureHandler.GetVinylUrlPath(vinylId);
        carManager.carVinylManager.OnNetworkedLicensePlateVinylIdChanged(vinylId);
    }

    public void SetLicensePlateVinylTextureId(string? textureId)
    {
        VinylPath = VinylTextureHandler.GetVinylUrlPath(textureId ?? "");
        Values.LicensePlateVinylTextureId = textureId ?? "";
    }
}
