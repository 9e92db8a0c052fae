/*
 * Builds the chat interface over the driving screen: a closed row with the latest line, and an
 * open window with tabs, lines and a field for writing. BuildClosed, Build and BuildDirect fill it
 * with the fixed conversations below, while AddPreview and AddWindow take the content and
 * callbacks from their caller and return the controls it needs afterwards. The class keeps no
 * conversation of its own, so presses only reach the callbacks. LineOf turns each line into
 * coloured markup, and ChatTabLook paints the tabs.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Scenes.Workbench.Screens;
using SkiaSharp;

namespace Kestrava.Game.Social;

/// <summary>
/// Direct is the fallback in the switches of NameOf and AddTab. A new kind would therefore get the
/// width and name of a direct tab, but no cross, which is tested for Direct itself.
/// </summary>
public enum ChatKind { Room, Friends, Direct }

/// <summary>One conversation in the row of tabs.</summary>
public readonly record struct ChatTab(string Name, ChatKind Kind, int Unread = 0);

/// <summary>A line as somebody wrote it.</summary>
public readonly record struct ChatLine(string Sender, string Text, bool IsSelf = false);

/// <summary>Talking while driving: closed it is one line, open it takes the place of the notices.</summary>
public static class ChatWindow
{
    const float Width = 440, LongestPreview = 400;
    const float TabScale = 1.3f; // the given widths are for smaller screens

    /// <summary>
    /// LineOf picks from these by the sender's name, so a change in their order or number gives
    /// players other colours.
    /// </summary>
    static readonly SKColor[] nameColors =
    [
        new(255, 99, 132), new(54, 162, 235), new(255, 206, 86), new(75, 192, 192), new(153, 102, 255), new(255, 159, 64), new(241, 196, 15),
    ];
    static readonly SKColor selfColor = new(46, 204, 113);

    /// <summary>
    /// Oldest first, as AddWindow expects. Some names and texts contain markup or other scripts, to
    /// show how the window copes with them.
    /// </summary>
    static readonly ChatLine[] room =
    [
        new("Jonas", "anyone for the bridge run?"), new("山田 花子", "行きます!"), new("tvora_k", "found <sprite=1> 12 behind the lighthouse, go look"),
        new("<size=900%>BIG", "<size=900%><color=red>LOOK AT ME"),
        new("Ada Lind", "sold my old coupé for <sprite=0> 86,000, so the tow is on me tonight. Meet at the docks?"),
        new("Mirela", "on my way", IsSelf: true), new("مريم الحسن", "أنا عند الميناء"), new("Ольга", "5 минут!"), new("Jonas", "go go go"),
        new("tvora_k", "who left a trailer on the bridge"), new("Ada Lind", "not me. this time"),
        new("Mirela", "two minutes, keep the engine warm", IsSelf: true),
    ];

    static readonly ChatLine[] direct =
    [
        new("Jonas", "that last corner at the cape: third gear?"), new("Mirela", "third, and lift before the wall", IsSelf: true),
        new("Jonas", "lost a mirror there"), new("Mirela", "everybody does, once", IsSelf: true), new("Jonas", "again?"),
    ];

    public static void BuildClosed(Area screen)
    {
        DrivingHud.AddDriver(screen, 94);
        AddPreview(screen, new("Ada Lind", "sold my old coupé for <sprite=0> 86,000"), 5, () => { });
    }

    public static void Build(Area screen)
    {
        DrivingHud.AddDriver(screen, 94);
        ChatTab[] tabs = [new("ALL", ChatKind.Room), new("FRIENDS", ChatKind.Friends, 2), new("tvora_k", ChatKind.Direct, 120)];
        AddWindow(screen, tabs, 0, room, "");
    }

    /// <summary>
    /// Index 2 is the tab for Jonas, so the lines passed must be the ones exchanged with him.
    /// </summary>
    public static void BuildDirect(Area screen)
    {
        DrivingHud.AddDriver(screen, 94);
        ChatTab[] tabs =
        [
            new("ALL", ChatKind.Room, 4), new("FRIENDS", ChatKind.Friends), new("Jonas", ChatKind.Direct),
            new("<size=900%>BIG", ChatKind.Direct, 1),
        ];
        AddWindow(screen, tabs, 2, direct, "one more, then dinner");
    }

    /// <summary>The way in, and the latest line for a while.</summary>
    public static (Button Open, Text Line) AddPreview(Area screen, ChatLine latest, int unread, Action open)
    {
        var row = screen.Row(12, name: "Chat").Hang(At.BottomLeft, 460, x: Surfaces.Margin, y: 288);
        // At 48 units square with a radius of 24 the button is a circle.
        var button = row.Pressable("Chat", padding: 0);
        (button.Area.SizeDelta, button.Get<Column>()!.Align, button.Get<PressLook>()!.Radius) = (new(48), 0.5f, 24);
        button.Area.Icon(Icons.Chat, 22);
        button.Clicked += open;
        var count = button.Area.Child<CountBadge>("Unread", badge => badge.Count = unread);
        // The badge hangs over the button's corner, so the column that centres the icon must not
        // make room for it.
        count.Area.IgnoresLayout = true;
        count.Area.Hang(At.TopRight, 28, 18, -8, -3);
        var pill = row.Child("Line"); // it clips, since a text that ends in dots would lose its colours and signs
        pill.Object.Add<Surface>(surface => surface.Radius = 16);
        pill.Object.Add<Clip>();
        var line = pill.Text(LineOf(latest), Letters.BodyBold);
        line.Area.Hang(At.Left, x: 14);
        pill.SizeDelta = new(MathF.Min(line.NaturalWidth + 28, LongestPreview), 32);
        return (button, line);
    }

    /// <summary>
    /// The tab at index open is read without a check, so tabs must not be empty and open must lie
    /// within them. Lines are added in the order given and must come oldest first. Callbacks left
    /// null make their buttons do nothing; choose and close receive the tab's index in the list
    /// passed here.
    /// </summary>
    public static (ScrollView Lines, InputField Field) AddWindow(
        Area screen, IReadOnlyList<ChatTab> tabs, int open, IReadOnlyList<ChatLine> lines, string draft,
        Action<int>? choose = null, Action<int>? close = null, Action<string>? send = null, Action? hide = null)
    {
        screen.Object.Add<FocusPanel>();
        var window = screen.Panel("Chat", padding: 12, gap: 12).Hang(At.TopLeft, Width, 456, Surfaces.Margin, 28);
        var head = window.Row(6);
        for (int i = 0; i < tabs.Count; i++)
        {
            // The lambdas run long after the loop and would all share i, which by then equals
            // tabs.Count. The copy gives each tab its own index.
            int index = i;
            AddTab(head, tabs[i], i == open, () => choose?.Invoke(index), () => close?.Invoke(index));
        }
        head.Spring();
        var away = head.IconButton(Icons.Down, 32);
        away.Clicked += () => hide?.Invoke();

        var list = window.List(7);
        Area.Of(list).Grow = 1;
        foreach (var line in lines) list.Content.Text(LineOf(line), Letters.Body).Wraps = true;
        window.Object.Add<AtStart>(start => start.Do = () => list.NormalizedPosition = default); // the newest stands below

        var foot = window.Row(8);
        var field = foot.Field("Write to " + NameOf(tabs[open]), draft, 120);
        field.Area.Grow = 1;
        var go = foot.IconButton(SocialWidgets.Send, 44, ButtonKind.Paper);
        // The text is read at the moment of the click and handed on as it stands. Clearing the
        // field is up to the caller, who gets it as part of the result.
        go.Clicked += () => send?.Invoke(field.Text);
        return (list, field);
    }

    static string NameOf(ChatTab tab) => tab.Kind switch { ChatKind.Room => "everybody", ChatKind.Friends => "your friends", _ => tab.Name };

    static void AddTab(Area row, ChatTab tab, bool isOpen, Action choose, Action close)
    {
        // The scale applies to whichever width the switch yields: 48.1 for the room, 71.5 for
        // friends, 117 for a direct tab. Two direct tabs beside the fixed ones take 353.6 of the
        // window's 440, before gaps and the hide button.
        float width = tab.Kind switch { ChatKind.Room => 37, ChatKind.Friends => 55, _ => 90 } * TabScale;
        // The label stays empty because ChatTabLook, added below, paints the name itself and
        // shortens it to fit.
        var button = row.Button("", kind: ButtonKind.Line);
        button.Area.SizeDelta = new(width, 32);
        button.Clicked += choose;
        var look = button.Area.Child<ChatTabLook>("Tab", look => (look.Tab, look.IsOpen) = (tab, isOpen));
        look.Area.Fill();
        if (tab.Kind != ChatKind.Direct) return;
        var cross = button.Area.Child("Close").Hang(At.Right, 30, 32).Pressable("Close", PressGround.None, 0);
        (cross.Get<Column>()!.Align, cross.Get<PressLook>()!.Radius) = (0.5f, Surfaces.Segment);
        cross.Area.Fill();
        cross.Area.Icon(Icons.Close, 12, isOpen ? Ink.Light : Ink.Dark);
        cross.Clicked += close;
    }

    static string LineOf(ChatLine line)
    {
        // String.GetHashCode differs from run to run, so the name is hashed here to keep a
        // player's colour. "Jonas" gives 71756187, whose remainder by 7 is 6, the last colour.
        // Long names overflow and may turn negative; the cast to uint keeps the index from falling
        // below 0.
        int seed = 0;
        foreach (char letter in line.Sender) seed = seed * 31 + letter;
        var color = line.IsSelf ? selfColor : nameColors[(uint)seed % nameColors.Length];
        // The mask drops the alpha byte and X6 keeps leading zeros, so the tag has exactly six
        // digits: selfColor becomes 2ECC71. Name and text pass through Harmless separately, before
        // the window's own tag is put around the name.
        return $"<color=#{(uint)color & 0xFFFFFF:X6}>{SocialWidgets.Harmless(line.Sender)}:</color> {SocialWidgets.Harmless(line.Text)}";
    }
}

/// <summary>Blue is open, the others are paper.</summary>
public sealed class ChatTabLook : Graphic
{
    public ChatTab Tab;
    public bool IsOpen;

    protected override void Draw(Pen pen)
    {
        pen.Box(pen.Bounds, IsOpen ? Ink.Primary : Ink.Light.WithAlpha(225), Surfaces.Segment);
        // A direct tab gives up 10 units on the left and 28 for the cross, which leaves 79 of 117.
        // Other names are centred with 7 free on each side.
        float room = pen.Width - (Tab.Kind == ChatKind.Direct ? 38 : 14);
        string name = SocialWidgets.Harmless(Tab.Name);
        // Each round takes off the dots of the round before, then one more letter, and adds the
        // dots again: "Mirela", "Mirel…", "Mire…". It ends once the name fits or one character is
        // left.
        var style = Letters.LabelBold;
        while (name.Length > 1 && Pen.WidthOf(name, style) > room) name = name.TrimEnd('…')[..^1] + "…";
        bool hasCross = Tab.Kind == ChatKind.Direct;
        pen.Text(name, hasCross ? 10 : pen.Width / 2, pen.Height / 2, style, IsOpen ? Ink.Light : Ink.Dark, hasCross ? 0 : 0.5f);
        if (Tab.Unread > 0) pen.Badge(pen.Width - 6, 1, Tab.Unread);
    }
}
