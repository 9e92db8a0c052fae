using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Loading;
using SkiaSharp;
using static Kestrava.Game.Hud.CanvasElementsManager;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>The possible answers, and whether the notification closes by itself.</summary>
public enum NotificationType { NotificationYesTime1, NotificationYesNoTime1, NotificationYes1, NotificationTime1 }

public enum NotificationIcon { None, Info, Warning, Error, Fuel, Heat, Money, Player }

/// <summary>What a notification says, and what the player's answer does.</summary>
/// <param name="IsOpen">returns false once the matter was settled elsewhere or withdrawn; the notification then closes</param>
public sealed record Notification(NotificationType Type, string Main, string Small, NotificationIcon Icon, float Duration, bool ShowDeclineButton,
    Action? OnAccept, Action? OnDecline, Func<bool>? IsOpen = null);

/// <summary>
/// Shows one notification at a time, in the menu and on the road. A new one replaces the old one, which returns afterwards if it still has time left. Plain
/// messages, and questions without a time limit, wait until a timed question is settled. Y and N answer; a question that times out counts as declined.
/// </summary>
[ExecutionOrder(-10)] // reads keys before the car does
[OnlyOne]
public sealed class NotificationPanel : HudEntity
{
    static readonly SKColor money = new(0xFF0E8A4E);

    public Area? place;
    public Group? group;

    readonly List<(Notification Said, double Until)> waiting = []; // interrupted or delayed ones; the last one is shown first
    LaneLine? timeFillImage;
    Button? yes;
    float currentTime; // seconds left
    (Vector2 On, float X, float Y) shownAt;

    public static NotificationPanel? Instance => Only<NotificationPanel>.Living;

    public Notification? Current { get; private set; }

    /// <summary>A question with a time limit is being shown.</summary>
    public bool IsAsking => Current is { Duration: > 0, Type: NotificationType.NotificationYesTime1 or NotificationType.NotificationYesNoTime1 };

    public static NotificationPanel Build(Area screen)
    {
        var place = screen.Column(name: "Notice");
        place.Object.SetActive(false);
        var group = place.Object.Add<Group>();
        screen.Object.Add<FocusFrame>(); // in the menu the pad can focus its buttons like any others
        return screen.Object.Add<NotificationPanel>(panel =>
            (panel.place, panel.group, panel.contentPanel, panel.zoneId, panel.priority) = (place, group, place.Object, (int)HudZone.Notice, 3));
    }

    // ---- showing and answering

    /// <returns>the notification, to withdraw it with <see cref="TakeBack"/></returns>
    public Notification Show(
        NotificationType type, string main, string small, NotificationIcon icon, float duration = 0, bool showDeclineButton = false,
        Action? onAccept = null, Action? onDecline = null, Func<bool>? isOpen = null)
    {
        var said = new Notification(type, main, small, icon, duration, showDeclineButton, onAccept, onDecline, isOpen);
        if (isOpen?.Invoke() == false) return said;
        bool mayWait = duration <= 0 || type is NotificationType.NotificationTime1 or NotificationType.NotificationYesTime1 && currentTime <= duration;
        if (mayWait && IsAsking)
        {
            // the list is read from its end: timed messages come before questions without a limit, each in order of arrival
            int place = duration <= 0 ? 0 : waiting.FindLastIndex(static one => one.Said.Duration <= 0) + 1;
            float before = currentTime + waiting.Sum(static one => one.Said.Duration);
            waiting.Insert(place, (said, duration > 0 ? Clock.Time + before + duration : double.MaxValue));
            return said;
        }
        if (Current is { Type: not NotificationType.NotificationYes1 } displaced)
            waiting.Add((displaced, displaced.Duration > 0 ? Clock.Time + currentTime : double.MaxValue));
        Hide(triggerDeclineCallback: false);
        Say(said, duration);
        return said;
    }

    void Say(Notification said, float seconds)
    {
        (Current, currentTime) = (said, seconds);
        if (place != null) Draw(place, said);
        if (TopHudController.Instance?.IsActiveAndEnabled == true) RequestShow();
        else Show(); // in the menu nothing else competes for the place
    }

    /// <summary>Shows the next waiting notification, unless its time has run out in the meantime.</summary>
    void SayAgain()
    {
        var (said, until) = waiting[^1];
        waiting.RemoveAt(waiting.Count - 1);
        if (until > Clock.Time && said.IsOpen?.Invoke() != false) Say(said, (float)Math.Min(said.Duration, until - Clock.Time));
    }

    /// <summary>Withdraws a notification that no longer needs an answer. Newer ones stay.</summary>
    public void TakeBack(Notification? said)
    {
        if (said is null) return;
        waiting.RemoveAll(one => ReferenceEquals(one.Said, said));
        if (ReferenceEquals(Current, said)) Hide(triggerDeclineCallback: false);
    }

    public void Hide(bool triggerDeclineCallback)
    {
        if (Current is not { } ended) return;
        Current = null;
        RequestHide();
        Hide();
        if (triggerDeclineCallback) ended.OnDecline?.Invoke();
    }

    public void OnAcceptClicked()
    {
        var accepted = Current?.OnAccept;
        Hide(triggerDeclineCallback: false);
        accepted?.Invoke();
    }

    public void TriggerDecline() => Hide(triggerDeclineCallback: true);

    protected override void Frame()
    {
        if (Current?.IsOpen?.Invoke() == false) TakeBack(Current);
        if (Current is null && waiting.Count > 0) SayAgain();
        if (Current is { } said) GoAlong(said);
        if (Current is not { } now || !IsVisible) return;
        bool waits = LoadingScreenSingleton.Instance is { isVisible: true };
        if (group != null) group.Alpha = waits ? 0 : 1;
        if (waits)
        {
            if (contentPanel != null) contentPanel.ShieldUnread();
            return;
        }
        if (shownAt != FreePlace) Move();
        if (now.Duration > 0)
        {
            currentTime -= Clock.FrameTime;
            if (timeFillImage != null) timeFillImage.Part = MathF.Max(0, currentTime / now.Duration);
            if (currentTime <= 0) TriggerDecline();
        }
        if (Current == now && Focus.IsOpenToTouches(contentPanel)) ReadKeys(now);
    }

    /// <summary>How far a notification at the top reaches down.</summary>
    public static float TakenTop => Instance is { } panel && panel.IsVisible && panel.shownAt.On == At.Top ? panel.shownAt.Y + panel.place!.Height : 0;

    /// <summary>A notification from the menu moves along onto the road and requests its zone there. One from the road ends with the session.</summary>
    void GoAlong(Notification said)
    {
        var road = TopHudController.Instance;
        bool isOverRoad = road != null && road.IsActiveAndEnabled;
        if (!isOverRoad && !IsVisible)
        {
            waiting.Clear();
            TakeBack(said);
        }
        if (!isOverRoad || road!.HasHeard(this)) return;
        Hide();
        if (place != null) Draw(place, said);
        RequestShow();
    }

    void ReadKeys(Notification now)
    {
        if (Focus.IsStillWriting) return;
        bool saysYes = CanAccept(now) && IsPressed(Key.Y, PadButton.Up);
        if (!saysYes && !(now.ShowDeclineButton && IsPressed(Key.N, PadButton.Down))) return;
        Focus.UseUpKey();
        if (!saysYes) TriggerDecline();
        else if (yes != null && yes.WasSeenBy(Key.Y, PadButton.Up)) OnAcceptClicked();
    }

    /// <summary>While a screen is open, the pad's arrow buttons turn pages and move the focus, so only keys answer. Ctrl+Y is undo or redo there.</summary>
    static bool IsPressed(Key key, PadButton button) => Focus.HasPanel
        ? Devices.WasPressed(key) && !Devices.IsModifierHeld(Key.LeftCtrl)
        : Devices.WasPressed(key) || Devices.WasPressed(button);

    /// <summary>Whether this pad button answers the current notification, which comes before its other uses.</summary>
    public static bool Takes(PadButton button) => Instance is { } panel && panel.IsVisible && panel.Current is { } now
        && (button == PadButton.Up ? CanAccept(now) : now.ShowDeclineButton);

    static bool CanAccept(Notification notification) => notification.Type != NotificationType.NotificationTime1;

    // ---- appearance

    void Draw(Area place, Notification notification)
    {
        place.Clear();
        Move();
        var (icon, color) = LookOf(notification.Icon);
        Notice notice = new(icon, color, notification.Main, notification.Small.Trim(), CanAccept(notification), notification.ShowDeclineButton,
            notification.Duration > 0 ? 1 : -1);
        (var card, timeFillImage, yes) = NoticeHuds.AddNotice(place, notice, isYes =>
        {
            if (isYes) OnAcceptClicked();
            else TriggerDecline();
        });
        card.Object.Add<PanelMotion>();
    }

    void Move()
    {
        shownAt = FreePlace;
        place!.Hang(shownAt.On, DrivingWidgets.NoticeWidth, x: shownAt.X, y: shownAt.Y);
    }

    /// <summary>Screens over the road have their lists and tabs on the left; only the drone, the suspension and the services use the right side.</summary>
    static (Vector2 On, float X, float Y) FreePlace
    {
        get
        {
            const float BelowHead = 84, InHead = 20;
            if (CanvasElementsManager.IsStorePanelVisible) return (At.Top, 0, InHead); // a crate's tabs begin right below the head
            if (GameState.IsInMenu) return (At.Top, 0, BelowHead);
            if (CanvasElementsManager.IsSettingsPanelVisible) return (At.Top, 0, InHead);
            if (PersistentMenuBackButton.IsOverRoad || CanvasElementsManager.HasOwnHead)
                return (IsRightTaken ? At.TopLeft : At.TopRight, Surfaces.Margin, BelowHead);
            if (OnlineEventUIController.ShowsLobby) return (At.Top, 0, 8); // the middle of the lobby's header is free
            return HudPlaces.ForNotices;
        }
    }

    static bool IsRightTaken => CanvasElementsManager.Instance?.droneUIVisible == true
        || TuningDetailsManager.Instance is TuningDetailsManager details && (details.IsSuspensionOpen || details.IsMaintenanceOpen);

    static (Icon Icon, SKColor Color) LookOf(NotificationIcon icon) => icon switch
    {
        NotificationIcon.Warning => (Icons.Warning, Ink.Warning),
        NotificationIcon.Error => (Icons.Error, Ink.Error),
        NotificationIcon.Fuel => (Icons.Fuel, Ink.Error),
        NotificationIcon.Heat => (Icons.Heat, Ink.Error),
        NotificationIcon.Money => (Icons.Cash, money),
        NotificationIcon.Player => (Icons.Profile, Ink.Primary),
        _ => (Icons.Info, Ink.Primary),
    };
}
