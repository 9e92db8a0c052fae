/*
 * Offers a row of gesture cards and sends the chosen gesture through the local character's RPC.
 * The emotes table is the one source for the cards, their digit keys and the database that
 * PlayEmote checks. Clicks and keys end in PlayEmote or Open, and Open alone changes whether the
 * panel is shown once it is built.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Characters.Motions;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Hud;

/// <summary>Whole-body gestures that everybody in the room sees. B opens the panel; 1 to 8 or the focused card play a gesture.</summary>
public sealed class EmotePanelController : Component
{
    const string Head = "M9.6 4.4a2.4 2.4 0 1 0 4.8 0 2.4 2.4 0 1 0-4.8 0z ";

    /// <summary>
    /// The order sets the card positions and digit keys, and the first row lends its icon to the
    /// opening button. Ids come from the enum, so moving a row does not change what is sent.
    /// </summary>
    static readonly (Emote Emote, string Name, Icon Icon)[] emotes =
    [
        (Emote.Wave, "Wave", Pose("M12 9v5.8M9.2 21.4L12 14.8l2.8 6.6M8.4 13.6L12 9.4l4.4-1.6 1-4.4")),
        (Emote.ThumbsUp, "Thumbs up", new("",
            "M4 10.6h3.6v9.6H4z M7.6 11l3.6-7.6a2.3 2.3 0 0 1 2.3 2.7L12.9 9.4h5.4a2 2 0 0 1 2 2.4L19 18.3a2.4 2.4 0 0 1-2.4 1.9h-9")),
        (Emote.Clap, "Clap", Pose("M12 9v5.8M9.2 21.4L12 14.8l2.8 6.6M12 9.6l-4 2.8 4 1 4-1z M4.6 9.6L3 8.6M19.4 9.6L21 8.6")),
        (Emote.Cheer, "Cheer", Pose("M12 9v5.8M9.2 21.4L12 14.8l2.8 6.6M6.4 2.8L7.6 7.4 12 9.6l4.4-2.2 1.2-4.6")),
        (Emote.Dance, "Dance", Pose("M12 9l-.8 5.6M6.8 17.4l4.4-2.8 3.4 2.6-.6 4.2M6 6.4l2 4L12 9.6l4.6 1.8 2.6-2.6")),
        (Emote.Point, "Point", Pose("M12 9v5.8M9.2 21.4L12 14.8l2.8 6.6M9 13.8L12 9.6h8.4")),
        (Emote.Shrug, "Shrug", Pose("M12 9v5.8M9.2 21.4L12 14.8l2.8 6.6M5 8.8l2.2 3.4L12 9.6l4.8 2.6L19 8.8")),
        (Emote.Sit, "Sit", Pose("M12 9v5.8h5.2l.8 6M12 9.6l1.6 3.2 3.4-.6M8.6 21V8.6")),
    ];

    public readonly EmoteDatabase emoteDatabase = new()
    {
        emotes = [.. emotes.Select(static known => new EmoteData { netId = (int)known.Emote, emoteName = known.Name })],
    };

    [Needed] public SceneObject emotePanel = null!;
    [Needed] public Button emoteButton = null!;

    public bool isPanelOpen { get; private set; }

    static Icon Pose(string limbs) => new("", Head + limbs);

    public static EmotePanelController New(Area screen, Area buttons)
    {
        var row = screen.Row(8, name: "Emotes").Hang(At.Bottom, y: 104);
        var opens = buttons.RoundButton(emotes[0].Icon, RoadKeys.Gestures, 56);
        var panel = screen.Object.Add<EmotePanelController>(panel => (panel.emotePanel, panel.emoteButton) = (row.Object, opens));
        for (int i = 0; i < emotes.Length; i++) panel.AddCard(row, i);
        row.Object.Add<FocusPanel>();
        // Only the row is switched off. The controller sits on the screen's object, so its Frame
        // still runs and can open the panel.
        row.Object.SetActive(false);
        opens.Clicked += panel.ToggleEmotePanel;
        return panel;
    }

    void AddCard(Area row, int index)
    {
        var (emote, name, icon) = emotes[index];
        var card = row.Pressable(name, padding: 8);
        card.Area.SizeDelta = new(84, 84);
        card.Get<Column>()!.Align = 0.5f;
        card.Area.Icon(icon, 34);
        card.Area.Text(name, Letters.Label, align: 0.5f).SmallestSize = 9;
        card.Area.Cap(new($"{index + 1}", ""));
        card.Clicked += () => PlayEmote((int)emote);
    }

    protected override void Disabled() => Open(false);

    public void ToggleEmotePanel() => Open(!isPanelOpen);
    public void DisableEmotePanel() => Open(false);

    /// <summary>
    /// Keeps the flag, the row and the button's highlight in step.
    /// </summary>
    void Open(bool isOpen)
    {
        isPanelOpen = isOpen;
        emotePanel.SetActive(isOpen);
        emoteButton.IsChosen = isOpen;
    }

    protected override void Frame()
    {
        if (!Focus.Reaches(isPanelOpen ? emotePanel : Object)) return;
        // B works both ways, but Up on the pad only opens.
        if (Devices.WasPressed(Key.B) || !isPanelOpen && Devices.WasPressed(PadButton.Up)) ToggleEmotePanel();
        else if (isPanelOpen && (Devices.WasPressed(Key.Escape) || Devices.WasPressed(PadButton.East))) DisableEmotePanel();
        // The panel is tested on each pass because PlayEmote closes it: with 2 and 5 pressed in
        // one frame, only 2 is played. Adding i relies on the digit keys being consecutive in Key.
        for (int i = 0; isPanelOpen && i < emotes.Length; i++)
            if (Devices.WasPressed(Key.Digit1 + i)) PlayEmote((int)emotes[i].Emote);
    }

    /// <summary>
    /// If the character cannot play a gesture now, the panel stays open for another try. A missing
    /// character or an unknown id is logged and closes it.
    /// </summary>
    public void PlayEmote(int emoteId)
    {
        var player = CharacterManager.LocalInstance;
        if (player == null) GameLog.Warn("LocalInstance not found, cannot play emote.");
        else if (!player.CanPlayEmoteNow) return;
        else if (emoteDatabase.GetEmoteByNetId(emoteId) is null) GameLog.Warn($"Emote netId {emoteId} not found in database!");
        else player.RPC_PlayEmote(emoteId);
        DisableEmotePanel();
    }

    public static void StopEmote()
    {
        if (CharacterManager.LocalInstance is var player && player != null) player.RPC_StopEmote();
    }
}
