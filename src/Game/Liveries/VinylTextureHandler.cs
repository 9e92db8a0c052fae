using System.Security.Cryptography;
using Kestrava.Engine.Content;
using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Liveries;

/// <summary>
/// Liveries on the server: finished pictures, identified by a hash of their content. Those that came with a bought car, and cannot be painted again, are
/// also kept on this device. An id always means the same picture.
/// </summary>
public static class VinylTextureHandler
{
    const string BaseDirectory = "VinylTextures";

    /// <summary>
    /// The path of a picture on the server, or empty if the id is invalid. Ids come from other players, so only letters, digits, "-" and "_" are allowed in
    /// the address.
    /// </summary>
    public static string GetVinylUrlPath(string id) =>
        id.Length > 0 && id.All(static letter => char.IsAsciiLetterOrDigit(letter) || letter is '-' or '_') ? "/vinyls/" + id : "";

    public static int GetServerVinylTypeCode(VinylType vinylType) => (int)vinylType + 1;

    public static string CalculateHash(byte[] file) => Convert.ToHexStringLower(SHA256.HashData(file));

    // ---- on this device; the id must have passed GetVinylUrlPath

    static string GetTexturePath(string id) => PersistentDataPathHelper.GetSaveFilePath(BaseDirectory, id + ".png");

    public static byte[]? TryReadVinylPngBytes(string id)
    {
        try
        {
            return File.Exists(GetTexturePath(id)) ? File.ReadAllBytes(GetTexturePath(id)) : null;
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Warn($"[VinylTextureHandler] Failed reading vinyl bytes at {GetTexturePath(id)}: {fault.Message}");
            return null;
        }
    }

    public static void TryWritePngBytes(string id, byte[] png)
    {
        try
        {
            Storage.WriteAtomically(GetTexturePath(id), png);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Warn($"[VinylTextureHandler] Failed writing vinyl bytes at {GetTexturePath(id)}: {fault.Message}");
        }
    }

    // ---- on the server

    /// <summary>Returns an empty array if the server has no such picture, and null if it could not be reached.</summary>
    public static async Task<byte[]?> DownloadTextureFromNetworkAsync(string path)
    {
        GameLog.Info($"[VinylTextureHandler] Downloading texture from {path}");
        var answer = await APIManager.Instance!.DownloadVinylTextureAsync(path);
        if (answer is { IsSuccess: true, Data: { Length: > 0 } file }) return file;
        if (answer.StatusCode == 404) GameLog.Info($"[VinylTextureHandler] Texture not found (404): {path}");
        else GameLog.Warn($"[VinylTextureHandler] Download failed: {answer.Error}");
        return answer.StatusCode is 0 or >= 500 ? null : [];
    }

    /// <summary>Returns the id that the server has given, or null if the upload failed.</summary>
    public static async Task<(string? Id, APIManager.IApiResponse Answer)> UploadTextureBytesToServerAsync(string carName, VinylType vinylType, byte[] file)
    {
        GameLog.Info($"[VinylTextureHandler] Uploading {vinylType} vinyl for {carName} ({file.Length} bytes)");
        var answer = await APIManager.Instance!.UploadVinylTextureAsync(carName, file, GetServerVinylTypeCode(vinylType));
        if (answer is { IsSuccess: true, Data: { Success: true, VinylTextureId: { } id } })
        {
            GameLog.Info($"[VinylTextureHandler] Upload success. ID: {id}");
            return (id, answer);
        }
        GameLog.Error($"[VinylTextureHandler] Upload failed: {answer.Error}");
        return (null, answer);
    }
}
