/*
 * Keeps one back button in step with whatever is open and passes its presses to the manager that
 * can act on them. Managers register through the static methods, so the routers are shared state,
 * while the open overlay is remembered on the living instance. A press on the primary button goes
 * through Ask, which may show a question first, and then GoBack picks the menu router or the
 * gameplay router. Over the road, ShowGameplay has to name the overlay before a press can close
 * it; HideGameplay or a scene change clears it again.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using static Kestrava.Game.Hud.CanvasElementsManager;

namespace Kestrava.Game.Menus;

/// <summary>
/// The one back button, at the same place on every screen. In the menu it goes back in the history, over the road it closes the open overlay.
/// </summary>
[OnlyOne]
public sealed class PersistentMenuBackButton : Component
{
    /// <summary>
    /// Each of the three parts may be null, and the code checks the part it is about to use.
    /// buttonRoot is what gets shown and hidden, button is what gets pressed, and label takes the
    /// text.
    /// </summary>
    public sealed record RoutedButton(SceneObject? buttonRoot, Button? button, ButtonLook? label);

    /// <summary>Replaces the usual back button while a certain overlay is open over the road.</summary>
    public sealed record RoutedGameplayButton(RoutedButton button, GameplayOverlay overlay);

    /// <summary>
    /// Static, so a manager can register before the button exists, and the registration stays when
    /// the button goes.
    /// </summary>
    static MenuTransitionManager? _menuRouter;
    static CanvasElementsManager? _gameplayRouter;

    [Needed] public RoutedButton primaryBackButton = null!;
    public RoutedGameplayButton[] gameplayButtons = [];
    /// <summary>
    /// While this is false, the warnings about missing buttons and routers stay silent too, not
    /// only the information lines.
    /// </summary>
    public bool backButtonLogging;

    /// <summary>
    /// None means that GoBack has nothing to close over the road. HandleGameplayPressed doesn't
    /// read this field.
    /// </summary>
    GameplayOverlay activeGameplayOverlay;

    public static PersistentMenuBackButton? Instance => Only<PersistentMenuBackButton>.Living;

    public static PersistentMenuBackButton Build(Area head)
    {
        var back = head.Button("Menu", Icons.Back, ButtonKind.Veil);
        back.Area.SizeDelta = new(0, 40);
        back.AddEscape();
        // The component sits on the head and not on the button, so hiding the button doesn't
        // switch off the component or its scene events. Created wires primaryBackButton, so the
        // callback must have set it by then.
        return head.Object.Add<PersistentMenuBackButton>(button => button.primaryBackButton = new(back.Object, back, back.Get<ButtonLook>()));
    }

    /// <summary>
    /// Attaches the presses once and leaves all buttons hidden until a caller shows one. overlay is
    /// declared inside the loop, so each handler keeps the overlay of its own entry.
    /// </summary>
    protected override void Created()
    {
        Wire(primaryBackButton.button, HandlePrimaryPressed, "primaryBackButton.button is null - back will not work");
        for (int i = 0; i < gameplayButtons.Length; i++)
        {
            var (button, overlay) = gameplayButtons[i];
            Wire(button.button, () => HandleGameplayPressed(overlay), $"gameplayButtons[{i}] button is null for overlay {overlay}");
            if (button.buttonRoot == null) Warn($"gameplayButtons[{i}] buttonRoot is null for overlay {overlay}");
        }
        HideAll();
    }

    /// <summary>
    /// A missing button gives only a warning, so the remaining ones are still wired. Listeners
    /// added earlier are taken off first, so that a press doesn't run them as well.
    /// </summary>
    void Wire(Button? button, Action press, string warning)
    {
        if (button == null)
        {
            Warn(warning);
            return;
        }
        button.RemoveListeners();
        button.Clicked += press;
    }

    protected override void Enabled()
    {
        SceneLoader.SceneLoaded += ForgetAfterLoad;
        SceneLoader.SceneUnloaded += Forget;
    }

    protected override void Disabled()
    {
        SceneLoader.SceneLoaded -= ForgetAfterLoad;
        SceneLoader.SceneUnloaded -= Forget;
    }

    /// <summary>
    /// Scenes loaded on top of others reset the button too, as wasAdded is ignored.
    /// </summary>
    void ForgetAfterLoad(Scene scene, bool wasAdded) => Forget(scene);

    /// <summary>The overlay has gone with its scene.</summary>
    void Forget(Scene scene)
    {
        // It doesn't matter which scene came or went: the button is hidden after each load and
        // unload, so a screen that needs it must show it again afterwards.
        activeGameplayOverlay = GameplayOverlay.None;
        HideAll();
    }

    // ---- the managers that handle it

    public static void RegisterMenuRouter(MenuTransitionManager router) => _menuRouter = router;
    public static void UnregisterMenuRouter(MenuTransitionManager router) => _menuRouter = null;
    public static void RegisterGameplayRouter(CanvasElementsManager router) => _gameplayRouter = router;

    /// <summary>
    /// Clears the field only if this router still holds it. If B registers before A unregisters, B
    /// stays in place.
    /// </summary>
    public static void UnregisterGameplayRouter(CanvasElementsManager router)
    {
        if (_gameplayRouter == router) _gameplayRouter = null;
    }

    // ---- over the road

    public static bool IsOverRoad => Instance != null && Instance.activeGameplayOverlay != GameplayOverlay.None;

    /// <summary>
    /// Does nothing in the menu, where the button belongs to the menu's own screens and is driven
    /// by SetVisible and SetMenuText.
    /// </summary>
    public static void ShowGameplay(GameplayOverlay overlay, string buttonText)
    {
        if (Instance == null || GameState.IsInMenu) return;
        Instance.activeGameplayOverlay = overlay;
        Instance.ShowFor(overlay, buttonText);
    }

    /// <summary>
    /// The menu check keeps an overlay that closes late from hiding the button of a menu screen.
    /// </summary>
    public static void HideGameplay()
    {
        if (Instance == null || GameState.IsInMenu) return;
        Instance.activeGameplayOverlay = GameplayOverlay.None;
        Instance.HideAll();
    }

    /// <summary>
    /// Shows either the overlay's own button or the primary one, never both. An overlay without an
    /// entry, or whose entry has no root, gets the primary button with buttonText. With two entries
    /// for one overlay, the first that has a root wins.
    /// </summary>
    void ShowFor(GameplayOverlay overlay, string buttonText)
    {
        // Comes first, or the button of the previous overlay would stay visible beside the new
        // one.
        HideAllGameplayOverrideButtons();
        var own = Array.Find(gameplayButtons, entry => entry.overlay == overlay && entry.button.buttonRoot != null)?.button;
        SetVisible(own is null);
        if (own is null) SetMenuText(buttonText);
        else
        {
            own.buttonRoot!.SetActive(true);
            if (own.label != null) own.label.Label = buttonText;
        }
    }

    // ---- in the menu

    public bool HasPrimaryButtonRoot => primaryBackButton.buttonRoot != null;

    public void SetVisible(bool visible)
    {
        if (primaryBackButton.buttonRoot != null) primaryBackButton.buttonRoot.SetActive(visible);
    }

    public void SetMenuText(string text)
    {
        if (primaryBackButton.label != null) primaryBackButton.label.Label = text;
    }

    public void HideAllGameplayOverrideButtons()
    {
        foreach (var entry in gameplayButtons)
            if (entry.button.buttonRoot != null) entry.button.buttonRoot.SetActive(false);
    }

    void HideAll()
    {
        SetVisible(false);
        HideAllGameplayOverrideButtons();
    }

    // ---- pressed

    public void HandlePrimaryPressed() => Ask(IsWorkshopOnTop ? QuestionBeforeBack : null, GoBack);

    /// <summary>Asks first if the player would lose unsaved changes to their car.</summary>
    public static void AskBeforeLosingChanges(Action leave) => Ask(QuestionBeforeBack, leave);

    /// <summary>
    /// Without a question, leave runs at once. Otherwise it runs only on "Leave", and by then
    /// GoBack reads the menu state and the overlay afresh, not as they were at the press.
    /// </summary>
    static void Ask(string? question, Action leave)
    {
        if (question is null) leave();
        else ConfirmationDialog.Show(question, "Leave", "Stay", isSure =>
        {
            if (isSure) leave();
        }, isLoss: true);
    }

    /// <summary>No other screen covers the workshop.</summary>
    bool IsWorkshopOnTop => !CanvasElementsManager.IsStorePanelVisible
        && activeGameplayOverlay is GameplayOverlay.None or GameplayOverlay.Suspension;

    /// <summary>The question of the open workshop screen, or null.</summary>
    static string? QuestionBeforeBack
    {
        get
        {
            var panels = PersistentReferenceHolder.Instance;
            if (panels == null) return null;
            // If both panels are active, only the customize panel is asked, because it comes first
            // in the array.
            var open = Array.Find([panels.customizePanel, panels.suspensionPanel], static panel => panel != null && panel.IsActive);
            // "is var" also matches null, so it is IsAlive that must turn down a panel without a
            // handler. The result is then null and no question appears.
            return open != null && open.Get<IMenuInternalBackHandler>() is var screen && Alive.IsAlive(screen) ? screen.QuestionBeforeBack : null;
        }
    }

    /// <summary>
    /// Checks the menu first, so an overlay value never matters there. The overlay isn't cleared
    /// here: that is left to HideGameplay or a scene change.
    /// </summary>
    void GoBack()
    {
        Tell($"GoBack menu={GameState.IsInMenu} router={_gameplayRouter != null} overlay={activeGameplayOverlay}");
        if (GameState.IsInMenu) GoBackInMenu();
        else if (FindGameplayRouter() is not CanvasElementsManager router)
            WarnShort("GoBack: _gameplayRouter and CanvasElementsManager.Instance are null");
        else if (activeGameplayOverlay == GameplayOverlay.None)
            WarnShort("GoBack: activeGameplayOverlay is None (ShowGameplay not called?)");
        else router.HandleGameplayBack(activeGameplayOverlay);
    }

    /// <summary>
    /// The overlay comes from the pressed button's entry, so this works even when
    /// activeGameplayOverlay says something else.
    /// </summary>
    public void HandleGameplayPressed(GameplayOverlay overlay)
    {
        Tell($"HandleGameplayPressed overlay={overlay} menu={GameState.IsInMenu} router={_gameplayRouter != null}");
        if (GameState.IsInMenu) GoBackInMenu();
        else if (FindGameplayRouter() is CanvasElementsManager router) router.HandleGameplayBack(overlay);
        else WarnShort("HandleGameplayPressed: _gameplayRouter and CanvasElementsManager.Instance are null");
    }

    static void GoBackInMenu()
    {
        // Without a registered menu router the press has no effect, and nothing is logged here.
        if (_menuRouter != null) _menuRouter.GoBack();
    }

    /// <summary>
    /// A registered router takes precedence over the manager's own Instance. The result can still
    /// be null, which both callers handle with a warning.
    /// </summary>
    static CanvasElementsManager? FindGameplayRouter() => _gameplayRouter != null ? _gameplayRouter : CanvasElementsManager.Instance;

    /// <summary>
    /// Callers build the text before this check, so its values are read even when logging is off.
    /// </summary>
    void Tell(string line)
    {
        if (backButtonLogging) Log.Info($"[ReturnButton] PersistentMenuBackButton.{line}");
    }

    void Warn(string line) => WarnShort($"PersistentMenuBackButton: {line}");

    void WarnShort(string line)
    {
        if (backButtonLogging) Log.Warn($"[ReturnButton] {line}");
    }
}
