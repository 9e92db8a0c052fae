using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Liveries;

// Loads the edited decals from the car's document and saves them there.
public sealed partial class VinylSceneController
{
    const int LongestLivery = 700_000; // characters, about two thousand decals; a car with more could not be sold, and soon not be stored on the server

    VinylDecalData?[] SavedVinyls
    {
        get => target switch
        {
            VinylTarget.CarBody => Values.Vinyls,
            VinylTarget.Window => Values.WindowVinyls,
            _ => Values.LicensePlateVinyls,
        };
        set
        {
            if (target == VinylTarget.CarBody) Values.Vinyls = value;
            else if (target == VinylTarget.Window) Values.WindowVinyls = value;
            else Values.LicensePlateVinyls = value;
        }
    }

    public void RebuildVinylsFromData(IEnumerable<VinylDecalData?> saved)
    {
        vinylEntries.Clear();
        ClearSelection();
        vinylEntries.AddRange(saved.OfType<VinylDecalData>().Where(IsKnown).Select(static decal => new VinylRuntimeEntry(decal.Clone(), isCommitted: true)));
        steps.Clear();
        Change();
    }

    static bool IsKnown(VinylDecalData decal) => References.VinylDatabase?.GetVinylByNetId(decal.netId) is not null;

    /// <summary>Marks the selected decals as paid and saves the livery. If saving fails, they stay unpaid.</summary>
    public bool CommitVinyl()
    {
        var newly = SelectedEntries.Where(static entry => !entry.isCommitted).Select(static entry => (entry, entry.committedReplaceSnapshot)).ToArray();
        foreach (var (entry, _) in newly) (entry.isCommitted, entry.committedReplaceSnapshot) = (true, null);
        if (TryBakeAndCommitCurrentTarget()) return true;
        foreach (var (entry, replaced) in newly) (entry.isCommitted, entry.committedReplaceSnapshot) = (false, replaced);
        return false;
    }

    /// <summary>Removes the selected decals from the car and its save.</summary>
    public bool TakeOff()
    {
        CancelVinyl();
        if (!TryBakeAndCommitCurrentTarget()) return false;
        OnVinylsChanged?.Invoke();
        return true;
    }

    /// <summary>
    /// Saves only paid decals, including those that a preview currently replaces. Decals from a newer version of the game, which this one cannot show, are
    /// kept on top. The picture for the other players is uploaded afterwards.
    /// </summary>
    public bool TryBakeAndCommitCurrentTarget()
    {
        if (carManager == null || Values.HasPendingVisualRevert) return false;
        var (saved, template) = (SavedVinyls, Values.LicensePlateTemplateId);
        SavedVinyls = [.. vinylEntries
            .Select(static entry => entry.isCommitted ? entry.data : entry.committedReplaceSnapshot)
            .OfType<VinylDecalData>().Select(static decal => decal.Clone()),
            .. saved.OfType<VinylDecalData>().Where(static decal => !IsKnown(decal))];
        if (target == VinylTarget.LicensePlate) Values.SetLicensePlateTemplate(currentPlateTemplateId);
        if (SavedVinyls.Length > saved.Length && IsTooLong) InfoToast.Because("This car has no room for more decals.");
        else if (Values.CommitVinylAppearanceFromLive(target))
        {
            ForgetSteps();
            if (carManager.carVinylManager != null) carManager.carVinylManager.RequestOwnedVinylSetSync();
            return true;
        }
        SavedVinyls = saved;
        Values.SetLicensePlateTemplate(template);
        return false;
    }

    bool IsTooLong =>
        LocalSaveJsonSerializer.Serialize((VinylDecalData?[][])[Values.Vinyls, Values.WindowVinyls, Values.LicensePlateVinyls]).Length > LongestLivery;
}
