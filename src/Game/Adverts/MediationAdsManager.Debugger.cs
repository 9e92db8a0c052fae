/*
 * Watches the touches in each frame and shows a toast with the state of both advert formats when a
 * debug user swipes right with two fingers. Frame records where each finger began and where it was
 * last, and judges the gesture when one of them is lifted.
 */
using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Interface.Dialogs;

namespace Kestrava.Game.Adverts;

// a swipe to the right with two fingers shows debug users which adverts are loaded
public sealed partial class MediationAdsManager
{
    const float DebuggerSwipeMinDistance = 200, DebuggerSwipeMaxVertical = 100; // pixels
    const float SecondFingerDistance = 100;
    const double DebuggerSwipeMaxTimeDiff = 0.5; // seconds between the two fingers

    readonly List<(long Finger, Vector2 Start, double Time, Vector2 Last)> swipe = [];

    protected override void Frame()
    {
        if (!IsInitialized || !DebugUserService.IsDebugUser) return;
        if (Devices.Touches.Count == 0)
        {
            swipe.Clear();
            return;
        }
        bool hasEnded = false;
        foreach (var touch in Devices.Touches.Take(2))
        {
            // Only a touch that has just begun is added, so after the list is cleared fingers
            // still resting on the screen cannot start a new gesture.
            if (touch.Phase == TouchPhase.Began && swipe.Count < 2) swipe.Add((touch.Finger, touch.Position, Clock.Time, touch.Position));
            int known = swipe.FindIndex(finger => finger.Finger == touch.Finger);
            if (known >= 0) swipe[known] = swipe[known] with { Last = touch.Position };
            hasEnded |= touch.Phase is TouchPhase.Ended or TouchPhase.Cancelled;
        }
        if (swipe.Count < 2) return;
        // The finger that came down first must travel further: moves of 220 and 120 pixels pass,
        // but 120 and 220 do not.
        if (hasEnded && HasSwiped(swipe[0], DebuggerSwipeMinDistance) && HasSwiped(swipe[1], SecondFingerDistance)) ShowMediationDebugger();
        if (hasEnded || Math.Abs(swipe[0].Time - swipe[1].Time) > DebuggerSwipeMaxTimeDiff) swipe.Clear();
    }

    static bool HasSwiped((long, Vector2 Start, double, Vector2 Last) finger, float distance) =>
        finger.Last.X - finger.Start.X > distance && MathF.Abs(finger.Last.Y - finger.Start.Y) < DebuggerSwipeMaxVertical;

    public void ShowMediationDebugger()
    {
        if (IsInitialized) InfoToast.Show($"Adverts: between screens {Tell(IsInterstitialReady)}, for rewards {Tell(IsRewardedReady)}");

        static string Tell(bool isReady) => isReady ? "ready" : "none";
    }
}
