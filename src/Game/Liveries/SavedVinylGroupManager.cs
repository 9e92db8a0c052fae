/*
 * Keeps the player's decal groups in one JSON file, names new ones and recognises a group that is
 * already saved. The first call of GetAllGroups loads them into data; adding or removing a group
 * changes data, and Write then stores the whole list again. Groups are compared by a text key for
 * each decal.
 */
using System.Globalization;
using System.Numerics;
using System.Text.Json;
using System.Text.RegularExpressions;
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarValues;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Liveries;

public sealed class SavedVinylGroup
{
    public string id = "", name = "";
    public string? thumbnailFileName; // from older versions of the game; thumbnails are painted from the decals now
    public List<VinylDecalData> vinyls = [];
    public bool isOfPlate; // sizes are in plate units, which would be metres high on a car
}

public sealed class SavedVinylGroupsData
{
    public List<SavedVinylGroup> groups = [];
}

/// <summary>Groups of decals that the player has saved. They fit every car and stay on this device.</summary>
public static partial class SavedVinylGroupManager
{
    static readonly JsonSerializerOptions readable = new(LocalSaveJsonSerializer.Options) { WriteIndented = true };

    /// <summary>
    /// Null until the first load. A reset makes it null again, so that the next GetAllGroups reads
    /// the file.
    /// </summary>
    static SavedVinylGroupsData? data;

    static SavedVinylGroupManager() => Statics.ResetWith(static () => data = null);

    static string SaveFilePath => PersistentDataPathHelper.GetSaveFilePath("saved_vinyl_groups.json");

    /// <summary>
    /// This is the live list, not a copy: saving or removing a group while looping over it breaks
    /// the loop.
    /// </summary>
    public static IReadOnlyList<SavedVinylGroup> GetAllGroups() => (data ??= LoadGroups()).groups;

    /// <summary>Reads the backup copy if the file is damaged. If both are, the file is set aside, so that the next save does not overwrite it.</summary>
    static SavedVinylGroupsData LoadGroups()
    {
        if (!SealedFile.Exists(SaveFilePath)) return new();
        if ((Read(SaveFilePath) ?? Read(SealedFile.CopyOf(SaveFilePath))) is { } saved) return saved;
        LocalSaveMaintenance.TryDeleteFile(SaveFilePath);
        LocalSaveMaintenance.NoteLoss();
        return new();
    }

    static SavedVinylGroupsData? Read(string path)
    {
        try
        {
            var saved = JsonSerializer.Deserialize<SavedVinylGroupsData>(File.ReadAllBytes(path), readable);
            // Other methods use names and decals without null checks, so a single null among them
            // rejects the whole file. An empty list of groups passes.
            return saved?.groups?.TrueForAll(static group => group is { name: not null, vinyls: { } decals } && !decals.Contains(null!)) == true ? saved : null;
        }
        catch (Exception fault) when (fault is JsonException or IOException or UnauthorizedAccessException)
        {
            Log.Error($"Failed to load saved vinyl groups: {fault.Message}");
            return null;
        }
    }

    public static void SaveGroup(IEnumerable<VinylDecalData> decals, bool isOfPlate = false)
    {
        // Called only to fill data, which is null before the first load.
        GetAllGroups();
        // The decals are cloned, so that later changes to the originals do not reach the saved
        // group.
        data!.groups.Add(new()
        {
            id = Guid.NewGuid().ToString(), name = GenerateGroupName(), vinyls = [.. decals.Select(static decal => decal.Clone())], isOfPlate = isOfPlate,
        });
        Write();
    }

    public static void RemoveGroup(string id)
    {
        GetAllGroups();
        data!.groups.RemoveAll(group => group.id == id);
        Write();
    }

    static void Write()
    {
        // After a failed write the change stays in memory, and the next write that succeeds
        // includes it.
        if (SealedFile.Write(SaveFilePath, JsonSerializer.SerializeToUtf8Bytes(data, readable))) return;
        Log.Error($"Failed to save vinyl groups: {SaveFilePath} could not be written");
        InfoToast.Show(LocalSaveFileUtil.NoRoom, seconds: 5);
    }

    [GeneratedRegex(@"^Vinyl(\d+)(?:-\d+)?$")]
    private static partial Regex NumberedName();

    /// <summary>
    /// Goes one above the highest number in use and does not fill gaps: "Vinyl2", "Vinyl7-1" and
    /// "Flames" lead to "Vinyl8", no groups to "Vinyl1".
    /// </summary>
    public static string GenerateGroupName()
    {
        int last = 0;
        foreach (var group in GetAllGroups())
            if (NumberedName().Match(group.name) is { Success: true } match && int.TryParse(match.Groups[1].ValueSpan, out int number))
                last = Math.Max(last, number);
        return $"Vinyl{last + 1}";
    }

    // ---- comparing groups; their position on the car does not matter

    public static bool IsGroupAlreadySaved(IReadOnlyList<VinylDecalData> current) =>
        current.Count > 1 && GetAllGroups().Any(group => AreGroupsEquivalent(group.vinyls, current));

    public static bool AreGroupsEquivalent(IReadOnlyList<VinylDecalData> a, IReadOnlyList<VinylDecalData> b) =>
        a.Count == b.Count && BuildCanonicalKeys(a).SequenceEqual(BuildCanonicalKeys(b), StringComparer.Ordinal);

    /// <summary>
    /// Subtracting the centre removes the position: decals at x 1 and 3 give -1 and 1, and so do
    /// decals at 5 and 7. Sorting makes the order of the decals irrelevant. The maximum avoids a
    /// division by zero for an empty list.
    /// </summary>
    static IEnumerable<string> BuildCanonicalKeys(IReadOnlyList<VinylDecalData> decals)
    {
        var center = decals.Aggregate(Vector3.Zero, static (sum, decal) => sum + decal.position) / Math.Max(decals.Count, 1);
        return decals.Select(decal => BuildCanonicalKey(decal, decal.position - center)).Order(StringComparer.Ordinal);
    }

    /// <summary>
    /// Rotation is brought into one turn and kept in tenths of a degree, so -90 and 270 both give
    /// 2700. Pipes in the text are escaped because they separate the fields.
    /// </summary>
    static string BuildCanonicalKey(VinylDecalData decal, Vector3 away) => string.Create(CultureInfo.InvariantCulture,
        $"{decal.netId}|{Quantize(away.X)}|{Quantize(away.Y)}|{Maths.RoundToInt(Maths.Repeat(decal.rotation, 360) * 10)}|"
        + $"{Quantize(decal.scale.X)}|{Quantize(decal.scale.Y)}|"
        + $"{new NetworkColor(decal.color).ToHex()}|{decal.isText}|{decal.text?.Replace("|", "\\|")}|{decal.isBold}|{decal.isItalic}|{decal.fontId}");

    /// <summary>
    /// Rounding to thousandths absorbs small float errors: 0.1234 and 0.1233 both give 123.
    /// </summary>
    static int Quantize(float value) => Maths.RoundToInt(value * 1000);
}
