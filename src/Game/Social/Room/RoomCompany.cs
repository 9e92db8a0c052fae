/*
 * Creates the social panels on the generic UI canvas and wires them to each other, in an order set
 * by what each one needs: the chat comes first because its buttons area also takes the player list
 * and emoji buttons, and the details panel comes before the list that receives it.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Emoji;

namespace Kestrava.Game.Social.Room;

/// <summary>Builds what players use to interact while driving: chat, player list, name tags and emoji.</summary>
public static class RoomCompany
{
    public static void Build(CanvasElementsManager screens)
    {
        var screen = Area.Of(screens.genericUI!);
        var chat = ChatUIController.Build(screen, screens.Object);
        var details = PlayerDetailPanel.Build(screen);
        PlayerListController.Build(screen, details);
        chat.buttons.RoundButton(Icons.Players, new("⇥", "")).Clicked += details.OnListButtonClicked;
        screen.Object.Add<NameTags>();
        StepsBack.Add(chat.buttons);
        chat.buttons.Object.Add<FocusFrame>(); // lets a gamepad reach these buttons from the phone
        var emoji = EmojiPickerUI.Build(screen, chat.buttons.RoundButton(DrivingWidgets.Smile, new("T", "")));
        chat.hideOnChatNoRestore.Add(emoji.panelRoot.Object);
        // Outside a GameplayScreen the panels are built all the same; only the hiding of the road
        // HUD's parts is left out.
        if (screen.Object.FindInParents<GameplayScreen>() is not GameplayScreen road) return;
        chat.hideOnChatRestore.Add(road.places.Left.Object);
        details.hideWhileOpen = road.places.Right.Object;
        emoji.hideWhileOpen = [road.places[HudZone.EventValue].Object, road.places[HudZone.EventScore].Object];
    }
}
