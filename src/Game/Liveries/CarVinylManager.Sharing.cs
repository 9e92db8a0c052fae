using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Liveries;

// Uploads the player's liveries as finished pictures, which the other players' games download.
public sealed partial class CarVinylManager
{
    const int LongestFile = 2 << 20; // bytes; the server refuses twice as much, and a slow connection would time out

    /// <summary>Uploads the pictures that the server lacks and publishes the ids of all three to the room.</summary>
    public void RequestOwnedVinylSetSync() => _ = sharing.Ask(ShareAsync);

    void SendWhatWaits()
    {
        if (waitsForLogin) RequestOwnedVinylSetSync();
    }

    async Task ShareAsync()
    {
        if (this == null || Values.ownedCarKey.Length == 0 || APIManager.Instance == null) return;
        waitsForLogin = !APIManager.IsLoggedIn;
        if (waitsForLogin) return;
        byte[]?[] files =
        [
            await Draw(VinylTarget.CarBody, Values.Vinyls, OwnBody),
            await DrawPlate(),
            await Draw(VinylTarget.Window, Values.WindowVinyls, OwnWindows),
        ];
        string[]? ids = null;
        while (this != null && !sharing.IsAskedAgain && (ids = await ResolveBulkSyncAsync(files)) is null && isLineOut)
            await Task.Delay(TimeSpan.FromSeconds(PauseWithoutLine), Clock.Source);
        if (this == null || sharing.IsAskedAgain) return;
        waitsForLogin = ids is null; // until then the other players see the previous livery
        if (ids is null) return;
        lookedAfter.Add(Values.ownedCarKey);
        if (!Values.CanPublishToWire) Values.TellLater();
        (Values.VinylTextureId, Values.LicensePlateVinylTextureId, Values.WindowVinylTextureId) = (ids[0], ids[1], ids[2]);
        if (IsSaved(ids)) return;
        CarJsonHandler.TryPatchDocument(Values.ownedCarKey, document =>
        {
            if (document.carValues.visual is { } looks)
                (looks.vinylTextureId, looks.licensePlateVinylTextureId, looks.windowVinylTextureId) = (ids[0], ids[1], ids[2]);
        }, createIfMissing: false);
    }

    bool IsSaved(string[] ids) => CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(Values.ownedCarKey))?.carValues.visual is { } looks
        && ids.SequenceEqual([looks.vinylTextureId, looks.licensePlateVinylTextureId, looks.windowVinylTextureId]);

    /// <summary>Draws a layer as a file. If that is too large, as with a thousand decals, it is drawn again at half the width.</summary>
    async Task<byte[]?> Draw(VinylTarget target, VinylDecalData?[] records, int pixels)
    {
        byte[]? file = records.Length > 0 && await Paint(target, records, pixels) is Texture picture ? await ToFile(picture) : null;
        return file is { Length: > LongestFile } ? await Draw(target, records, pixels / 2) : file;
    }

    /// <summary>A blank plate is drawn too, because others show a standard number until they have its picture.</summary>
    Task<byte[]> DrawPlate()
    {
        var picture = PlatePicture.New();
        PlatePicture.Paint(picture, Values.LicensePlateTemplateId, Values.LicensePlateVinyls);
        return ToFile(picture);
    }

    static async Task<byte[]> ToFile(Texture picture)
    {
        byte[] file = await Worker.Run(() => VinylPicture.Write(picture));
        picture.Destroy();
        return file;
    }

    /// <summary>
    /// Returns the ids of the three pictures, or null if the server did not take them all. A layer without decals keeps its id, which may have come with a
    /// bought car.
    /// </summary>
    async Task<string[]?> ResolveBulkSyncAsync(byte[]?[] files)
    {
        string key = Values.ownedCarKey;
        string[] hashes = await Worker.Run(() => files.Select(static file => file is null ? "" : VinylTextureHandler.CalculateHash(file)).ToArray());
        var known = await APIManager.Instance!.CheckVinylHashesBulkAsync(
            [.. hashes
                .Select((hash, layer) => new APIManager.VinylHashCheckRequest(key, VinylTextureHandler.GetServerVinylTypeCode((VinylType)layer), hash))
                .Where(static check => check.FileHash.Length > 0)]);
        if (!known.IsSuccess) return Refuse(key, known);
        string[] ids = [Values.VinylTextureId, Values.LicensePlateVinylTextureId, Values.WindowVinylTextureId];
        for (int layer = 0; layer < files.Length; layer++)
        {
            if (files[layer] is not { } file) continue;
            string? id = known.Data!.Checks!.Find(answer => answer.Exists && answer.FileHash == hashes[layer]
                && answer.VinylType == VinylTextureHandler.GetServerVinylTypeCode((VinylType)layer))?.VinylTextureId;
            if (id is null)
            {
                (id, var answer) = await VinylTextureHandler.UploadTextureBytesToServerAsync(key, (VinylType)layer, file);
                if (id is null) return Refuse(key, answer);
            }
            ids[layer] = id;
        }
        return ids;
    }

    string[]? Refuse(string key, APIManager.IApiResponse answer)
    {
        isLineOut = APIManager.IsRetryableAuthFailure(answer);
        Log.Warn($"[CarVinylManager] Vinyl bulk sync failed for '{key}': {answer.Error}");
        return null;
    }
}
