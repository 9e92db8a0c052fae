using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Social.Chat;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>The button for leaving a running event.</summary>
public sealed class LeaveEventButton : Component
{
    const float Patience = 0.6f; // seconds to hold it, because the arrow keys and the pad's indicators are next to it

    [Needed] public Button eventExitButton = null!;
    [Needed] public KeyPress exitKey = null!;

    public static void Add(Area screen) => Templates.Build(() =>
    {
        var button = screen.Pressable("Leave event", padding: 12).AsRow(8);
        button.Area.Hang(At.BottomLeft, 0, 40, Surfaces.Margin, 238);
        button.IsFinal = true;
        button.Area.Icon(Icons.Close, 14);
        button.Area.Text("Leave event", Letters.LabelBold);
        button.Area.Cap(RoadKeys.LeaveEvent);
        var key = button.Object.Add<KeyPress>(keys => (keys.Button, keys.Key, keys.Pad, keys.Patience) = (button, Key.Delete, PadButton.Down, Patience));
        key.LetGo += static () => InfoToast.Show("Hold to leave the event.");
        button.Clicked += HandleEventExitClicked;
        new SceneObject("Leaving events", screen.Object).Add<LeaveEventButton>(leaving => (leaving.eventExitButton, leaving.exitKey) = (button, key));
    });

    static void HandleEventExitClicked()
    {
        EventStateController.Instance?.TryRequestExitActiveSession(EventEndReason.Cancelled);
    }

    protected override void Frame()
    {
        var events = EventStateController.Instance;
        bool canLeave = events != null && !ChatUIController.IsOpen // the chat window covers the button
            && (events.HasActiveOfflineSession || events.HasActiveOnlineSession && Events.Online.OnlineRaceEventManager.IsLocalExitButtonAvailable);
        if (eventExitButton.Object.IsActiveSelf != canLeave) eventExitButton.Object.SetActive(canLeave);
        if (exitKey.IsEnabled == IsKeyTaken) exitKey.IsEnabled = !exitKey.IsEnabled;
    }

    /// <summary>The stopwatch is closed with the same key, and on a pad the same button declines requests.</summary>
    static bool IsKeyTaken => TopHudController.Instance is { } places
        && (places.IsTaken(HudZone.Timing) || RoadKeys.LeaveEvent.Text == RoadKeys.No.Text && places.IsTaken(HudZone.Notice));
}
