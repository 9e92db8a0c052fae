/*
 * Builds and runs the settings panel, which on the road doubles as the pause screen. Build lays
 * out a panel and a button per tab and hands them to the component; Enabled then picks the menu or
 * road variant and opens a tab, and Disabled releases the clock, the held sounds and the event
 * handlers. Tab switches go through ShowTab, which reloads the opened tab from the stored settings
 * or refreshes PausePage. The rows are SettingUIElement components that read and write their own
 * values, so the panel only tells them when to refresh. Panels, buttons and domains share one tab
 * index, so their order must agree.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy.Packs;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Sessions;
using Kestrava.Game.Settings;
using static Kestrava.Game.Menus.Settings.SettingUIElement;

namespace Kestrava.Game.Menus.Settings;

/// <summary>The settings. On the road this is also the pause screen, with an additional first tab for the current drive and fast travel.</summary>
public sealed class SettingPanel : Component
{
    public enum Context { Menu, Game }
    /// <summary>
    /// The order is a contract: Build makes a panel for each name, and the numeric value is the
    /// index into tabPanels, tabButtons and domains. A tab inserted in the middle shifts them all,
    /// and also the numbers passed to ShowTab.
    /// </summary>
    public enum Tab { Paused, GeneralSettings, Graphics, Audio, Control }

    const float PlacesWidth = 216;

    /// <summary>
    /// Indexed by tab. The pause tab has null because it shows no stored settings, so it must be
    /// handled before the value is taken.
    /// </summary>
    static readonly SettingDomain?[] domains = [null, SettingDomain.General, SettingDomain.GraphicsQuality, SettingDomain.Audio, SettingDomain.Control];

    [Needed] public SceneObject[] tabPanels = null!;
    [Needed] public PlaceLook[] tabButtons = null!;
    [Needed] public SceneObject GameHead = null!; // title, home and resume; the menu has its own
    [Needed] public PausePage Pause = null!;
    [Needed] public Surface Behind = null!;
    [Needed] public SceneObject change = null!; // the hint for changing a value

    /// <summary>
    /// Filled once in Created with the rows of all tabs, so a row added after that would not be
    /// refreshed by the panel.
    /// </summary>
    readonly List<SettingUIElement> settingUIElements = [];
    Context currentContext;
    /// <summary>
    /// -1 while no tab is open; ShowTab replaces it with a valid index.
    /// </summary>
    int currentTabIndex = -1;

    public static void Build(Area screen)
    {
        // keeps names readable over a bright street; on the other tabs it is hidden by their glass
        screen.Child<Shade>(prepare: dark => (dark.From, dark.Strength) = (At.Left, 0.9f)).Area.Fill();
        var page = screen.FullPage(1088, 50);
        var head = BuildGameHead(page);
        var room = page.Child("Room").Fill(240, 88, 0, 44);
        // GetNames returns the names in the order of their values, so tabs[1] belongs to
        // GeneralSettings and gets the general rows below.
        Area[] tabs = [.. Enum.GetNames<Tab>().Select(name => room.Child(name).Fill())];
        var pause = PausePage.Build(tabs[0]);
        FillGeneral(List(tabs[1]));
        FillGraphics(List(tabs[2]));
        FillAudio(List(tabs[3]));
        FillControls(List(tabs[4]));

        var rooms = page.Column(6, "Rooms").Hang(At.TopLeft, PlacesWidth, x: -16, y: 90);
        var hints = page.Row(20, name: "Hints").Hang(At.BottomLeft, x: 240);
        hints.KeyHint(Hint.Choose, "Choose");
        var change = hints.KeyHint(Hint.Change, "Change");
        hints.KeyHint(Hint.Tabs, "Tabs");
        // The callback fills the needed fields from the areas made above. The buttons are listed
        // in tab order, since ShowTab marks tabButtons[i] together with tabPanels[i].
        screen.Object.Add<SettingPanel>(panel =>
        {
            (panel.tabPanels, panel.GameHead, panel.Pause, panel.change) = ([.. tabs.Select(static tab => tab.Object)], head, pause, change.Object);
            panel.Behind = screen.Object.FindInChildren<Surface>()!;
            panel.tabButtons =
            [
                rooms.Place("Paused", Icons.Pause, () => panel.ShowTab(0)), rooms.Place("General", Icons.General, () => panel.ShowTab(1)),
                rooms.Place("Graphics", Icons.Graphics, () => panel.ShowTab(2)), rooms.Place("Audio", Icons.Audio, () => panel.ShowTab(3)),
                rooms.Place("Controls", Icons.Controls, () => panel.ShowTab(4)),
            ];
        });
        // Placed after the tabs so that it comes last in the column. It stays out of tabButtons
        // because it opens no tab.
        rooms.Place("Quit", Icons.Ignition, QuitQuestion.Ask);
    }

    static SceneObject BuildGameHead(Area page)
    {
        var head = page.Row().Band(1, 44);
        head.Text("Settings", Letters.Headline);
        head.Spring();
        // Instance is looked up on the click and not while building, so the manager need not exist
        // yet when the head is made.
        head.Button("Main menu", Icons.Home).Clicked += static () => CanvasElementsManager.Instance!.LeaveGameFromSettings();
        var resume = head.MainButton("Resume", Icons.Play, Hint.Back);
        resume.Clicked += static () => CanvasElementsManager.Instance!.CloseSettingsPanel();
        resume.AddEscape();
        resume.Object.Add<KeyPress>(keys => (keys.Button, keys.Pad) = (resume, PadButton.Start)); // the button that opened the pause
        return head.Object;
    }

    // ---- the tabs

    static Area List(Area room)
    {
        // The list reaches 16 units past the room on both sides and the padding takes the same 16
        // back, so the rows still line up with the room. Change both together.
        var list = room.List(3);
        Area.Of(list).Fill(-16, 0, -16);
        list.Content.Object.Get<Column>()!.Padding = new(16, 0);
        return list.Content;
    }

    static void FillGeneral(Area list)
    {
        // Without values the index itself is stored: KPH is 0 and MPH is 1.
        AddOptions(list, "Units", SettingDomain.General, "speed_unit", ["KPH", "MPH"]);
        LanguageDropdown.Add(list.Setting("Language"));
        AddToggle(list, "Names above other drivers", SettingDomain.General, "show_player_tags");
        var purchases = list.Setting("Purchases").Button("Restore purchases", Icons.Recover);
        purchases.Area.SizeDelta = new(380, 40);
        purchases.Clicked += GeneralSettingsRuntime.RequestRestorePurchases;
    }

    static void FillGraphics(Area list)
    {
        const SettingDomain Graphics = SettingDomain.GraphicsQuality;
        AddOptions(list, "Quality preset", Graphics, GraphicsSettingsRuntime.QualityPresetKey, ["Low", "Medium", "High", "Ultra"]);
        // The frame rate is stored instead of the index: the second option writes 60, not 1.
        AddOptions(list, "Frame rate", Graphics, GraphicsSettingsRuntime.FpsLimitKey, ["30", "60", "120"], 30, 60, 120);
        AddSlider(list, "Sharpness", Graphics, GraphicsSettingsRuntime.ResolutionKey);
        AddSlider(list, "Render distance", Graphics, GraphicsSettingsRuntime.RenderDistanceKey);
        AddOptions(list, "Shaders", Graphics, GraphicsSettingsRuntime.ShaderQualityKey, ["Low", "Medium", "High"]);
        AddOptions(list, "Shadows", Graphics, GraphicsSettingsRuntime.ShadowQualityKey, ["Low", "Medium", "High", "Ultra"]);
        AddOptions(list, "Reflections", Graphics, GraphicsSettingsRuntime.SsrReflectionsKey, ["Off", "Low", "Medium", "High", "Ultra"]);
        AddOptions(list, "Sky", Graphics, GraphicsSettingsRuntime.SkyQualityKey, ["Low", "Medium", "High"]);
        AddToggle(list, "Smooth edges", Graphics, GraphicsSettingsRuntime.FxaaKey);
        AddToggle(list, "Motion blur", Graphics, GraphicsSettingsRuntime.MotionBlurKey);
    }

    static void FillAudio(Area list)
    {
        // The keys must match the cases in GetAudioValue and SetAudioValue. An unknown key raises
        // no error: the slider stays at 0 and changes are dropped.
        AddSlider(list, "Everything", SettingDomain.Audio, "master_volume");
        AddSlider(list, "Engine", SettingDomain.Audio, "engine_volume");
        AddSlider(list, "Tyres", SettingDomain.Audio, "tire_volume");
        AddSlider(list, "Car noises", SettingDomain.Audio, "vehicle_sfx_volume");
        AddSlider(list, "Surroundings", SettingDomain.Audio, "ambience_volume");
        AddSlider(list, "Music", SettingDomain.Audio, "music_volume");
        AddSlider(list, "Menus and signals", SettingDomain.Audio, "ui_volume");
    }

    static void FillControls(Area list)
    {
        // Tilt comes last so that leaving it out does not shift the stored indexes: Joystick is 2
        // on every platform. A stored 3 shows as Joystick where Tilt is missing, because the row
        // picks the closest option.
        bool hasTilt = OperatingSystem.IsAndroid() || OperatingSystem.IsIOS();
        AddOptions(list, "Steering", SettingDomain.Control, "control_method",
            hasTilt ? ["Buttons", "Wheel", "Joystick", "Tilt"] : ["Buttons", "Wheel", "Joystick"]);
        AddSlider(list, "Steering sensitivity", SettingDomain.Control, "sensitivity");
        AddToggle(list, "Analogue throttle", SettingDomain.Control, "progressive_gas");
        AddToggle(list, "Vibration", SettingDomain.Control, "haptic_feedback");
        AddToggle(list, "Show frames per second", SettingDomain.Control, "show_fps");
        KeyList.Add(list);
    }

    // ---- open and closed

    protected override void Created() => Object.FindInChildren(settingUIElements);

    protected override void Enabled()
    {
        GraphicsSettingsRuntime.SettingsChanged += HandleGraphics;
        IapManager.OnRestoreCompleted += TellOfRestored;
        // Has to be set first, because IsAloneOnRoad and the lower limit in ShowTab depend on it.
        currentContext = GameState.IsInMenu ? Context.Menu : Context.Game;
        if (IsAloneOnRoad) Clock.TimeScale = 0;
        (tabButtons[0].Label, tabButtons[0].Icon) = IsAloneOnRoad ? ("Paused", Icons.Pause) : ("This drive", Icons.Map); // online, the game goes on
        GameHead.SetActive(currentContext == Context.Game);
        tabButtons[0].Object.SetActive(currentContext == Context.Game);
        ShowTab(currentContext == Context.Game ? 0 : GetFirstNonPausedPanelTabIndex());
    }

    /// <summary>
    /// Undoes what the open panel changed outside itself. The clock runs again and sounds are no
    /// longer held, whichever tab was open, so closing on the audio tab or during a pause leaves
    /// nothing behind.
    /// </summary>
    protected override void Disabled()
    {
        GraphicsSettingsRuntime.SettingsChanged -= HandleGraphics;
        IapManager.OnRestoreCompleted -= TellOfRestored;
        Clock.TimeScale = 1;
        Audio.HoldsTones = false;
        currentTabIndex = -1;
    }

    /// <summary>Only then can the game be paused, because time cannot be stopped for other players.</summary>
    bool IsAloneOnRoad => currentContext == Context.Game && NetworkConnectionManager.Instance?.IsSingleplayer == true;

    /// <summary>
    /// All graphics rows are read again, whichever setting changed, because one change can affect
    /// another row: the preset row turns faint once the settings differ from the preset.
    /// </summary>
    void HandleGraphics(GraphicsSettingsRuntime.SettingsChange change) => Refresh(SettingDomain.GraphicsQuality);

    /// <summary>
    /// A message from a failed restore is shown only while the store is open. An empty message is
    /// replaced by the fixed sentence in either case.
    /// </summary>
    static void TellOfRestored(bool isDone, string message) => InfoToast.Show(
        message.Length > 0 && (isDone || PlatformStore.IsOpen) ? message : "There was nothing to restore.");

    public void CloseSettings() => Object.SetActive(false);
    /// <summary>
    /// Must stay equal to Tab.GeneralSettings.
    /// </summary>
    public static int GetFirstNonPausedPanelTabIndex() => 1;

    /// <summary>The menu has no pause tab.</summary>
    public void ShowTab(int tabIndex)
    {
        // The limits do not wrap around: in the menu, a step back from tab 1 asks for 0 and gets
        // 1, and a step on from the last tab stays there.
        int first = currentContext == Context.Menu ? GetFirstNonPausedPanelTabIndex() : 0;
        currentTabIndex = Math.Clamp(tabIndex, first, tabPanels.Length - 1);
        for (int i = 0; i < tabPanels.Length; i++)
        {
            tabPanels[i].SetActive(i == currentTabIndex);
            tabButtons[i].IsHere = i == currentTabIndex;
        }
        change.SetActive(currentTabIndex > 0); // the first one has only buttons
        Behind.Ground = currentTabIndex == (int)Tab.Graphics ? Ground.Veil : Ground.FullGlass; // graphics settings show their effect at once
        Audio.HoldsTones = currentTabIndex == (int)Tab.Audio; // keeps sounds playing, to judge the volumes
        // The pause tab has to branch off here, since its entry in domains is null and taking the
        // value would throw.
        if (currentTabIndex == 0) Pause.Refresh();
        else Refresh(domains[currentTabIndex]!.Value);
        StartRoutine(ResetScroll());
    }

    /// <summary>
    /// The list holds the rows of every tab, and the domain narrows it to those of one.
    /// </summary>
    void Refresh(SettingDomain domain)
    {
        foreach (var setting in settingUIElements)
            if (setting.domain == domain) setting.Refresh();
    }

    /// <summary>Scrolls to the top, and once more after the layout of the new tab has settled.</summary>
    IEnumerator<Wait> ResetScroll()
    {
        for (int i = 0; i < 2; i++)
        {
            // The index is read anew on each pass, so a tab opened in between is the one scrolled.
            // Max turns the -1 of a closed panel into a valid index, and a tab without a scroll
            // view is skipped.
            if (tabPanels[Math.Max(0, currentTabIndex)].FindInChildren<ScrollView>() is ScrollView list)
            {
                list.Stop();
                list.NormalizedPosition = new(0, 1);
            }
            yield return Wait.EndOfFrame;
        }
    }

    protected override void Frame()
    {
        // Keeps the shortcuts from switching tabs while the focus is held somewhere that does not
        // include this panel.
        if (!Focus.Reaches(Object)) return;
        if (Devices.WasPressed(Key.Q) || Devices.WasPressed(PadButton.LeftShoulder)) Turn(-1);
        if (Devices.WasPressed(Key.E) || Devices.WasPressed(PadButton.RightShoulder)) Turn(1);
    }

    /// <summary>Opens the next tab, and moves the focus to its first setting.</summary>
    void Turn(int direction)
    {
        // ShowTab comes first because it limits the index and activates the panel in which the
        // control is then looked up. At either end the tab stays, and the focus returns to its
        // first control.
        ShowTab(currentTabIndex + direction);
        Focus.Set(tabPanels[currentTabIndex].FindInChildren<Control>());
    }
}
