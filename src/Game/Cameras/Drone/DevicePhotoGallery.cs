using Kestrava.Engine.Content;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Cameras.Drone;

/// <summary>Keeps a photo with the game's own files, and puts a copy among the player's pictures.</summary>
public static class DevicePhotoGallery
{
    const string AndroidAlbum = "Kestrava";

    /// <returns>the folder in which the player finds the photo; null if there was no picture</returns>
    public static string? SavePng(byte[]? pngBytes, string fileName)
    {
        if (pngBytes is not { Length: > 0 })
        {
            GameLog.Warn("[DevicePhotoGallery] Empty PNG.");
            return null;
        }
        string path = PersistentDataPathHelper.GetSaveFilePath("Photos", fileName);
        Write(path, pngBytes);
        GameLog.Info("[DevicePhotoGallery] Saved: " + path);
        return Publish(pngBytes, fileName) ?? Path.GetDirectoryName(path);
    }

    /// <summary>Atomic, so that on a full disk no half-written photo takes up the space that saves need.</summary>
    static void Write(string path, byte[] pngBytes) => Storage.WriteAtomically(path, pngBytes, flush: false);

    /// <summary>Copies the photo to the player's pictures. If that fails, the photo still exists among the game's files.</summary>
    static string? Publish(byte[] pngBytes, string fileName)
    {
        try
        {
            string pictures = Environment.GetFolderPath(Environment.SpecialFolder.MyPictures, Environment.SpecialFolderOption.DoNotVerify);
            if (pictures.Length == 0) return null;
            string album = Path.Combine(pictures, AndroidAlbum);
            Write(Path.Combine(album, fileName), pngBytes);
            GameLog.Info("[DevicePhotoGallery] Gallery: " + album);
            return album;
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Warn("[DevicePhotoGallery] Gallery insert failed: " + fileName + ", " + fault.Message);
            return null;
        }
    }
}
