using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Settings;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Menus;

/// <summary>
/// Gives scenes that come and go access to the persistent interface, and shows the frame rate if the player wants it.
/// </summary>
[OnlyOne]
public sealed class PersistentReferenceHolder : Component
{
    public SceneObject? fpsTextObject;
    public SceneObject? upgradePanel, customizePanel, suspensionPanel, maintenancePanel, settingsPanel, storePanel, progressPanel, inventoryPanel, friendPanel;
    public ConfettiOverlayController? confettiOverlayController;
    public ConfirmationPanelController? confirmationPanel;

    public static PersistentReferenceHolder? Instance => Only<PersistentReferenceHolder>.Living;

    /// <summary>The strip for questions that all screens share.</summary>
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
