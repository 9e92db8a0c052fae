using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Liveries;

/// <summary>A decal in the editor, paid or only previewed.</summary>
public sealed class VinylRuntimeEntry(VinylDecalData data, bool isCommitted)
{
    public VinylDecalData data = data;
    public bool isCommitted = isCommitted;

    /// <summary>The paid decal that this one replaces as a preview.</summary>
    public VinylDecalData? committedReplaceSnapshot;
}

/// <summary>
/// The scene side of the livery editor. It holds the decals of one layer of the player's car, from the lowest to the topmost, and shows every change on the
/// car at once.
/// </summary>
public sealed partial class VinylSceneController : Component
{
    const int BodyPixels = 2048, WindowPixels = 1024, DraftPixels = 1024; // drafts, at a lower resolution, are painted during a drag

    readonly List<VinylRuntimeEntry> vinylEntries = [];
    readonly List<Texture> pictures = [];
    Texture? worn;
    RestingDecals? resting; // only during a drag
    CarManager? carManager;
    CarSkin? skin;
    readonly Rounds painting = new();
    bool? wasKinematic; // as it was before the editor froze the car

    public VinylTarget target { get; private set; }

    /// <summary>Decals were added, removed, changed or reordered, or the selection has changed.</summary>
    public event Action? OnVinylsChanged;

    public int GetVinylCount() => vinylEntries.Count;
    public VinylDecalData? GetVinylDataAtIndex(int index) => IsValid(index) ? vinylEntries[index].data.Clone() : null;
    public bool IsVinylCommittedAt(int index) => IsValid(index) && vinylEntries[index].isCommitted;

    /// <summary>The paid decal that a preview replaces.</summary>
    public VinylInfo? FindReplaced(int index) =>
        IsValid(index) && vinylEntries[index].committedReplaceSnapshot is { } before ? References.VinylDatabase!.GetVinylByNetId(before.netId) : null;

    public bool HasAnyUnpaidVinyl => vinylEntries.Exists(static entry => !entry.isCommitted);

    bool IsValid(int index) => (uint)index < (uint)vinylEntries.Count;
    CarValuesManager Values => carManager!.carValuesManager;

    // ---- the editor opens and closes

    /// <summary>Opens a layer of the player's car for editing. The car is frozen meanwhile.</summary>
    public void EnterLiveryMode(VinylTarget newTarget)
    {
        if (carManager != null && carManager != References.CurrentVehicle.CarManager) ExitLiveryMode(); // the player has another car now: release the old one
        if (carManager == null) wasKinematic = null; // it was about a car that no longer exists
        else if (newTarget != target) ShowOwnLivery();
        carManager = References.CurrentVehicle.CarManager;
        if (carManager == null) return;
        if (!GameState.IsInMenu && carManager.carRigidbody is var body && body != null && wasKinematic is null)
        {
            wasKinematic = body.IsKinematic;
            (body.Velocity, body.AngularVelocity, body.IsKinematic) = (Vector3.Zero, Vector3.Zero, true);
        }
        target = newTarget;
        string model = Values.carId;
        skin = newTarget == VinylTarget.LicensePlate || !CarContent.HasCar(model) ? null
            : new(CarContent.Car(model), Values, newTarget == VinylTarget.CarBody ? CarMaterial.Paint : CarMaterial.Window);
        currentPlateTemplateId = Values.LicensePlateTemplateId;
        RebuildVinylsFromData(SavedVinyls);
    }

    /// <summary>Releases the car and shows its saved livery again.</summary>
    public void ExitLiveryMode()
    {
        if (carManager == null) return;
        vinylEntries.Clear();
        ClearSelection();
        if (wasKinematic is { } was && carManager.carRigidbody != null) carManager.carRigidbody.IsKinematic = was;
        wasKinematic = null;
        ShowOwnLivery();
        (carManager, skin, resting) = (null, null, null);
        foreach (var picture in pictures) picture.Destroy();
        pictures.Clear();
    }

    void ShowOwnLivery()
    {
        if (worn != null) pictures.Remove(worn);
        carManager!.carVinylManager.ShowOwnLivery(target, worn);
        worn = null;
    }

    protected override void Disabled() => ExitLiveryMode();

    // ---- what the car shows

    void Change()
    {
        BakeVinyls();
        Remember();
        OnVinylsChanged?.Invoke();
    }

    public void BakeVinyls() => _ = painting.Ask(Paint);

    /// <summary>Paints on a worker thread. The car always shows a finished picture.</summary>
    async Task Paint()
    {
        if (this == null || carManager == null || References.VinylDatabase is null) return;
        var (layer, car) = (target, carManager);
        var picture = NextPicture();
        await Worker.Run(PreparePainting(picture)); // fails if the editor closes and destroys its pictures before the worker begins
        await Renderer.Send(picture);
        if (this == null || carManager != car || target != layer) return;
        worn = picture;
        car.carVinylManager.ShowEdited(layer, picture);
    }

    /// <summary>A texture that is not on the car at the moment; two take turns.</summary>
    Texture NextPicture()
    {
        var (width, height) = target switch
        {
            VinylTarget.CarBody => IsInteracting ? (DraftPixels, DraftPixels) : (BodyPixels, BodyPixels),
            VinylTarget.Window => (WindowPixels, WindowPixels),
            _ => (PlatePicture.Width, PlatePicture.Height),
        };
        var free = pictures.Find(picture => picture != worn && picture.Width == width && picture.Height == height);
        if (free == null) pictures.Add(free = new(width, height, name: "livery") { Repeats = false });
        return free;
    }

    Action PreparePainting(Texture picture)
    {
        var decals = vinylEntries.Select(static entry => entry.data);
        if (target == VinylTarget.LicensePlate) return PlatePicture.PreparePainting(picture, currentPlateTemplateId, decals);
        var ways = target == VinylTarget.CarBody && CarContent.HasCar(Values.carId) ? CarContent.Car(Values.carId).PaintWays : [];
        if (!IsInteracting)
        {
            resting = null;
            var all = VinylPainter.Prepare(decals, References.VinylDatabase!);
            return () => VinylPainter.Paint(picture, all, ways);
        }
        resting ??= new(picture.Width, vinylEntries, pulled, References.VinylDatabase!, ways);
        var (still, moving) = (resting, VinylPainter.Prepare(pulled.Select(static entry => entry.data), References.VinylDatabase!));
        return () => still.Paint(picture, moving);
    }

    // ---- plates

    int currentPlateTemplateId;

    /// <summary>
    /// Text that still has the default look of the old design takes that of the new one, including paid text that a preview currently replaces.
    /// </summary>
    public void SetPlateTemplate(int templateId)
    {
        templateId = CarValuesManager.NormalizeLicensePlateTemplateId(templateId);
        if (CarValuesManager.NewPlateText(currentPlateTemplateId) is [{ } old] && CarValuesManager.NewPlateText(templateId) is [{ } wanted])
            foreach (var decal in vinylEntries.SelectMany(static entry => (VinylDecalData?[])[entry.data, entry.committedReplaceSnapshot]))
                if (decal is { isText: true } && (decal.color, decal.position, decal.scale) == (old.color, old.position, old.scale))
                    (decal.color, decal.position, decal.scale) = (wanted.color, wanted.position, wanted.scale);
        currentPlateTemplateId = templateId;
        BakeVinyls();
    }

    /// <summary>"None" first, then the design of the player's country, then the others by name.</summary>
    public static List<(int Id, string Name)> GetPlateTemplateDropdownData()
    {
        int own = CarValuesManager.ResolvePreviewLicensePlateTemplateId();
        var designs = (References.PlateTemplateDatabase?.templates ?? []).Where(static design => design.netId > 0)
            .OrderBy(design => design.netId != own).ThenBy(static design => design.name, StringComparer.OrdinalIgnoreCase);
        return [(0, "None"), .. designs.Select(static design => (design.netId, design.name.Length > 0 ? design.name : $"Template {design.netId}"))];
    }
}
