/*
 * Hangs a hidden emoji panel at the bottom left of the screen and fills it with one button per
 * emoji when it first opens. The static Build lays out the panel and hands its parts to the
 * component; Created hooks the toggle button, and Frame then reads the keys and hides what the
 * panel would cover. Whether the picker is open is read from the panel's active flag, so ShowPanel
 * and HidePanel just set it and Frame follows. A press on a cell passes its index to the effect
 * manager and leaves the panel open.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Social.Chat;

namespace Kestrava.Game.Social.Emoji;

/// <summary>A scrolling grid of all emoji. It stays open, so that several can be sent.</summary>
[OnlyOne]
public sealed class EmojiPickerUI : Component
{
    const float Cell = 54, Padding = 10;
    const int Rows = 4; // as many as fit below the notices

    [Needed] public Button toggleButton = null!;
    [Needed] public Area panelRoot = null!, contentParent = null!;
    [Needed] public EmojiEffectManager effectManager = null!;
    public int columns = 6;
    public SceneObject[] hideWhileOpen = []; // what the open picker would cover
    public SceneObject[] cards = [];         // event cards in the same place, which the chat hides too

    bool _built, _coversCards;

    public static EmojiPickerUI? Instance => Only<EmojiPickerUI>.Living;

    /// <summary>Places the picker above the button that opens it.</summary>
    public static EmojiPickerUI Build(Area screen, Button toggle)
    {
        var effects = screen.Object.Add<EmojiEffectManager>();
        // The width holds six cells, 6 * 54 + 2 * 10 = 344. The 6 equals the default of columns
        // but is not read from it, so change both together.
        var panel = screen.Panel("Emoji", padding: Padding).Hang(At.BottomLeft, 6 * Cell + 2 * Padding, Rows * Cell + 2 * Padding, Surfaces.Margin, 348);
        panel.Object.Add<FocusPanel>();
        var list = panel.List(0);
        Area.Of(list).Grow = 1;
        panel.Object.SetActive(false);
        return screen.Child("Emoji picker").Object.Add<EmojiPickerUI>(picker => (picker.toggleButton, picker.panelRoot, picker.contentParent,
            picker.effectManager) = (toggle, panel, list.Content.Child("Grid"), effects));
    }

    protected override void Created() => toggleButton.Clicked += TogglePanel;

    protected override void Frame()
    {
        bool isOpen = panelRoot.Object.IsActive;
        foreach (var other in hideWhileOpen) other.SetActive(!isOpen);
        // The cards are set while the picker is open and once more in the frame after it closes.
        // From then on they are left alone, so that the chat can hide them.
        if (isOpen || _coversCards)
            foreach (var card in cards) card.SetActive(!isOpen && !ChatUIController.IsOpen);
        _coversCards = isOpen;
        if (Devices.WasPressed(Key.T) && Focus.Reaches(isOpen ? panelRoot.Object : Object)) TogglePanel();
        else if (isOpen && (Devices.WasPressed(Key.Escape) || Devices.WasPressed(PadButton.East)) && Focus.Reaches(panelRoot.Object)) HidePanel();
    }

    public void TogglePanel()
    {
        if (panelRoot.Object.IsActive) HidePanel();
        else ShowPanel();
    }

    public void ShowPanel()
    {
        Build();
        ChatUIController.Instance?.SetChatVisibility(false); // the chat uses the same corner
        panelRoot.Object.SetActive(true);
    }

    public void HidePanel() => panelRoot.Object.SetActive(false);

    /// <summary>Builds the grid when the picker is first opened.</summary>
    void Build()
    {
        if (_built) return;
        _built = true;
        contentParent.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight) = (Math.Max(columns, 1), Cell));
        for (int i = 0; i < EmojiSign.Count; i++)
        {
            // Without this copy, the click handlers would share i and send its final value, Count,
            // which is one past the last emoji.
            int index = i;
            var cell = contentParent.Pressable("EmojiButton", PressGround.None, 0);
            cell.Get<Column>()!.Align = 0.5f;
            cell.Area.Child<EmojiSign>("Picture", picture => (picture.Index, picture.Size) = (index, 36));
            cell.Clicked += () => effectManager.TriggerEmojiByIndex(index);
        }
    }
}
