/*
 * Lets the player type an amount and sends that much cash to one receiver through APIManager.
 * Build makes the dialog hidden, Open aims it at a receiver and shows it, and Send reads the
 * amount, checks it locally, starts the request and waits a short time for the answer. An answer
 * in time goes to Tell, which closes the dialog or leaves it open for another try; a late one goes
 * through TellLater and shows only a toast. The dialog may be closed or aimed at somebody else
 * during the wait, so Send checks both before touching it.
 */
using System.Globalization;
using System.Text.Json;
using System.Text.RegularExpressions;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Social.Room;

/// <summary>The dialog for sending cash to another player. The result is shown as a toast.</summary>
public sealed partial class SendMoneyPanel : Component
{
    const string Insufficient = "Insufficient funds.", Invalid = "Enter a valid amount.";
    const int LongestDetail = 64, LongestAmount = 16;
    const float SecondPress = 0.6f; // s after closing in which another Enter is taken for a double press, not for the button behind

    [Needed] public InputField amountInput = null!;
    [Needed] public Button cancelButton = null!, sendButton = null!;
    [Needed] public Text receiverText = null!;
    [Needed] public Avatar receiverPicture = null!;
    public SceneObject? closeWhileCustom;

    string _receiverUserId = "";
    /// <summary>
    /// How long Send waits before it reports the transfer as under way and closes the dialog. The
    /// request itself goes on.
    /// </summary>
    const float AnswersWithin = 1.5f; // s

    /// <summary>
    /// True from the start of a request until Send ends, which is when the answer arrives or
    /// AnswersWithin has passed.
    /// </summary>
    bool isSending;
    /// <summary>
    /// So far in the past that the first Open is let through; with 0, an Open while the clock is
    /// still below 0.6 would be ignored.
    /// </summary>
    double closedAt = double.MinValue;

    public static SendMoneyPanel Build(Area screen)
    {
        var place = screen.Child("Send money").Fill();
        place.Object.Add<FocusPanel>();
        place.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0)).Area.Fill();
        var dialog = place.Panel("Dialog", Ground.DialogGlass, 24, 20).Hang(At.Middle, 460);
        dialog.Object.Add<PanelMotion>().Entrance = Entrance.Dialog;
        var head = dialog.Row(16);
        var picture = head.Avatar("", size: 56);
        var words = head.Column(4);
        words.Grow = 1;
        words.Text("Send money to", Letters.Label, Ink.Soft);
        var name = words.Text("", Letters.Title);
        (name.IsLiteral, name.Cuts) = (true, true);
        var line = dialog.Row(14);
        line.Icon(Icons.Cash, 30, Ink.Cash);
        var amount = line.Field("Amount", longest: LongestAmount);
        (amount.Area.Grow, amount.Area.SizeDelta, amount.Style, amount.IsFirst) = (1, new(0, 56), Letters.Title, true);
        amount.Allows = static letter => !char.IsWhiteSpace(letter);
        var buttons = dialog.Row();
        var back = buttons.Button("Cancel", hint: Hint.Back);
        back.Area.SizeDelta = new(150, 52);
        back.AddEscape();
        var go = buttons.MainButton("Send", hint: Hint.Confirm);
        (go.Area.Grow, go.Area.SizeDelta) = (1, new(0, 52));
        place.Object.SetActive(false);
        return place.Object.Add<SendMoneyPanel>(panel =>
        {
            (panel.amountInput, panel.cancelButton, panel.sendButton) = (amount, back, go);
            (panel.receiverText, panel.receiverPicture) = (name, picture);
        });
    }

    protected override void Created()
    {
        cancelButton.Clicked += OnCancelClicked;
        sendButton.Clicked += OnSendClicked;
        amountInput.Submitted += _ => OnSendClicked();
    }

    /// <summary>Handles Escape itself, since the Cancel button receives no keys while an amount is being typed.</summary>
    protected override void LateFrame()
    {
        FollowName();
        if (Devices.WasTyped(Key.Escape) && Focus.Reaches(Object)) Close();
    }

    public void Open(string receiverUserId, string receiverUsername)
    {
        // Closed at 10.0, a call at 10.4 is ignored and one at 10.7 opens the dialog.
        if (Clock.UnscaledTime - closedAt < SecondPress) return;
        _receiverUserId = receiverUserId;
        receiverText.Content = receiverPicture.PlayerName = receiverUsername;
        // A receiver without a character gets null, which removes the picture of the one before.
        receiverPicture.Picture = CharacterManager.FindByUserId(receiverUserId) is var receiver && receiver != null
            ? References.ProfilePictureDatabase?.GetSpriteOrDefault(receiver.ProfilePictureId) : null;
        if (closeWhileCustom != null) closeWhileCustom.SetActive(false);
        amountInput.Text = "";
        Object.SetActive(true);
        amountInput.BeginWriting();
    }

    /// <summary>
    /// Keeps the name current: the receiver may rejoin under a new one while the amount is being typed, and somebody else may take the old one.
    /// </summary>
    void FollowName()
    {
        // A receiver who has left or has an empty nickname keeps the name shown last.
        if (CharacterManager.FindByUserId(_receiverUserId) is var receiver && receiver != null
            && receiver.Nickname is { Length: > 0 } name && name != receiverText.Content) receiverText.Content = receiverPicture.PlayerName = name;
    }

    /// <summary>
    /// Also starts the SecondPress period and shows again what Open hid.
    /// </summary>
    public void Close()
    {
        Object.SetActive(false);
        closedAt = Clock.UnscaledTime;
        if (closeWhileCustom != null) closeWhileCustom.SetActive(true);
    }

    public void OnCancelClicked() => Close();
    public void OnSendClicked() => _ = Send();

    /// <summary>Accepts Persian and Arabic digits, and "1.500,00", which means 1500 in many countries.</summary>
    internal static bool TryReadAmount(string text, out int amount)
    {
        // GetNumericValue turns a decimal digit of any script into 0 to 9, so that the pattern and
        // the parser meet plain digits only.
        text = string.Concat(Wording.Narrow(text).Select(static letter => char.IsDigit(letter) ? (char)('0' + (int)char.GetNumericValue(letter)) : letter));
        // A text that does not match leaves the group empty, and TryParse then returns false, as
        // it does for an amount above int.MaxValue.
        string whole = Amount().Match(text).Groups["whole"].Value.Replace(".", "").Replace(",", "");
        return int.TryParse(whole, NumberStyles.None, CultureInfo.InvariantCulture, out amount);
    }

    /// <summary>
    /// The last group before the optional zeros must have three digits, so "1.500" is 1500, while
    /// "1,50" matches nothing rather than becoming 150. Groups of two are allowed further left, as
    /// in "1,00,000" for 100000. Of decimals, just one or two zeros pass: "20.00" is 20.
    /// </summary>
    [GeneratedRegex(@"^\+?(?<whole>\d+|\d{1,3}([.,]\d{2,3})*[.,]\d{3})([.,]0{1,2})?$")]
    private static partial Regex Amount();

    /// <summary>One transfer at a time: a second press while the first is on its way sends nothing.</summary>
    async Task Send()
    {
        if (isSending) return;
        if (!TryReadAmount(amountInput.Text, out int amount) || amount <= 0)
        {
            if (amountInput.Text.Length > 0) InfoToast.Show(Invalid);
            amountInput.BeginWriting();
            return;
        }
        if (APIManager.Instance == null || _receiverUserId.Length == 0)
        {
            GameLog.Error("[SendMoneyPanel] APIManager.Instance is null or receiverUserId is empty.");
            Close();
            return;
        }
        if (!CurrencyManager.HasEnough(CurrencyType.Cash, amount))
        {
            InfoToast.Show(Insufficient);
            amountInput.BeginWriting();
            return;
        }
        if (!Ledger.CanPayOthers(amount))
        {
            amountInput.BeginWriting();
            return;
        }
        isSending = true;
        sendButton.IsInteractable = false;
        try
        {
            // Kept because Open may change _receiverUserId during the wait.
            string receiver = _receiverUserId;
            var sending = APIManager.Instance.SendMoneyAsync(receiver, amount, "cash");
            if (await Task.WhenAny(sending, Task.Delay(TimeSpan.FromSeconds(AnswersWithin), Clock.Source)) == sending)
            {
                // The task has ended here, so this await only fetches its result or throws its
                // exception.
                Tell(await sending, isStillAsked: this != null && Object.IsActive && receiver == _receiverUserId);
                return;
            }
            InfoToast.Show(Ledger.UnderWay, Ledger.UnderWaySeconds); // the transfer can no longer be cancelled
            if (this != null && Object.IsActive && receiver == _receiverUserId) Close();
            _ = TellLater(sending);
        }
        finally
        {
            // Runs on each way out of the try, exceptions included; otherwise one failed request
            // would block sending for good.
            isSending = false;
            if (this != null) sendButton.IsInteractable = true;
        }
    }

    async Task TellLater(Task<APIManager.ApiResponse<APIManager.SuccessResponse>> sending) => Tell(await sending, isStillAsked: false);

    /// <param name="isStillAsked">false when the player may already be typing an amount for somebody else</param>
    void Tell(APIManager.ApiResponse<APIManager.SuccessResponse> response, bool isStillAsked)
    {
        // Under way takes precedence over success, so the money is announced as sent only when the
        // answer does not also count as under way.
        bool isUnderWay = Ledger.IsUnderWay(response);
        if (response.IsSuccess || isUnderWay)
        {
            if (isUnderWay) InfoToast.Show(Ledger.UnderWay, Ledger.UnderWaySeconds);
            else InfoToast.Show(InfoToast.ToastId.MoneySent);
            if (isStillAsked) Close();
            return;
        }
        string? detail = ExtractDetail(response.ResponseText);
        string message = FormatErrorMessage(detail, "Transaction failed.", response.StatusCode);
        GameLog.Error($"[SendMoneyPanel] {message} {detail ?? response.Error} {response.ResponseText}");
        // The message may be text from the server, so it goes through Harmless before it is shown.
        InfoToast.Show(PlayerText.Harmless(message));
        if (isStillAsked) amountInput.BeginWriting();
    }

    // ---- error messages for the player

    internal static string? ExtractDetail(string? responseText)
    {
        // Null means that there is no text to show: an empty answer, one that is not JSON, or one
        // without a string under either key.
        if (string.IsNullOrWhiteSpace(responseText)) return null;
        try
        {
            using var answer = JsonDocument.Parse(responseText);
            // TryGetProperty throws on anything but an object, such as an array.
            if (answer.RootElement.ValueKind != JsonValueKind.Object) return null;
            // "detail" wins if both are strings; a "detail" of 5 beside an "error" of "x" gives
            // "x".
            foreach (string key in (string[])["detail", "error"])
                if (answer.RootElement.TryGetProperty(key, out var detail) && detail.ValueKind == JsonValueKind.String) return detail.GetString();
            return null;
        }
        catch (JsonException)
        {
            return null;
        }
    }

    /// <summary>
    /// Chooses by known text first, then by length, then by status code. "Not found." becomes
    /// "Receiver not found."; an unknown text of up to 64 characters is shown trimmed but otherwise
    /// as it came; an empty or longer one gives way to the code, so 404 without a detail is "User
    /// not found." and 418 gives the fallback.
    /// </summary>
    internal static string FormatErrorMessage(string? serverDetail, string fallback, long statusCode)
    {
        string detail = serverDetail?.Trim() ?? "";
        return detail.ToLowerInvariant() switch
        {
            "insufficient funds." => Insufficient,
            "not found." => "Receiver not found.",
            "cannot send money to yourself." => "You cannot send money to yourself.",
            "invalid amount." or "amount must be positive." => Invalid,
            { Length: > 0 and <= LongestDetail } => detail,
            _ => statusCode switch
            {
                401 => "Authentication required.", 403 => "Action not allowed.", 404 => "User not found.", 500 => "Server error. Please try again later.",
                _ => fallback,
            },
        };
    }
}
