using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Social.Chat;

// The window takes the place of notices and events, so that the road and the map stay free.
public sealed partial class ChatUIController
{
    const float Width = 440, Height = 456, LongestPreview = 400;
    public const float RightEdge = Surfaces.Margin + Width; // of the open window
    const int Rows = 30;

    /// <summary>
    /// Places the chat on the driving screen. The controller has an object of its own, so that it also counts unread lines while another screen hides the road.
    /// </summary>
    public static ChatUIController Build(Area screen, SceneObject? road = null)
    {
        var place = screen.Child("Chat").Fill();
        ChatUIController chat = null!;
        Templates.Build(() => chat = new SceneObject("Chat", road).Add<ChatUIController>(made =>
        {
            made.place = place.Object;
            made.AddClosed(place);
            made.AddWindow(place);
        }));
        return chat;
    }

    /// <summary>Builds the closed chat: the button that opens it, and a short preview of the latest line.</summary>
    void AddClosed(Area place)
    {
        var row = place.Row(12, name: "Closed").Hang(At.BottomLeft, x: Surfaces.Margin, y: 288);
        buttons = row.Row(12, name: "Buttons");
        var button = buttons.RoundButton(Icons.Chat, new("↵", ""));
        button.Clicked += () => SetChatVisibility(true);
        enterSign = button.Object.FindInChildren<KeyCap>()!;
        unread = button.Area.Child<CountBadge>("Unread");
        unread.Area.IgnoresLayout = true;
        unread.Area.Hang(At.TopRight, 28, 18, -8, -3);
        var pill = row.Child("Line"); // clipped, since a text cut off with dots would lose its colours and icons
        pill.Object.Add<Surface>(surface => surface.Radius = 16);
        pill.Object.Add<Clip>();
        lastMessageText = pill.Text("", Letters.BodyBold);
        lastMessageText.KeepsWords = true;
        lastMessageText.Area.Hang(At.Left, x: 14);
        pill.Object.SetActive(false);
        chatButton = row.Object;
    }

    void SetPreview(string line)
    {
        lastMessageText.Content = line;
        Area.Of(lastMessageText.Object.Parent!).SizeDelta = new(MathF.Min(lastMessageText.NaturalWidth + 28, LongestPreview), 32);
        previewEnds = Clock.UnscaledTime + PreviewSeconds;
    }

    void ShowPreview(bool isFresh) => lastMessageText.Object.Parent!.SetActive(isFresh);

    void AddWindow(Area place)
    {
        var window = place.Panel("Window", padding: 12, gap: 12).Hang(At.TopLeft, Width, Height, Surfaces.Margin, 28);
        chatBox = window.Object;
        writing = chatBox.Add<FocusPanel>(panel => panel.IsEnabled = false);
        var head = window.Row(6);
        var tabs = head.Row(6, name: "Tabs");
        chatTargetSelector = tabs.Object.Add<ChatTargetSelector>(selector => selector.container = tabs);
        head.Spring();
        head.IconButton(Icons.Down, 32).Clicked += () => SetChatVisibility(false);

        scrollRect = window.List(7);
        Area.Of(scrollRect).Grow = 1;
        scrollRect.Content.Object.Get<Column>()!.Align = 1;
        scrollRect.Content.Object.Add<AsHighAsWindow>(height => height.Window = Area.Of(scrollRect));
        messagePool = new Text[Rows];
        for (int i = 0; i < Rows; i++)
        {
            messagePool[i] = scrollRect.Content.Text("", Letters.Body);
            messagePool[i].Wraps = messagePool[i].KeepsWords = true;
            messagePool[i].Object.SetActive(false);
        }

        var foot = window.Row(8);
        inputField = foot.Field("Write to everyone", longest: ChatService.LongestLine);
        (inputField.Area.Grow, inputField.IsFirst, inputField.KeepsText) = (1, true, true);
        inputField.Submitted += _ => SendMessage();
        foot.IconButton(SocialWidgets.Send, 44, ButtonKind.Paper).Clicked += SendMessage;
        chatBox.SetActive(false);
    }

    /// <summary>Makes the list as high as its window, so that the first lines appear right above the input field.</summary>
    sealed class AsHighAsWindow : Component, IContent
    {
        [Needed] public Area Window = null!;

        public float NaturalWidth => 0;
        public float HeightAt(float width) => Window.Height;
    }
}
