using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Settings;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Menus;

/// <summary>
/// Hands out what stands in the scene of the lasting interface to the scenes that come and go, and shows the frame rate to who wants it.
/// </summary>
[OnlyOne]
public sealed class PersistentReferenceHolder : Component
{
    public SceneObject? fpsTextObject;
    public SceneObject? upgradePanel, customizePanel, suspensionPanel, maintenancePanel, settingsPanel, storePanel, progressPanel, inventoryPanel, friendPanel;
    public ConfettiOverlayController? confettiOverlayController;
    public ConfirmationPanelController? confirmationPanel;

    public static PersistentReferenceHolder? Instance => Only<PersistentReferenceHolder>.Living;

    /// <summary>The one strip that asks on all screens.</summary>
    public static ConfirmationPanelController ConfirmationPanel => Instance!.confirmationPanel!;

    protected override void Enabled()
    {
        ApplyCurrentSettings();
        ControlSettingsRuntime.SettingsChanged += HandleSettings;
    }

    protected override void Disabled() => ControlSettingsRuntime.SettingsChanged -= HandleSettings;

    void HandleSettings(ControlSettingsRuntime.SettingsChange change)
    {
        if (change.ShowFpsChanged) ApplyFpsVisibility(change.IsShowFps);
    }

    public void ApplyCurrentSettings() => ApplyFpsVisibility(ControlSettingsRuntime.GetIsShowFps());

    public void ApplyFpsVisibility(bool isVisible)
    {
        if (fpsTextObject != null) fpsTextObject.SetActive(isVisible);
    }
}
