/*
 * Keeps a roadside sign showing the next level and its reward, and opens the ladder of its mode
 * when a vehicle enters. Enabling, the end of the wait for the managers, a change of stars and
 * entry all lead to RefreshText, which asks the level controller and hands the answer to the
 * merged text. Entry then passes this sign to the HUD, and disabling tells the controller that the
 * menu was left.
 */
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Entrances;

/// <summary>Opens the ladder of all time trials or drift challenges. Its sign says which level comes next, and what it pays.</summary>
public sealed class EventMenuHologram : HologramObject
{
    public enum MenuType { Unknown, TimeTrialMenu, DriftTrialMenu }

    public MenuType menuType;
    public HologramMergedText? hologramText;
    /// <summary>
    /// Must equal the names in braces in the sign's template, here {a} and {c}; an unknown name is
    /// ignored.
    /// </summary>
    public string levelSlot = "a", rewardSlot = "c";

    public EventMode TargetMode => menuType == MenuType.DriftTrialMenu ? EventMode.DriftChallenge : EventMode.TimeTrial;
    static OfflineLevelSelectController? Controller => OfflineLevelSelectController.Instance;

    public EventMenuHologram() => (responder, requireDriver) = (Responder.Vehicle, true);

    protected override void Enabled()
    {
        UserDetailsJsonHandler.OfflineEventStarsChanged += RefreshText;
        RefreshText();
    }

    protected override void Started() => StartRoutine(WaitForLevels());

    /// <summary>
    /// Enabled may run before the controller exists, and its refresh then changes nothing; this one
    /// catches up.
    /// </summary>
    IEnumerator<Wait> WaitForLevels()
    {
        while (Controller == null || EventSceneRegistry.Instance == null) yield return Wait.NextFrame;
        RefreshText();
    }

    protected override void Disabled()
    {
        UserDetailsJsonHandler.OfflineEventStarsChanged -= RefreshText;
        base.Disabled();
        if (Controller != null) Controller.NotifyMenuExited(Object);
    }

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        base.OnHologramEnter(character, vehicle);
        RefreshText();
        if (menuType == MenuType.Unknown) GameLog.Warn($"[EventMenuHologram] MenuType is not set on '{Name}'.");
        else CanvasElementsManager.Instance?.OpenOfflineEventMenu(closePhone: false, sign: this);
    }

    public void RefreshText()
    {
        // If anything is missing, the sign keeps its previous text.
        if (hologramText == null || Controller == null || !Controller.TryGetRecommendedLevel(TargetMode, out int level, out var reward)) return;
        hologramText.SetValue(levelSlot, $"LEVEL {level}");
        hologramText.SetValue(rewardSlot, reward.ToInlineText());
        hologramText.Populate();
    }

    public static MenuType DeriveTypeFromName(string? objectName)
    {
        string name = EventHologram.Squeeze(objectName);
        // Drift is tested first, so a name with both words gives DriftTrialMenu.
        return name.Contains("drift") ? MenuType.DriftTrialMenu : name.Contains("timetrial") ? MenuType.TimeTrialMenu : MenuType.Unknown;
    }
}
