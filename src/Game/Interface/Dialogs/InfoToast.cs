using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Menus.Loading;

namespace Kestrava.Game.Interface.Dialogs;

/// <summary>
/// Shows a one-line message for a second, or as long as it takes to read, without interrupting the player:
/// <c>InfoToast.Show(InfoToast.ToastId.Equipped)</c>. A new message replaces the old one.
/// </summary>
[OnlyOne(Second.Rests)]
public sealed class InfoToast : Component
{
    public enum ToastType { Info }

    /// <summary>The first four are in the order of the currencies.</summary>
    public enum ToastId
    {
        NotEnoughCash, NotEnoughGold, NotEnoughGem, NotEnoughTokens, PurchaseFailed, ActionFailed, TransactionFailed, MoneySent, Purchased, Equipped,
        CarRepaired, OilChanged, Refueled, CarWashed, AdNotAvailable,
    }

    const float DefaultDuration = 1; // seconds
    const float LettersPerSecond = 18; // the speed of slow readers
    const float LowHeight = 200;     // above the lower edge, and above a result that may be there
    const float Top = 62, Gap = 8;   // below the upper edge, or below a notification there

    static readonly string[] messages =
    [
        "Not enough cash.", "Not enough gold.", "Not enough gems.", "Not enough tokens.", "Purchase failed.", "Action failed.", "Transaction failed.",
        "Sent.", "Purchased.", "Equipped.", "Car repaired.", "Oil changed.", "Refueled.", "Car washed.", "Ad not available yet.",
    ];

    [Needed] public Area place = null!;
    [Needed] public PanelMotion infoToastAnimator = null!;
    [Needed] public Text infoToastText = null!;
    [Needed] public IconSign Sign = null!;

    static (string Text, long Frame) reason = ("", -1);
    static long saidAt = -1; // frame

    Routine? showing;

    public static InfoToast? Instance => Only<InfoToast>.Living;

    public static InfoToast Build(Area screen)
    {
        var place = screen.Column(name: "Place");
        place.Object.Add<Group>(static group => group.CatchesTouches = false); // presses go to what lies below
        place.Object.Get<Column>()!.Across = Across.Middle;
        var toast = place.Panel("Toast", Ground.Paper, 0);
        var row = toast.Row(12);
        row.Object.Get<Row>()!.Padding = new(20, 13);
        var sign = row.Icon(Icons.Check, 17, Ink.Dark);
        var text = row.Text("", Letters.BodyBold, Ink.Dark);
        var motion = toast.Object.Add<PanelMotion>(motion => motion.Entrance = Entrance.Toast);
        toast.Object.SetActive(false);
        return screen.Object.Add<InfoToast>(info => (info.place, info.infoToastAnimator, info.infoToastText, info.Sign) = (place, motion, text, sign));
    }

    /// <summary>A toast is visible.</summary>
    public static bool IsSeen => Instance != null && Instance.infoToastAnimator.Object.IsActive;

    /// <summary>Gives the reason for a failure. If a general failure is reported in the same frame, the reason is shown instead.</summary>
    public static void Because(string text) => reason = (text, Clock.Frame);

    public static void Show(ToastId id)
    {
        if (Instance == null) return;
        bool isFailure = id <= ToastId.TransactionFailed;
        if (isFailure && reason.Frame == Clock.Frame) Show(reason.Text, sign: Icons.Warning);
        else Tell(MessageFor(id), DefaultDuration, isFailure || id == ToastId.AdNotAvailable ? Icons.Warning : Icons.Check);
    }

    public static void Show(string message, float seconds = DefaultDuration, Icon? sign = null)
    {
        if (Instance != null) Tell(message, seconds, sign ?? Icons.Info);
    }

    /// <summary>Shows messages one after the other, each for its full reading time. One that was replaced too early is shown again.</summary>
    public static IEnumerator<Wait> ShowAll<T>(Queue<T> news, Func<T, string> lineFor, float seconds = DefaultDuration, Icon? sign = null)
    {
        while (news.TryPeek(out var next))
        {
            if (IsBusy) yield return Wait.Until(static () => !IsBusy);
            string line = lineFor(next);
            Show(line, seconds, sign);
            double isReadAt = Clock.UnscaledTime + MathF.Max(seconds, ReadingTime(line));
            yield return Wait.Until(() => IsLoading || Clock.UnscaledTime >= isReadAt);
            if (!IsLoading && Instance != null && Instance.infoToastText.Content == line) news.Dequeue();
        }
    }

    static bool IsBusy => IsSeen || IsLoading;
    static bool IsLoading => LoadingScreenSingleton.Instance is { isVisible: true }; // it covers all messages

    /// <summary>Warnings also make a sound, because a driver who has missed a gate does not look at the toasts.</summary>
    static void Tell(string message, float seconds, Icon sign)
    {
        if (sign == Icons.Warning) ButtonTapSound.Play(ButtonTapSound.Refuse);
        Instance!.Sign.Icon = sign;
        Instance.ShowToast(message, ToastType.Info, MathF.Max(seconds, ReadingTime(message)));
    }

    /// <summary>Shows a general failure, unless a more specific message was shown in this frame.</summary>
    public static void ShowFailure(string message)
    {
        if (saidAt != Clock.Frame) Show(message);
    }

    /// <summary>In seconds. A translation that is longer gets more time, a shorter one does not get less.</summary>
    public static float ReadingTime(string message) => Math.Max(message.Length, Wording.Of(message).Length) / LettersPerSecond;

    public static string MessageFor(ToastId id) => id >= 0 && (int)id < messages.Length ? messages[(int)id] : "";

    /// <summary>Removes a message that is no longer true.</summary>
    public static void Withdraw(string message)
    {
        if (Instance == null || Instance.showing is null || Instance.infoToastText.Content != message) return;
        Instance.StopRoutine(Instance.showing);
        Instance.showing = null;
        Instance.ClearAllToasts();
    }

    public void ShowToast(string message, ToastType type, float displayTime)
    {
        saidAt = Clock.Frame;
        ClearAllToasts(); // even one that is fading out, because it would take the new one along
        StopRoutine(showing);
        showing = StartRoutine(ShowFor(message, type, displayTime));
    }

    /// <summary>On the road toasts are in the lower half, because points, traps and levels are shown at the top.</summary>
    protected override void LateFrame()
    {
        if (CanvasElementsManager.ShowsInstruments) place.Hang(At.Bottom, y: LowHeight);
        else place.Hang(At.Top, y: MathF.Max(Top, NotificationPanel.TakenTop + Gap));
    }

    public void ClearAllToasts() => infoToastAnimator.Object.SetActive(false);

    IEnumerator<Wait> ShowFor(string message, ToastType type, float displayTime)
    {
        if (type != ToastType.Info)
        {
            Log.Error($"Toast type {type} not handled.");
            yield break;
        }
        infoToastText.Content = message;
        infoToastAnimator.Object.SetActive(true);
        yield return Wait.RealSeconds(displayTime);
        infoToastAnimator.Leave();
        showing = null;
    }
}
