using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Cameras.Drone;

/// <summary>Keeps a photo with the game's own files, and puts a copy among the player's pictures.</summary>
public static class DevicePhotoGallery
{
    const string AndroidAlbum = "Kestrava";

    /// <returns>the folder in which the player finds it; none when there was no picture</returns>
    public static string? SavePng(byte[]? pngBytes, string fileName)
    {
        if (pngBytes is not { Length: > 0 })
        {
            GameLog.Warn("[DevicePhotoGallery] Empty PNG.");
            return null;
        }
        string path = PersistentDataPathHelper.GetSaveFilePath("Photos", fileName);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllBytes(path, pngBytes);
        GameLog.Info("[DevicePhotoGallery] Saved: " + path);
        return Publish(path, fileName) ?? Path.GetDirectoryName(path);
    }

    /// <summary>A player without a folder for pictures still has the photo.</summary>
    static string? Publish(string path, string fileName)
    {
        try
        {
            string pictures = Environment.GetFolderPath(Environment.SpecialFolder.MyPictures, Environment.SpecialFolderOption.DoNotVerify);
            if (pictures.Length == 0) return null;
            string album = Directory.CreateDirectory(Path.Combine(pictures, AndroidAlbum)).FullName;
            File.Copy(path, Path.Combine(album, fileName), overwrite: true);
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
