/*
 * Holds at most one notification for the driver and shows it on a card at the top of the screen.
 * Show, Hide and the answers all go through Set, which stores the notification and makes the card
 * match it. Frame answers for the player when the time runs out, and accepts on Enter. An answer
 * runs the matching callback, while Hide and a replacement by a newer notification run none.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud;

/// <summary>Which answers there are, and whether it goes by itself.</summary>
public enum NotificationType { NotificationYesTime1, NotificationYesNoTime1, NotificationYes1, NotificationTime1 }

public enum NotificationIcon { None, Info, Warning, Error, Fuel, Heat, Money, Player }

/// <summary>What a notification says, and what the player's answer does.</summary>
public sealed record Notification(
    NotificationType Type, string Main, string Small, NotificationIcon Icon, float Duration, bool ShowDeclineButton, Action? OnAccept, Action? OnDecline);

/// <summary>One message at a time for the driver; a new one replaces the old.</summary>
public sealed class NotificationPanel : Component
{
    const float Width = 430;

    /// <summary>
    /// Measured on Clock.UnscaledTime, and infinite for a notification without a time limit. It has
    /// a meaning only while Current is set.
    /// </summary>
    double hideTime;
    /// <summary>
    /// The card and its parts are null until Draw has run; Set then still stores the notification
    /// but leaves the display alone.
    /// </summary>
    Area? card;
    IconSign? sign;
    Text? title, small;
    Button? accept, decline;

    public static NotificationPanel? Instance { get; private set; }

    public Notification? Current { get; private set; }
    public bool IsVisible => Current is not null;

    /// <summary>Places it at the top of a canvas.</summary>
    public static NotificationPanel New(Area screen)
    {
        NotificationPanel panel = null!;
        Templates.Build(() => { panel = screen.Object.Add<NotificationPanel>(notice => notice.Draw(screen)); });
        return panel;
    }

    void Draw(Area screen)
    {
        card = screen.Panel("Notice").Hang(At.Top, Width, y: 28);
        var row = card.Row();
        sign = row.Icon(Icons.Info, 30);
        var words = row.Column(gap: 2);
        title = words.Text("", Letters.Lead);
        small = words.Text("", Letters.Body, Ink.Soft);
        row.Spring();
        accept = row.IconButton(Icons.Check);
        accept.Clicked += Accept;
        decline = row.IconButton(Icons.Close);
        decline.Clicked += Decline;
        // Only the card is switched off. The component sits on the screen's own object, so hiding
        // the card does not disable it.
        card.Object.SetActive(false);
    }

    protected override void Created() => Instance = this;

    /// <summary>
    /// A duration of zero or less means no limit; 5 seconds shown at time 100 end at 105. The timer
    /// follows the duration and not the type, and the decline button follows showDeclineButton.
    /// </summary>
    public void Show(
        NotificationType type, string main, string small, NotificationIcon icon, float duration = 0, bool showDeclineButton = false,
        Action? onAccept = null, Action? onDecline = null)
    {
        hideTime = duration > 0 ? Clock.UnscaledTime + duration : double.PositiveInfinity;
        Set(new(type, main, small, icon, duration, showDeclineButton, onAccept, onDecline));
    }

    public void Accept() => Answer(Current?.OnAccept);
    public void Decline() => Answer(Current?.OnDecline);

    /// <summary>The question has settled itself: nobody answers it.</summary>
    public void Hide() => Set(null);

    /// <summary>
    /// Clears the notification before running the action, because the action may show a new one,
    /// which clearing afterwards would wipe out. The callback was read from Current by the caller,
    /// so it survives the clearing. Without a notification the action is null and nothing runs.
    /// </summary>
    void Answer(Action? action)
    {
        Set(null);
        action?.Invoke();
    }

    protected override void Frame()
    {
        if (Current is null) return;
        // Running out of time calls OnDecline even if no decline button was shown. It is checked
        // first, so Enter in that same frame comes too late.
        if (Clock.UnscaledTime >= hideTime) Decline(); // no answer is a no
        else if (Current.OnAccept is not null && Devices.WasPressed(Key.Enter)) Accept();
    }

    void Set(Notification? notification)
    {
        Current = notification;
        if (card == null) return;
        card.Object.SetActive(notification is not null);
        if (notification is null) return;
        title!.Content = notification.Main;
        small!.Content = notification.Small;
        small.Object.SetActive(!string.IsNullOrWhiteSpace(notification.Small));
        sign!.Icon = IconOf(notification.Icon);
        sign.Object.SetActive(notification.Icon != NotificationIcon.None);
        // The accept button is missing only for the type that has just a time; the other types
        // show it even if OnAccept is null.
        accept!.Object.SetActive(notification.Type != NotificationType.NotificationTime1);
        decline!.Object.SetActive(notification.ShowDeclineButton);
    }

    /// <summary>
    /// None also ends up as Info here, but Set hides the sign in that case.
    /// </summary>
    static Icon IconOf(NotificationIcon icon) => icon switch
    {
        NotificationIcon.Warning => Icons.Warning,
        NotificationIcon.Error => Icons.Error,
        NotificationIcon.Fuel => Icons.Fuel,
        NotificationIcon.Heat => Icons.Heat,
        NotificationIcon.Money => Icons.Cash,
        NotificationIcon.Player => Icons.Profile,
        _ => Icons.Info,
    };
}
