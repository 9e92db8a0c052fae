using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Interface.Dialogs;

/// <summary>
/// The game's yes-or-no question: <c>ConfirmationDialog.Show("Are you sure?", "Sell", "Cancel", yes => ...)</c>. A new question replaces an open one, whose
/// callback is then never called. The dialog closes after the callback, so a follow-up question must wait until the callback
/// has returned.
/// </summary>
[OnlyOne]
public sealed class ConfirmationDialog : Component
{
    const float Width = 500;

    [Needed] public SceneObject contentPanel = null!;
    [Needed] public Area contentRect = null!, productImage = null!;
    [Needed] public Text titleText = null!, productPriceText = null!;
    [Needed] public Button yesButton = null!, noButton = null!;
    [Needed] public SceneObject productContainer = null!;
    public float heightWithProduct = 400, heightWithoutProduct = 200;

    Action<bool>? _onResult;
    SceneObject? page; // the page that was open when the question was asked

    public static ConfirmationDialog? Instance => Only<ConfirmationDialog>.Living;
    public static bool IsOpen => Instance != null && Instance.contentPanel.IsActive;

    public static ConfirmationDialog Build(Area screen)
    {
        var content = screen.Child("Question").Fill();
        content.Object.Add<FocusPanel>();
        content.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0)).Area.Fill();
        var dialog = content.Panel("Dialog", Ground.DialogGlass, 24, 18).Hang(At.Middle, Width);
        dialog.Object.Add<PanelMotion>(motion => motion.Entrance = Entrance.Dialog);
        var title = dialog.Text("", Letters.Lead, align: 0.5f);
        (title.Wraps, title.SmallestSize, title.Area.Grow) = (true, 12, 1);
        var product = dialog.Panel("Product", Ground.Card, 10);
        var frame = product.Column(name: "Picture");
        frame.SizeDelta = new(0, 152);
        frame.Object.Get<Column>()!.Across = Across.Middle;
        var price = dialog.Text("", Letters.Title, align: 0.5f);
        var answers = dialog.Row();
        var refuse = answers.Button("", hint: Hint.Back);
        refuse.Area.SizeDelta = new(170, 52);
        refuse.AddEscape();
        var agree = answers.MainButton("", hint: Hint.Confirm);
        (agree.Area.SizeDelta, agree.Area.Grow) = (new(0, 52), 1);
        return screen.Object.Add<ConfirmationDialog>(question =>
        {
            (question.contentPanel, question.contentRect, question.titleText) = (content.Object, dialog, title);
            (question.yesButton, question.noButton) = (agree, refuse);
            (question.productContainer, question.productImage, question.productPriceText) = (product.Object, frame, price);
        });
    }

    protected override void Created()
    {
        yesButton.Clicked += OnYesClicked;
        noButton.Clicked += OnNoClicked;
        Hide();
    }

    protected override void Enabled() => SceneLoader.ActiveChanged += LeaveWithScene;
    protected override void Disabled() => SceneLoader.ActiveChanged -= LeaveWithScene;

    /// <summary>The code that asked the question is gone with its scene.</summary>
    void LeaveWithScene(Scene old, Scene now) => Hide();

    protected override void Frame()
    {
        if (contentPanel.IsActive && page != null && !page.IsActive) Hide(); // the page has been closed
    }

    /// <param name="price">if valid, the dialog also shows the product</param>
    /// <param name="isLoss">with a yes, the player loses something for good</param>
    public static void Show(string title, string yesLabel, string noLabel, Action<bool>? onResult, CurrencyAmount? price = null, Picture? productSprite = null,
        bool isLoss = false)
    {
        if (Instance != null) Instance.Ask(title, yesLabel, noLabel, onResult, price, productSprite, isLoss);
        else Log.Error("ConfirmationDialog instance not found in the scene.");
    }

    void Ask(string title, string yesLabel, string noLabel, Action<bool>? onResult, CurrencyAmount? price, Picture? productSprite, bool isLoss)
    {
        if (!contentPanel.IsActive) page = Focus.Screen;
        titleText.Content = title;
        (yesButton.Get<ButtonLook>()!.Label, noButton.Get<ButtonLook>()!.Label) = (yesLabel, noLabel);
        _onResult = onResult;

        bool hasProduct = price is { IsValid: true };
        productPriceText.Object.SetActive(hasProduct);
        if (hasProduct) productPriceText.Content = price!.Value.ToFormattedString();
        productContainer.SetActive(hasProduct && productSprite is not null);
        productImage.Clear();
        if (hasProduct) productSprite?.Invoke(productImage);
        contentRect.SizeDelta = new(Width, hasProduct ? heightWithProduct : heightWithoutProduct);
        contentPanel.SetActive(true);
        yesButton.IsFinal = hasProduct || isLoss;
        yesButton.Renew(); // the dialog may have been open with another question
    }

    public void OnYesClicked() => Answer(true);
    public void OnNoClicked() => Answer(false);

    void Answer(bool yes)
    {
        _onResult?.Invoke(yes);
        Hide();
    }

    /// <summary>Closes the dialog without an answer, for example when the product in question is gone.</summary>
    public void Hide() => contentPanel.SetActive(false);
}
