using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Hud;

public enum NotificationType { NotificationYesTime1, NotificationYesNoTime1, NotificationYes1, NotificationTime1 }
public enum NotificationIcon { None, Info, Warning, Error, Fuel, Heat, Money, Player }

/// <summary>What a notification says, and what the player's answer does.</summary>
public sealed record Notification(
    NotificationType Type, string Main, string Small, NotificationIcon Icon, float Duration, bool ShowDeclineButton, Action? OnAccept, Action? OnDecline);

/// <summary>One message at a time for the driver; a new one replaces the old.</summary>
public sealed class NotificationPanel : Component
{
    double hideTime;

    public static NotificationPanel? Instance { get; private set; }
    public Notification? Current { get; private set; }
    public bool IsVisible => Current is not null;
    public bool HasPendingRequest => false;

    /// <summary>Told with every change, also when the panel empties.</summary>
    public event Action<Notification?>? OnChanged;

    protected override void Created() => Instance = this;

    public void Show(
        NotificationType type, string main, string small, NotificationIcon icon, float duration = 0, bool showDeclineButton = false,
        Action? onAccept = null, Action? onDecline = null)
    {
        hideTime = duration > 0 ? Clock.UnscaledTime + duration : double.PositiveInfinity;
        Set(new(type, main, small, icon, duration, showDeclineButton, onAccept, onDecline));
    }

    public void Accept() => Answer(Current?.OnAccept);
    public void Decline() => Answer(Current?.OnDecline);

    void Answer(Action? action)
    {
        Set(null);
        action?.Invoke();
    }

    protected override void Frame()
    {
        if (Current is not null && Clock.UnscaledTime >= hideTime) Set(null);
    }

    void Set(Notification? notification)
    {
        Current = notification;
        OnChanged?.Invoke(notification);
    }
}
