/*
 * Builds the phone and runs it while it is out: home screen, garage, status row, short messages
 * and yes-or-no questions. A tap on an app reaches OpenApp, which shows the garage inside the
 * phone, asks the canvas manager to open something over the road, or shows a message. Screens over
 * the road get RestorePhoneAfterOverlayClosed to call when they close, which brings the phone
 * back. Frame handles keys and gamepad, and ShowStatus keeps time and battery current. Home and
 * garage take turns, as do the message and the question.
 */
using System.Globalization;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Engine.Window;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Menus.Phone;

/// <summary>
/// The phone that the player can take out, in the car and on foot. Most apps open a screen over the road; the phone is hidden meanwhile, and returns
/// afterwards. The garage is inside the phone.
/// </summary>
public sealed class PhoneManager : Component
{
    /// <summary>
    /// None is zero and therefore the id of a default PhoneApp, which OpenApp ignores. Ids without
    /// a case of their own, such as Taxi, get the "COMING SOON" message.
    /// </summary>
    public enum PhoneAppId { None, Taxi, Events, Garage, Drone, SpeedCheck, Tasks, Players, Store, Suspension, Custom = 100 }

    public readonly record struct PhoneApp(PhoneAppId id, string Name, Icon icon, SKColor Color);

    /// <summary>
    /// Rim must match the one in PhoneBody, which paints the display. The usable display is 300 by
    /// 622.
    /// </summary>
    const float Width = 318, Height = 640, Rim = 9;
    const float StatusInterval = 60; // seconds

    /// <summary>
    /// The order here is the order on the home screen. Nine apps in three columns fill three rows,
    /// 3 * 98 + 2 * 2 = 298 high; a tenth would start a fourth row.
    /// </summary>
    static readonly PhoneApp[] apps =
    [
        new(PhoneAppId.Events, "Events", Icons.Events, Ink.Light), new(PhoneAppId.Garage, "Garage", Icons.Garage, Ink.Primary),
        new(PhoneAppId.Drone, "Drone", Icons.Drone, new(0xFF0E8FA8)),
        new(PhoneAppId.SpeedCheck, "Speed check", Icons.SpeedCheck, Ink.Error), new(PhoneAppId.Tasks, "Tasks", Icons.Tasks, new(0xFF0E8A4E)),
        new(PhoneAppId.Players, "Players", Icons.Players, Ink.Primary), new(PhoneAppId.Store, "Store", Icons.Store, Ink.Light),
        new(PhoneAppId.Suspension, "Suspension", Icons.Suspension, new(0xFF3A4266)), new(PhoneAppId.Taxi, "Taxi", Icons.Taxi, Ink.Gold),
    ];

    [Needed] public SceneObject phoneMenu = null!, GarageApp = null!, informationDialog = null!, confirmationDialog = null!;
    [Needed] public Text timeText = null!, dateText = null!, infoAppName = null!, infoText = null!, confirmationText = null!;
    [Needed] public Signboard infoAppIcon = null!;
    [Needed] public BatterySign batteryFillImage = null!;
    [Needed] public KeyHint hint = null!;
    public float infoDialogDuration = 2; // seconds

    /// <summary>
    /// The running timer of the message card, kept so that a newer message can stop it.
    /// </summary>
    Routine? hiding;
    /// <summary>
    /// Set only while a question is open. HideConfirmationDialog clears it, so an old action can't
    /// run for a later question.
    /// </summary>
    Action? onConfirmYes;
    Button yes = null!;

    static CanvasElementsManager Canvas => CanvasElementsManager.Instance!;

    public static void Build(Area screen)
    {
        screen.Child<Shade>(prepare: static shade => shade.From = At.Right).Area.Pillar(1, 620);
        screen.Child<Shade>().Area.Band(1, 130);
        var hint = screen.Row(name: "Hint").Hang(At.TopRight, x: Width + Surfaces.Margin + 20, y: 40).KeyHint(RoadKeys.Phone, "Put away");
        var body = screen.Child<PhoneBody>("Phone");
        body.Area.Hang(At.Right, Width, Height, x: Surfaces.Margin);
        var display = body.Area.Child("Display").Fill(Rim, Rim, Rim, Rim);
        var status = display.Row().Band(1, 20, 24, 22, 14);
        status.Text("Kestrava", Letters.LabelBold).Area.Grow = 1;
        var battery = status.Child<BatterySign>("Battery");
        var home = display.Child("Home").Fill();
        var garage = display.Child("Garage").Fill();
        var away = display.Pressable("Put away", PressGround.None, 0);
        // Covers the bar that PhoneBody paints 8 to 13 above the display's bottom edge, and is
        // larger than it so that it is easy to hit.
        away.Area.Hang(At.Bottom, 160, 22);
        away.Clicked += static () => Canvas.SetPhoneUI(false);
        // Enabled uses the cards, the screens and the texts right away, so all of them have to be
        // set in this callback.
        screen.Object.Add<PhoneManager>(phone =>
        {
            (phone.phoneMenu, phone.GarageApp, phone.batteryFillImage, phone.hint) = (home.Object, garage.Object, battery, hint);
            phone.AddHome(home);
            phone.AddCard(display);
            phone.AddQuestion(display);
            PhoneGarageApp.Build(garage, phone.BackToMenu);
        });
    }

    void AddHome(Area home)
    {
        var clock = home.Column(2, "Clock").Band(1, 0, y: 48);
        timeText = clock.Text("", new(66, Weight.SemiBold, Track: -0.02f), align: 0.5f);
        dateText = clock.Text("", Letters.LabelBold, Ink.Light.WithAlpha(215), 0.5f);
        var table = home.Child("Apps").Band(1, 0, 10, 10, 168);
        table.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight, grid.Gap) = (3, 98, 2));
        // One variable shared by all the handlers below, so that each can take the mark from the
        // button that had it before.
        Button? last = null; // has the focus when the phone returns
        foreach (var app in apps)
        {
            var button = table.Pressable(app.Name, PressGround.None, 5);
            button.Clicked += () =>
            {
                // The old mark goes before the new one is set; in this order, tapping the same app
                // twice leaves it marked.
                if (last != null) last.IsFirst = false;
                (last, button.IsFirst) = (button, true);
                OpenApp(app);
            };
            button.Area.Signboard(app.icon, app.Color, 62);
            var name = button.Area.Text(app.Name, Letters.Label, align: 0.5f);
            (name.SmallestSize, name.Cuts) = (11, true);
        }
    }

    /// <summary>Shows a message about an app that disappears by itself.</summary>
    void AddCard(Area display)
    {
        var card = display.VeilPanel("Card").Band(0, 76, 12, 12, 14);
        var row = card.Row(14);
        row.Grow = 1;
        infoAppIcon = row.Signboard(Icons.Info, Ink.Primary, 46);
        var words = row.Column(3);
        words.Grow = 1;
        infoAppName = words.Text("", Letters.BodyBold);
        infoText = words.Text("", Letters.Label, Ink.Soft);
        (infoText.SmallestSize, infoText.Cuts) = (10, true);
        informationDialog = card.Object;
        card.Object.Add<PanelMotion>(motion => motion.Entrance = Entrance.Toast);
    }

    void AddQuestion(Area display)
    {
        var card = display.VeilPanel("Question").Band(0, 112, 12, 12, 14);
        confirmationText = card.Text("", Letters.BodyBold, align: 0.5f);
        confirmationText.Wraps = true;
        var answers = card.Row();
        var no = answers.Button("No");
        yes = answers.Button("Yes", kind: ButtonKind.Paper);
        no.Area.Grow = yes.Area.Grow = 1;
        no.Clicked += HideConfirmationDialog;
        // The action must run before the question is hidden, because hiding sets onConfirmYes to
        // null.
        yes.Clicked += () =>
        {
            onConfirmYes?.Invoke();
            HideConfirmationDialog();
        };
        confirmationDialog = card.Object;
        card.Object.Add<PanelMotion>(motion => motion.Entrance = Entrance.Toast);
    }

    /// <summary>
    /// Each time the phone comes out it starts on the home screen, without a message or question
    /// left from before.
    /// </summary>
    protected override void Enabled()
    {
        BackToMenu();
        HideInformationDialog();
        HideConfirmationDialog();
        StartRoutine(ShowStatus());
    }

    protected override void Frame()
    {
        hint.IsEnabled = Focus.IsOnTop(Object); // its key does nothing beneath the emoji panel
        // Keys meant for something in front of the phone must not also operate it.
        if (!Focus.Reaches(Object)) return;
        bool isBack = Devices.WasPressed(Key.Escape) || Devices.WasPressed(PadButton.East);
        // Back undoes one layer at a time: first the question, then the garage, then the phone
        // itself. P and the right stick skip the layers and put the phone away at once.
        if (isBack && confirmationDialog.IsActive) HideConfirmationDialog();
        else if (isBack && GarageApp.IsActive) BackToMenu();
        else if (isBack || Devices.WasPressed(Key.P) || Devices.WasPressed(PadButton.RightStick)) Canvas.SetPhoneUI(false);
        else if (Devices.WasPressed(Key.Q) || Devices.WasPressed(PadButton.LeftStick)) Canvas.OpenMinimap();
    }

    IEnumerator<Wait> ShowStatus()
    {
        while (true)
        {
            var now = Clock.ToLocal(Clock.UtcNow);
            // The invariant culture keeps the colon, which in a time pattern otherwise stands for
            // the culture's own separator.
            timeText.Content = now.ToString("HH:mm", CultureInfo.InvariantCulture);
            dateText.Content = Wording.Capitals(now.ToString(Wording.Of("dddd, dd MMMM"), Wording.Culture));
            batteryFillImage.Level = Battery.Level;
            // Waits for the next full minute: at 12:00:20 that is 40 seconds. Seconds run from 0
            // to 59, so the wait is between 60 and 1 and never zero. Reading the clock anew each
            // turn keeps delays from adding up.
            yield return Wait.Seconds(StatusInterval - now.Second);
        }
    }

    // ---- apps

    public void OpenApp(PhoneAppId appId) => OpenApp(Array.Find(apps, app => app.id == appId));

    /// <summary>
    /// The overload that takes an id searches the app table; an id that isn't there yields a
    /// default PhoneApp, whose id is None, and nothing opens.
    /// </summary>
    public void OpenApp(PhoneApp app)
    {
        switch (app.id)
        {
            case PhoneAppId.Garage: OpenInternalScreen(GarageApp); break;
            case PhoneAppId.Drone: Canvas.OpenDroneMode(closePhone: true, RestorePhoneAfterOverlayClosed); break;
            case PhoneAppId.Events: Canvas.AskForEvents(RestorePhoneAfterOverlayClosed); break;
            // Applies only while the speed check is visible. Otherwise the next case asks the
            // player before it is turned on.
            case PhoneAppId.SpeedCheck when Canvas.IsSpeedCheckHudVisible: ShowInformationDialog(app, "SPEED CHECK IS ALREADY RUNNING"); break;
            case PhoneAppId.SpeedCheck: ShowConfirmationDialog("Turn speed check on?", static () => Canvas.OpenSpeedCheckHud()); break;
            case PhoneAppId.Tasks: OpenExternalPanel(app, CanvasElementsManager.IsProgressPanelVisible, Canvas.OpenProgressPanel); break;
            case PhoneAppId.Players: OpenExternalPanel(app, CanvasElementsManager.IsFriendPanelVisible, Canvas.OpenFriendPanel); break;
            case PhoneAppId.Store: OpenExternalPanel(app, CanvasElementsManager.IsStorePanelVisible, Canvas.OpenStorePanel); break;
            case PhoneAppId.Suspension: OpenExternalPanel(app, CanvasElementsManager.IsSuspensionPanelVisible, Canvas.OpenSuspensionPanel); break;
            case PhoneAppId.None: break;
            default: ShowInformationDialog(app, "COMING SOON"); break;
        }
    }

    /// <summary>
    /// isAlreadyOpen is read by the caller before this runs. If the panel is open, the player gets
    /// only a message, and openPanel isn't called a second time.
    /// </summary>
    void OpenExternalPanel(PhoneApp app, bool isAlreadyOpen, Action<bool, Action?> openPanel)
    {
        if (isAlreadyOpen) ShowInformationDialog(app, $"{app.Name.ToUpperInvariant()} IS ALREADY OPEN");
        else openPanel(true, RestorePhoneAfterOverlayClosed);
    }

    static void RestorePhoneAfterOverlayClosed() => Canvas.SetPhoneUI(true);

    /// <summary>
    /// The home screen must be hidden here and shown again by BackToMenu, or both would lie on the
    /// display together.
    /// </summary>
    void OpenInternalScreen(SceneObject screen)
    {
        phoneMenu.SetActive(false);
        screen.SetActive(true);
    }

    public void BackToMenu()
    {
        GarageApp.SetActive(false);
        phoneMenu.SetActive(true);
    }

    // ---- messages

    public void ShowInformationDialog(PhoneApp app, string message)
    {
        // Also drops the action of an open question, so it counts as not answered.
        HideConfirmationDialog();
        // Without this, the timer of the earlier message would hide the new one. With 2 seconds
        // each and the second message 1.5 seconds after the first, it would be gone after half a
        // second.
        StopRoutine(hiding);
        (infoAppIcon.Icon, infoAppIcon.Color) = (app.icon, app.Color);
        (infoAppName.Content, infoText.Content) = (app.Name.ToUpperInvariant(), message);
        informationDialog.SetActive(true);
        hiding = StartRoutine(HideLater());
    }

    IEnumerator<Wait> HideLater()
    {
        yield return Wait.Seconds(infoDialogDuration);
        HideInformationDialog();
    }

    /// <summary>
    /// Leaves the timer running. That does no harm, as it can only hide the card again, and the
    /// next message stops it first.
    /// </summary>
    public void HideInformationDialog() => informationDialog.SetActive(false);

    // ---- questions

    public void ShowConfirmationDialog(string message, Action? onYes)
    {
        // Only one card may show at a time, so the message makes way for the question.
        HideInformationDialog();
        (confirmationText.Content, onConfirmYes) = (message, onYes);
        confirmationDialog.SetActive(true);
        Focus.Set(yes);
    }

    /// <summary>
    /// Serves for "No", for the back keys and after "Yes". Only the handler of "Yes" runs the
    /// action, so closing in any other way means no.
    /// </summary>
    public void HideConfirmationDialog()
    {
        onConfirmYes = null;
        confirmationDialog.SetActive(false);
    }
}
