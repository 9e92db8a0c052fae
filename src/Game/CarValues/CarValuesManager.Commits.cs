using Kestrava.Game.Catalogues;
using Kestrava.Game.Saves;

namespace Kestrava.Game.CarValues;

/// <summary>
/// What a player changes in the workshop is live at once, but saved only when confirmed. A commit writes the save file of an owned car and nothing else. It
/// returns false and changes nothing if the car would not be drivable or belongs to another player.
/// </summary>
public sealed partial class CarValuesManager
{
    /// <summary>Returns a copy of the current looks.</summary>
    public VisualData CopyLiveVisual()
    {
        var groups = GetPaintRendererGroups();
        var paints = new PaintDataJson[PaintCount];
        for (int i = 0; i < paints.Length; i++)
        {
            paints[i] = GetPaint(i).ToJson();
            if (i < groups.Length) paints[i].groupName = groups[i].GroupName;
        }
        var visual = new VisualData
        {
            paints = paints,
            strobeLightColorHex = NetworkedStrobeLightColor.ToHex(), neonLightColorHex = NetworkedNeonLightColor.ToHex(),
            vinyls = VinylDecalData.CloneArray(Vinyls),
            licensePlateVinyls = VinylDecalData.CloneArray(LicensePlateVinyls), licensePlateTemplateId = LicensePlateTemplateId,
            windowVinyls = VinylDecalData.CloneArray(WindowVinyls),
        };
        CopyTo(visual);
        return visual;
    }

    /// <summary>The looks with the parts that this version of the game can show.</summary>
    public VisualData FindShownParts()
    {
        var worn = new VisualData();
        CopyTo(worn);
        return KnownParts.Of(worn, carScriptableData);
    }

    /// <summary>Everything but the decals, which have a commit of their own.</summary>
    public bool CommitAppearanceFromLive()
    {
        if (!CanCommit) return false;
        var snapshot = CopyLiveVisual();
        bool hasRadius = CarDriveReady.TryGetDriveReadyRadius(snapshot.rearWheel, out float radius);
        if (!Patch(file =>
        {
            if (file.carValues.visual is { } stored) KeepDecals(stored, snapshot);
            file.carValues.visual = snapshot;
            file.carValues.wheelRadius = hasRadius ? radius : WheelRadius;
            file.NoteChosenLooks();
        })) return false;
        if (hasRadius) WheelRadius = radius;
        Log($"Persist appearance '{ownedCarKey}'");
        return true;
    }

    static void KeepDecals(VisualData stored, VisualData snapshot)
    {
        snapshot.vinyls = stored.vinyls;
        snapshot.vinylTextureId = stored.vinylTextureId;
        snapshot.licensePlateVinyls = stored.licensePlateVinyls;
        snapshot.licensePlateVinylTextureId = stored.licensePlateVinylTextureId;
        snapshot.licensePlateTemplateId = stored.licensePlateTemplateId;
        snapshot.windowVinyls = stored.windowVinyls;
        snapshot.windowVinylTextureId = stored.windowVinylTextureId;
    }

    /// <summary>Saves the decals of one layer. The picture of them that other players see is out of date then, so its id is removed.</summary>
    public bool CommitVinylAppearanceFromLive(VinylTarget target)
    {
        if (!CanCommit) return false;
        if (!Patch(file =>
        {
            if (file.carValues.visual is { } stored) StoreDecals(stored, target); // without looks the car is not drivable, and the file stays as it is
            file.NoteChosenLooks();
        })) return false;
        ClearLiveTexture(target);
        Log($"Persist vinyl '{ownedCarKey}' target={target}");
        return true;
    }

    void StoreDecals(VisualData stored, VinylTarget target)
    {
        switch (target)
        {
            case VinylTarget.Window:
                (stored.windowVinyls, stored.windowVinylTextureId) = (WindowVinyls, "");
                break;
            case VinylTarget.CarBody:
                (stored.vinyls, stored.vinylTextureId) = (Vinyls, "");
                break;
            default:
                (stored.licensePlateVinyls, stored.licensePlateTemplateId) = (LicensePlateVinyls, LicensePlateTemplateId);
                stored.licensePlateVinylTextureId = "";
                break;
        }
    }

    /// <summary>Cleared only if the layer has no decals left; otherwise other players see the old picture until the new one has been sent.</summary>
    void ClearLiveTexture(VinylTarget target)
    {
        if (target == VinylTarget.Window && WindowVinyls.Length == 0) WindowVinylTextureId = "";
        if (target == VinylTarget.CarBody && Vinyls.Length == 0) VinylTextureId = "";
        if (target == VinylTarget.LicensePlate && LicensePlateVinyls.Length == 0) LicensePlateVinylTextureId = "";
    }

    public bool CommitSuspensionFromLive()
    {
        if (!CanCommit || !Patch(file =>
        {
            file.carValues.suspensionSettings = SuspensionSettings;
            file.NoteChosenBuild();
        })) return false;
        Log($"Persist suspension '{ownedCarKey}'");
        return true;
    }

    bool CanCommit => CanEdit && ownedCarKey.Length > 0;
    bool Patch(Action<CarSaveFileData> change) => CarJsonHandler.TryPatchDocument(ownedCarKey, change, createIfMissing: false);

    // ---- looks to restore as soon as this peer may publish again

    VisualData? pendingVisualRevert;

    public bool HasPendingVisualRevert => pendingVisualRevert is not null;

    /// <summary>Replaces an earlier request; null cancels it.</summary>
    public void RequestPendingVisualRevert(VisualData? snapshot) => pendingVisualRevert = snapshot;

    public void TryFlushPendingVisualRevert()
    {
        if (pendingVisualRevert is not { } snapshot || !CanPublishToWire) return;
        pendingVisualRevert = null;
        ApplyVisualData(snapshot, notify: true);
    }
}
