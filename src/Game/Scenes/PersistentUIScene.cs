using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Adverts;
using Kestrava.Game.Foundation.DeveloperTools;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Play;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Menus.Settings;
using Kestrava.Game.Social.Friends;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Scenes;

/// <summary>The part of the interface that lies over every scene.</summary>
public static class PersistentUIScene
{
    public const string Name = "PersistentUI";

    // drawing order; the menus of a scene have lower numbers, the loading screen has a higher one
    const int Panels = 100, Question = 150, Head = 200, FrameRate = 500, Dialogs = 600, Won = 650, Adverts = 680, Toasts = 700, Console = 2000;

    static SceneObject shell = null!;

    public static void Build()
    {
        shell = new SceneObject("Lasting interface");
        shell.Add<TuningDetailsManager>(static screens => screens.gameplayTargetOffsetDeltaY = 0); // a car stands on the road as it does in the menu
        shell.Add<PersistentReferenceHolder>(holder =>
        {
            // Screens that are shown in the menu and over the road: a line for each. Panel gives a closed screen of its own to build on.
            holder.storePanel = Panel("Store", StoreManager.Build);
            holder.inventoryPanel = Panel("Inventory", InventoryPanelManager.Build);
            holder.customizePanel = Panel("Customize", CustomizePanelManager.Build);
            holder.upgradePanel = Panel("Upgrade", UpgradePanelManager.Build);
            holder.suspensionPanel = Panel("Suspension", SuspensionPanelManager.Build);
            holder.maintenancePanel = Panel("Maintenance", MaintenancePanelManager.Build);
            holder.confirmationPanel = ConfirmationPanelController.Build(Screen("Confirmation", Question));
            holder.progressPanel = Panel("Progress", ProgressPanelManager.Build);
            holder.friendPanel = Panel("Friends", FriendPanelManager.Build);
            holder.fpsTextObject = BuildFrameRate();
            holder.settingsPanel = Panel("Settings", SettingPanel.Build);
            holder.confettiOverlayController = ConfettiOverlayController.Build(shell).Get<ConfettiOverlayController>();
        });
        MenuHead.Build(Screen("Head", Head));
        ConfirmationDialog.Build(Screen("Question", Dialogs));
        UnlockItemPanelHandler.Build(Screen("Won", Won));
        AdvertScreen.Build(Screen("Advert", Adverts));
        var toast = InfoToast.Build(Screen("Toast", Toasts)).Object;
        toast.Add<ConnectionNotices>();
        toast.Add<AchievementNotices>();
        ResultToast.Build(Screen("Result", Toasts));
        NotificationPanel.Build(Screen("Notice", Toasts));
        DebugConsole.Build(Screen("Console", Console)).Commands["logmotion"] = MotionSync.LogAllMetrics;
        SceneLoader.KeepAlive(shell);
    }

    static Area Screen(string name, int order) => Canvas.New(name, order, shell).Area;

    /// <summary>A screen that opens by being switched on.</summary>
    static SceneObject Panel(string name, Action<Area> build) => MenuPanel.Build(name, Panels, build, shell);

    static SceneObject BuildFrameRate()
    {
        var canvas = Canvas.New("Frame rate", FrameRate, shell);
        var frameRate = canvas.Area.Text("", Letters.LabelBold);
        frameRate.Area.Hang(At.TopLeft, 90, 20, x: 12, y: 8);
        frameRate.Object.Add<FpsText>(counter => counter.fpsText = frameRate);
        return canvas.Object;
    }
}
