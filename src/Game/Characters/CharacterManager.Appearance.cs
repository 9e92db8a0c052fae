using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Realtime;

namespace Kestrava.Game.Characters;

// The character's looks. The peer with state authority sets them, and every peer applies them to its own copy.
public sealed partial class CharacterManager
{
    const int Regions = PersonSurface.Regions, LeastColorText = 6; // characters
    const int FirstModel = 1, LastModel = CharacterContent.Count;

    [Replicated(OnChanged = nameof(ApplyCharacterModel))] public partial int CharacterModelId { get; private set; }

    /// <summary>The character should be visible. Its model may still be loading.</summary>
    [Replicated(OnChanged = nameof(RequestCharacterVisibilityUpdate))] public partial bool CharacterVisible { get; private set; }

    [Replicated, Capacity(Regions)] public partial ReplicatedArray<NetworkColor> CharacterRegionColors { get; }

    /// <summary>Grows with every colour that is written; 0 before the first.</summary>
    [Replicated(OnChanged = nameof(ApplyCharacterRegionColors))] public partial int CharacterRegionColorsVersion { get; private set; }

    public CharacterVisualSwapper? characterVisualSwapper;

    int lastModelForDefaults;
    bool isVehicleContentSuppressed, isVisibilityDirty;
    bool? shownVisible;

    // ---- looks at spawn

    /// <summary>Called while the character spawns. It stays invisible until it has been placed.</summary>
    public void ApplySpawnSelection(int characterModelId, UserDetails? userDetails)
    {
        CharacterModelId = characterModelId is >= FirstModel and <= LastModel ? characterModelId : FirstModel; // saved ids may be from an older version
        CharacterVisible = false;
        ApplySavedCharacterRegionColors(userDetails);
    }

    void ApplySavedCharacterRegionColors(UserDetails? userDetails)
    {
        var saved = userDetails?.SelectedCharacterRegionColors;
        if (saved is not { Count: Regions } || saved.Exists(static color => color is null || color.Length < LeastColorText)) return;
        for (int region = 0; region < Regions; region++) CharacterRegionColors[region] = new(saved[region]);
        CharacterRegionColorsVersion++;
    }

    /// <summary>Runs on every peer once the character has spawned.</summary>
    void ShowAppearance()
    {
        if (characterVisualSwapper != null) characterVisualSwapper.VisualSwapped += HandleVisualSwapped;
        ApplyCharacterModel();
        ApplyCharacterRegionColors();
        ApplyCharacterVisibility();
    }

    // ---- model

    void ApplyCharacterModel()
    {
        if (characterVisualSwapper == null || CharacterModelId < FirstModel) return;
        if (!CharacterRegistryHolder.TryGetCharacterById(CharacterModelId, out var row))
            GameLog.Warn($"[CharacterManager][CharacterModel] No registry entry for id '{CharacterModelId}' on {Name}");
        else if (string.IsNullOrEmpty(row.addressKey))
            GameLog.Warn($"[CharacterManager][CharacterModel] Empty addressKey for id '{CharacterModelId}' on {Name}");
        else
        {
            EnsureDefaultColorsFromRegistry(row);
            characterVisualSwapper.SwapToAddress(row.addressKey);
            RequestCharacterVisibilityUpdate();
        }
    }

    /// <summary>Default colours change with the model; colours chosen by the player stay.</summary>
    void EnsureDefaultColorsFromRegistry(CharacterModelData row)
    {
        if (!HasStateAuthority) return;
        int last = lastModelForDefaults;
        lastModelForDefaults = row.characterId;
        bool isAnother = last != 0 && last != row.characterId;
        bool isUntouched = CharacterRegionColorsVersion == 0
            || isAnother && CharacterRegistryHolder.TryGetCharacterById(last, out var before) && AreCurrentRegionColorsEqualToDefaults(before);
        if (isUntouched) SetRegionColorsFromDefaults(row);
    }

    void SetRegionColorsFromDefaults(CharacterModelData row)
    {
        for (int region = 0; region < Regions; region++) CharacterRegionColors[region] = new(row.GetColor(region));
        CharacterRegionColorsVersion++;
    }

    bool AreCurrentRegionColorsEqualToDefaults(CharacterModelData row)
    {
        for (int region = 0; region < Regions; region++)
            if (CharacterRegionColors[region] != new NetworkColor(row.GetColor(region))) return false;
        return true;
    }

    void HandleVisualSwapped()
    {
        ApplyCharacterShadowSettings();
        ApplyCharacterRegionColors();
        ApplyCharacterVisibility();
        if (characterAnimator.animator is var body && body != null) body.Body.IsFocus = HasStateAuthority;
        var seat = Object.Parent != null ? Object.Parent.Get<IKTransformHandler>() : null;
        characterIKManager.ClearIK();
        if (seat == null) return;
        characterIKManager.SetIK(seat);
        characterAnimator.SetSeated(true);
    }

    /// <summary>Turns the character's own shadow off inside a car, where nobody sees it.</summary>
    void ApplyCharacterShadowSettings()
    {
        if (characterVisualSwapper != null && characterVisualSwapper.characterPaintManager is var paint && paint != null)
            paint.ApplyShadowSettings(!IsInVehicle);
    }

    // ---- colours

    void ApplyCharacterRegionColors()
    {
        if (characterVisualSwapper == null || characterVisualSwapper.characterPaintManager is not CharacterPaintManager paint || paint == null) return;
        Span<Vector4> colors = stackalloc Vector4[Regions];
        for (int region = 0; region < Regions; region++) colors[region] = CharacterRegionColors[region].ToColor();
        paint.ApplyRegionColors(colors);
    }

    public void RequestSetRegionColor(int regionIndex, NetworkColor color)
    {
        if ((uint)regionIndex >= Regions || !HasSpawned) return;
        if (!HasStateAuthority) RPC_SetRegionColor(regionIndex, color);
        else
        {
            SetRegionColor(regionIndex, color);
            ApplyCharacterRegionColors();
        }
    }

    [RemoteCall(Senders.InputAuthority, Receivers.StateAuthority, Key = 3419758555)]
    void SetRegionColor(int regionIndex, NetworkColor color)
    {
        if ((uint)regionIndex >= Regions) return;
        CharacterRegionColors[regionIndex] = color;
        CharacterRegionColorsVersion++;
    }

    // ---- visibility

    public void SetCharacterVisibleState(bool visible)
    {
        if (!HasStateAuthority) return;
        CharacterVisible = visible;
        ApplyCharacterVisibility();
    }

    /// <summary>Hides a character whose car is not visible yet, since it would seem to float in the air.</summary>
    public void SetVehicleContentSuppressed(bool suppressed)
    {
        if (isVehicleContentSuppressed == suppressed) return;
        isVehicleContentSuppressed = suppressed;
        GameLog.Info(suppressed ? "[CharacterManager] Character hidden until car visuals ready." : "[CharacterManager] Character visible (car visuals ready).");
        RequestCharacterVisibilityUpdate();
    }

    /// <summary>Whether the visible part of the car, interior or exterior, has been loaded.</summary>
    static bool IsShown(VehicleManager car)
    {
        var looks = car.carManager.carContentLoader;
        if (looks == null) return true; // a car without visuals
        return !looks.IsVisualSuppressed && (car.vehicleVisualChanger.IsInteriorView ? looks.IsInteriorLoaded : looks.IsContentLoaded);
    }

    void RequestCharacterVisibilityUpdate() => isVisibilityDirty = true;

    /// <summary>Updates the visibility once a frame, however often that was requested.</summary>
    void FlushCharacterVisibilityIfDirty()
    {
        if (isVisibilityDirty) ApplyCharacterVisibility();
    }

    void ApplyCharacterVisibility()
    {
        isVisibilityDirty = false;
        if (characterVisualSwapper == null || !HasSpawned) return;
        bool isSeen = CharacterVisible && !isVehicleContentSuppressed && !characterVisualSwapper.IsSwapInProgress && characterVisualSwapper.IsContentLoaded;
        if (shownVisible == isSeen) return;
        shownVisible = isSeen;
        characterVisualSwapper.SetVisible(isSeen);
        characterAnimator.SetAnimationEnabled(isSeen);
        JoinEmoteUnderway();
    }

    // ---- for developers

    internal void ToggleCharacterVisibility()
    {
        if (HasStateAuthority) SetCharacterVisibleState(!CharacterVisible);
        else GameLog.Warn($"[CharacterManager][CharacterModel] Can't toggle visibility without StateAuthority on {Name}.");
    }

    internal void SwitchCharacterModelRandom()
    {
        if (!HasStateAuthority)
        {
            GameLog.Warn($"[CharacterManager][CharacterModel] Can't switch model without StateAuthority on {Name}.");
            return;
        }
        CharacterModelId = Random.Shared.Next(FirstModel, LastModel + 1);
        ApplyCharacterModel();
    }

    internal void SaveCharacterCustomizationToUserDetails()
    {
        if (UserDetails.Instance is not { } details)
        {
            GameLog.Warn("[CharacterManager][CharacterCustomization] UserDetails is null.");
            return;
        }
        details.SelectedCharacterModelId = CharacterModelId;
        details.SelectedCharacterRegionColors = [.. CharacterRegionColors.ToArray().Select(static color => color.ToHex())];
        UserDetailsJsonHandler.SaveUserDetails(details);
        GameLog.Info("[CharacterManager][CharacterCustomization] Saved SelectedCharacterModelId + 8 region colors to userDetails.json");
    }
}
