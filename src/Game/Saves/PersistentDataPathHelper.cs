/*
 * Builds paths below Storage.DataFolder; as Path.Combine works, a rooted part discards the folder
 * and whatever precedes it.
 */
using Kestrava.Engine.Content;

namespace Kestrava.Game.Saves;

/// <summary>Where saves lie.</summary>
public static class PersistentDataPathHelper
{
    public static string GetEffectivePersistentDataPath() => Storage.DataFolder;
    public static string GetSaveFilePath(params ReadOnlySpan<string> pathParts) => Path.Combine([Storage.DataFolder, .. pathParts]);
}
