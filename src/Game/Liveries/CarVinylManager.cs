using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Liveries;

/// <summary>
/// The decals on the body and the windows of a car. The player's own are painted from their records at full resolution. Those of other players, and the
/// livery of a car bought from another player, are downloaded as finished pictures.
/// </summary>
public sealed partial class CarVinylManager : Component
{
    const int OwnBody = 2048, OwnWindows = 768, OthersBody = 896, OthersWindows = 320, OthersPlate = 520; // pixels; 63 MB with seven other cars

    const float PauseBetweenPictures = 1, PauseWithoutLine = 10; // seconds

    [Needed] public CarManager carManager = null!;

    readonly Layer body = new(VinylTarget.CarBody, OwnBody, OthersBody), windows = new(VinylTarget.Window, OwnWindows, OthersWindows);
    readonly Layer plate = new(VinylTarget.LicensePlate, 0, OthersPlate); // the player's own is painted by the plate manager
    readonly Rounds sharing = new();
    bool hasOffered, waitsForLogin, isLineOut;
    static readonly HashSet<string> lookedAfter = []; // own cars whose pictures were checked on the server in this run of the game
    static SemaphoreSlim line = new(1);
    VinylTarget? edited; // the layer that shows the editor's picture

    /// <summary>What one layer shows, so that nothing is painted or loaded twice.</summary>
    sealed class Layer(VinylTarget target, int ownPixels, int othersPixels)
    {
        public readonly VinylTarget Target = target;
        public readonly int OwnPixels = ownPixels, OthersPixels = othersPixels;
        public object? Shown; // the records, or the id of a picture
        public Texture? Picture;
        public object? Pictured; // what Picture shows, while Shown is still being painted or loaded
        public string? Wanted; // the id that was requested last
        public bool IsLoading;
    }

    static CarVinylManager() => Statics.ResetWith(static () =>
    {
        lookedAfter.Clear();
        line = new(1);
    });

    CarValuesManager Values => carManager.carValuesManager;

    protected override void Started()
    {
        APIManager.OnAuthReady += SendWhatWaits;
        Values.Follow(this, CarValuesManager.PAINT_FLAG, _ => Refresh());
    }

    protected override void Destroyed()
    {
        APIManager.OnAuthReady -= SendWhatWaits;
        foreach (var layer in (Layer[])[body, windows, plate])
            if (layer.Picture != null) layer.Picture.Destroy();
    }

    void Refresh()
    {
        Refresh(body);
        Refresh(windows);
        Refresh(plate);
        OfferOwnOnce();
    }

    /// <summary>
    /// Uploads a livery that was made offline as soon as the player drives online. Each car is also checked once per run of the game, because the server
    /// may have lost a picture.
    /// </summary>
    void OfferOwnOnce()
    {
        if (hasOffered || !Values.IsNetworkedMode || !Values.CanPublishToWire) return;
        bool isKnown = (Values.Vinyls.Length == 0 || Values.VinylTextureId.Length > 0)
            && (Values.WindowVinyls.Length == 0 || Values.WindowVinylTextureId.Length > 0)
            && (Values.LicensePlateVinyls.Length == 0 || Values.LicensePlateVinylTextureId.Length > 0);
        if (lookedAfter.Contains(Values.ownedCarKey) && isKnown) return;
        hasOffered = true;
        RequestOwnedVinylSetSync();
    }

    void Refresh(Layer layer)
    {
        var (records, id) = layer.Target switch
        {
            VinylTarget.CarBody => (Values.Vinyls, Values.VinylTextureId),
            VinylTarget.Window => (Values.WindowVinyls, Values.WindowVinylTextureId),
            _ => ([], Values.CanEdit ? "" : Values.LicensePlateVinylTextureId),
        };
        bool isSold = Values.IsNetworkedMode && !Values.IsOwner; // the new owner's picture then replaces the decals, once there is one
        if (records.Length > 0 && !(isSold && id.Length > 0)) _ = ShowRecords(layer, records);
        else if (id.Length > 0) _ = LoadVinylTextureFromNetworkAsync(layer, id);
        else if (layer.Shown is not null) Show(layer, null, null);
    }

    /// <summary>Shows the editor's preview. Saved pictures that arrive meanwhile do not replace it.</summary>
    public void ShowEdited(VinylTarget target, Texture picture)
    {
        edited = target;
        Wear(target, picture);
    }

    /// <summary>Called when the editor closes; shows the saved livery again.</summary>
    /// <param name="last">the editor's picture, which stays on the car until the saved decals are painted</param>
    public void ShowOwnLivery(VinylTarget target, Texture? last)
    {
        edited = null;
        if (target == VinylTarget.LicensePlate) carManager.carLicensePlateManager.SetPreviewVinylTexture(null);
        else
        {
            var layer = target == VinylTarget.CarBody ? body : windows;
            Refresh(layer);
            bool isPainting = layer.Shown is VinylDecalData?[] && layer.Shown != layer.Pictured;
            if (isPainting && last != null) (layer.Picture, layer.Pictured, last) = (last, last, layer.Picture);
            Wear(layer);
        }
        if (last != null) last.Destroy();
    }

    void Show(Layer layer, object? shown, Texture? picture)
    {
        if (layer.Picture != null && layer.Picture != picture) layer.Picture.Destroy();
        (layer.Shown, layer.Pictured, layer.Picture) = (shown, shown, picture);
        Wear(layer);
    }

    void Wear(Layer layer)
    {
        if (layer.Target != edited) Wear(layer.Target, layer.Picture);
    }

    void Wear(VinylTarget target, Texture? picture)
    {
        if (target == VinylTarget.CarBody) carManager.carPaintManager.SetOverlayTexture(picture);
        else if (target == VinylTarget.Window) carManager.carPaintManager.SetWindowOverlayTexture(picture);
        else carManager.carLicensePlateManager.SetPreviewVinylTexture(picture);
    }

    // ---- the player's own liveries

    async Task ShowRecords(Layer layer, VinylDecalData?[] records)
    {
        if (ReferenceEquals(layer.Shown, records)) return;
        layer.Shown = records;
        var picture = await Paint(layer.Target, records, layer.OwnPixels);
        if (picture != null) await Renderer.Send(picture);
        if (this != null && ReferenceEquals(layer.Shown, records)) Show(layer, records, picture);
        else if (picture != null) picture.Destroy();
    }

    async Task<Texture?> Paint(VinylTarget target, VinylDecalData?[] records, int pixels)
    {
        if (References.VinylDatabase is not { } catalogue || !CarContent.HasCar(Values.carId)) return null;
        return await VinylPainter.PaintLivery(records, catalogue, target == VinylTarget.CarBody ? CarContent.Car(Values.carId).PaintWays : [], pixels);
    }

    // ---- liveries of other players

    public void OnNetworkedVinylIdChanged(string vinylId) => Refresh(body);
    public void OnNetworkedWindowVinylIdChanged(string vinylId) => Refresh(windows);
    public void OnNetworkedLicensePlateVinylIdChanged(string vinylId) => Refresh(plate);

    /// <summary>Loads one picture at a time. If a player keeps changing a livery, the pictures in between are skipped.</summary>
    async Task LoadVinylTextureFromNetworkAsync(Layer layer, string id)
    {
        if (id.Equals(layer.Shown) || APIManager.Instance == null || VinylTextureHandler.GetVinylUrlPath(id).Length == 0) return;
        object? worn = layer.Shown;
        layer.Shown = layer.Wanted = id;
        if (layer.IsLoading) return;
        layer.IsLoading = true;
        for (string? next = id; next is not null; next = this != null && layer.Wanted != next ? layer.Wanted : null)
        {
            if (await Load(layer, next)) worn = next;
            else if (next.Equals(layer.Shown)) layer.Shown = worn; // the old picture stays, and the next change tries again
            await Task.Delay(TimeSpan.FromSeconds(PauseBetweenPictures), Clock.Source);
        }
        layer.IsLoading = false;
    }

    async Task<bool> Load(Layer layer, string id)
    {
        byte[]? file = await Worker.Run(() => VinylTextureHandler.TryReadVinylPngBytes(id));
        while (file is null && this != null && id.Equals(layer.Shown))
        {
            file = await DownloadInTurn(layer, id);
            if (file is null) await Task.Delay(TimeSpan.FromSeconds(PauseWithoutLine), Clock.Source);
            else if (this != null && Values.IsOwner && file.Length > 0) await Worker.Run(() => VinylTextureHandler.TryWritePngBytes(id, file));
        }
        var picture = file is not { Length: > 0 } ? null : await Worker.Run(() => VinylPicture.CreateTextureFromBytes(file, layer.OthersPixels));
        if (picture != null) await Renderer.Send(picture);
        if (picture == null) return false;
        if (this == null || !id.Equals(layer.Shown))
        {
            picture.Destroy();
            return false;
        }
        Show(layer, id, picture);
        GameLog.Info($"[CarVinylManager] Applied network {$"{(VinylType)layer.Target}".ToLowerInvariant()} vinyl {id}");
        return true;
    }

    /// <summary>
    /// Downloads one picture at a time: on a slow connection, parallel downloads would all time out. Returns an empty array if the picture is no longer
    /// wanted.
    /// </summary>
    async Task<byte[]?> DownloadInTurn(Layer layer, string id)
    {
        var turn = line;
        await turn.WaitAsync();
        try
        {
            if (this == null || !id.Equals(layer.Shown)) return [];
            return await VinylTextureHandler.DownloadTextureFromNetworkAsync(VinylTextureHandler.GetVinylUrlPath(id));
        }
        finally
        {
            turn.Release();
        }
    }
}
