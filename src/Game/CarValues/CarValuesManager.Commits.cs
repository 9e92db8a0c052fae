using Kestrava.Game.Saves;

namespace Kestrava.Game.CarValues;

/// <summary>
/// What a player changes in the workshop is live at once, but saved only when confirmed. A commit writes the save file of an owned car and nothing
/// else; it returns false, with file and live values untouched, when the car would not be drivable or is somebody else's.
/// </summary>
public sealed partial class CarValuesManager
{
    /// <summary>The present looks, as a copy of their own.</summary>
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
        snapshot.licensePlateTemplateId = NormalizeLicensePlateTemplateId(stored.licensePlateTemplateId);
        snapshot.windowVinyls = stored.windowVinyls;
        snapshot.windowVinylTextureId = stored.windowVinylTextureId;
    }

    /// <summary>The decals of one layer with the hash of their baked picture; an empty hash wipes the picture.</summary>
    public bool CommitVinylAppearanceFromLive(VinylTarget target, string textureHash)
    {
        if (!CanCommit) return false;
        bool wipes = textureHash.Length == 0;
        if (!Patch(file =>
        {
            if (file.carValues.visual is not { } stored) return; // and so not drivable, which keeps the file as it is
            StoreDecals(stored, target, wipes);
            CarJsonHandler.ApplyVinylHash(file, TypeOf(target), textureHash);
        })) return false;
        if (wipes) ClearLiveTexture(target);
        Log($"Persist vinyl '{ownedCarKey}' target={target} wipe={wipes}");
        return true;
    }

    void StoreDecals(VisualData stored, VinylTarget target, bool wipes)
    {
        switch (target)
        {
            case VinylTarget.Window:
                stored.windowVinyls = WindowVinyls;
                if (wipes) stored.windowVinylTextureId = "";
                break;
            case VinylTarget.CarBody:
                stored.vinyls = Vinyls;
                if (wipes) stored.vinylTextureId = "";
                break;
            default:
                stored.licensePlateVinyls = LicensePlateVinyls;
                stored.licensePlateTemplateId = LicensePlateTemplateId;
                if (wipes) stored.licensePlateVinylTextureId = "";
                break;
        }
    }

    /// <summary>Only of a layer without decals: the others see the old picture until the new one has been sent.</summary>
    void ClearLiveTexture(VinylTarget target)
    {
        if (target == VinylTarget.Window && WindowVinyls.Length == 0) WindowVinylTextureId = "";
        if (target == VinylTarget.CarBody && Vinyls.Length == 0) VinylTextureId = "";
        if (target == VinylTarget.LicensePlate && LicensePlateVinyls.Length == 0) LicensePlateVinylTextureId = "";
    }

    static VinylType TypeOf(VinylTarget target) => target switch
    {
        VinylTarget.CarBody => VinylType.Paint,
        VinylTarget.Window => VinylType.Window,
        _ => VinylType.LicensePlate,
    };

    public bool CommitSuspensionFromLive()
    {
        if (!CanCommit || !Patch(file => file.carValues.suspensionSettings = SuspensionSettings)) return false;
        Log($"Persist suspension '{ownedCarKey}'");
        return true;
    }

    bool CanCommit => CanEdit && ownedCarKey.Length > 0;
    bool Patch(Action<CarSaveFileData> change) => CarJsonHandler.TryPatchDocument(ownedCarKey, change, createIfMissing: false);

    // ---- looks that come back as soon as this peer may publish again

    VisualData? pendingVisualRevert;

    public bool HasPendingVisualRevert => pendingVisualRevert is not null;

    /// <summary>Replaces an earlier request; null takes it back.</summary>
    public void RequestPendingVisualRevert(VisualData? snapshot) => pendingVisualRevert = snapshot;

    public void TryFlushPendingVisualRevert()
    {
        if (pendingVisualRevert is not { } snapshot || !CanPublishToWire) return;
        pendingVisualRevert = null;
        ApplyVisualData(snapshot, notify: true);
    }
}
