using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Social.Chat;
using SkiaSharp;
using static Kestrava.Game.Hud.CanvasElementsManager;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>Which answers there are, and whether it goes by itself.</summary>
public enum NotificationType { NotificationYesTime1, NotificationYesNoTime1, NotificationYes1, NotificationTime1 }

public enum NotificationIcon { None, Info, Warning, Error, Fuel, Heat, Money, Player }

/// <summary>What a notification says, and what the player's answer does.</summary>
/// <param name="IsOpen">false when somebody has answered it elsewhere, or taken it back: then it goes</param>
public sealed record Notification(NotificationType Type, string Main, string Small, NotificationIcon Icon, float Duration, bool ShowDeclineButton,
    Action? OnAccept, Action? OnDecline, Func<bool>? IsOpen = null);

/// <summary>
/// One message at a time, in the menu and on the road. A new one takes the place of the old, which comes back if it still has time then. News, and
/// questions that have all the time, wait for one that would run out beneath them. Y and N answer, and who lets its time run out has said no.
/// </summary>
[ExecutionOrder(-10)] // before the driver
[OnlyOne]
public sealed class NotificationPanel : HudEntity
{
    static readonly SKColor money = new(0xFF0E8A4E);

    public Area? place;
    public Group? group;

    readonly List<(Notification Said, double Until)> waiting = []; // something else came in between; the last one comes back first
    LaneLine? timeFillImage;
    float currentTime; // seconds left
    (Vector2 On, float X, float Y) shownAt;

    public static NotificationPanel? Instance => Only<NotificationPanel>.Living;

    public Notification? Current { get; private set; }

    /// <summary>Somebody waits for the answer.</summary>
    public bool IsAsking => Current is { Duration: > 0, Type: NotificationType.NotificationYesTime1 or NotificationType.NotificationYesNoTime1 };

    public static NotificationPanel Build(Area screen)
    {
        var place = screen.Column(name: "Notice");
        place.Object.SetActive(false);
        var group = place.Object.Add<Group>();
        screen.Object.Add<FocusFrame>(); // in the menu the pad comes to its buttons as to any other
        return screen.Object.Add<NotificationPanel>(panel =>
            (panel.place, panel.group, panel.contentPanel, panel.zoneId, panel.priority) = (place, group, place.Object, (int)HudZone.Notice, 3));
    }

    // ---- said and answered

    /// <returns>for whoever may have to take it back</returns>
    public Notification Show(
        NotificationType type, string main, string small, NotificationIcon icon, float duration = 0, bool showDeclineButton = false,
        Action? onAccept = null, Action? onDecline = null, Func<bool>? isOpen = null)
    {
        var said = new Notification(type, main, small, icon, duration, showDeclineButton, onAccept, onDecline, isOpen);
        if (isOpen?.Invoke() == false) return said;
        bool mayWait = duration <= 0 || type is NotificationType.NotificationTime1 or NotificationType.NotificationYesTime1 && currentTime <= duration;
        if (mayWait && IsAsking)
        {
            // the last one comes first: news before patient questions, and each in the order in which they were said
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
        else Show(); // in the menu nobody else wants the place
    }

    /// <summary>Whoever asked for a certain time has stopped waiting by then.</summary>
    void SayAgain()
    {
        var (said, until) = waiting[^1];
        waiting.RemoveAt(waiting.Count - 1);
        if (until > Clock.Time && said.IsOpen?.Invoke() != false) Say(said, (float)Math.Min(said.Duration, until - Clock.Time));
    }

    /// <summary>It is settled without an answer. Whatever has been said since stays.</summary>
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

    /// <summary>Toasts leave it room.</summary>
    protected override void LateFrame() => InfoToast.Instance?.TakenTop = IsVisible && shownAt.On == At.Top ? shownAt.Y + place!.Height : 0;

    /// <summary>What was said in the menu comes along onto the road and asks for its place there. What was said on the road ends with it.</summary>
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
        if (saysYes) OnAcceptClicked();
        else TriggerDecline();
    }

    /// <summary>On a screen the same buttons of the pad turn pages and move the focus, and Ctrl with the key of "yes" is undo or redo.</summary>
    static bool IsPressed(Key key, PadButton button) => Focus.HasPanel
        ? Devices.WasPressed(key) && !Devices.IsModifierHeld(Key.LeftCtrl)
        : Devices.WasPressed(key) || Devices.WasPressed(button);

    /// <summary>Whether this button of the pad's cross answers what somebody asks, before it does anything else.</summary>
    public static bool Takes(PadButton button) => Instance is { } panel && panel.IsVisible && panel.Current is { } now
        && (button == PadButton.Up ? CanAccept(now) : now.ShowDeclineButton);

    static bool CanAccept(Notification notification) => notification.Type != NotificationType.NotificationTime1;

    // ---- what is seen

    void Draw(Area place, Notification notification)
    {
        place.Clear();
        Move();
        var (icon, color) = LookOf(notification.Icon);
        Notice notice = new(icon, color, notification.Main, notification.Small.Trim(), CanAccept(notification), notification.ShowDeclineButton,
            notification.Duration > 0 ? 1 : -1);
        (var card, timeFillImage) = NoticeHuds.AddNotice(place, notice, isYes =>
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

    /// <summary>Screens over the road have their lists and tabs on the left; only the suspension and the services stand on the right.</summary>
    static (Vector2 On, float X, float Y) FreePlace
    {
        get
        {
            const float BelowHead = 84;
            if (GameState.IsInMenu) return (At.Top, 0, BelowHead);
            if (CanvasElementsManager.IsSettingsPanelVisible) return (At.Top, 0, 20);
            if (CanvasElementsManager.Instance?.droneUIVisible == true) return (At.TopLeft, Surfaces.Margin, BelowHead);
            if (PersistentMenuBackButton.IsOverRoad || CanvasElementsManager.HasOwnHead)
                return (IsRightTaken ? At.TopLeft : At.TopRight, Surfaces.Margin, BelowHead);
            if (OnlineEventUIController.ShowsLobby) return (At.Top, 0, 8); // the middle of its head is free
            if (EventUIController.ShowsResult) return (At.TopLeft, ScreenWidgets.SheetWidth + Surfaces.Margin, 28);
            return ChatUIController.IsOpen ? (At.TopLeft, ChatUIController.RightEdge + 12, 28)
                : (At.TopLeft, Surfaces.Margin, DrivingWidgets.ForFingers ? 186 : 28);
        }
    }

    static bool IsRightTaken => !CanvasElementsManager.IsStorePanelVisible
        && TuningDetailsManager.Instance is TuningDetailsManager details && (details.IsSuspensionOpen || details.IsMaintenanceOpen);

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
