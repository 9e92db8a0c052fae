using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Sessions;
using Kestrava.Game.Social.Friends;

namespace Kestrava.Game.Social;

public enum Presence { Unknown, Offline, Online, Joinable }

/// <summary>What friends, chat and lists of players have in common.</summary>
public static class SocialWidgets
{
    // to join the other icons
    public static readonly Icon Mute = new("M3 9.2h3.4L11 5.4v13.2L6.4 14.8H3z", "M15 9.4l5.6 5.6M20.6 9.4L15 15");
    public static readonly Icon Send = new("M3.2 4.2L21 12 3.2 19.8l2.2-6.2L13 12 5.4 10.4z", "");
    public static readonly Icon FriendRemove = new("",
        "M5.6 7.6a3.9 3.9 0 1 0 7.8 0 3.9 3.9 0 1 0-7.8 0z M2.6 20.2c0-4 2.8-6.2 6.9-6.2s6.9 2.2 6.9 6.2M16.6 8.6h5");

    /// <summary>Tabs that say how much is new behind them.</summary>
    public static Choice CountedTabs(this Area parent, int open, params (string Name, int New)[] tabs)
    {
        var choice = parent.Tabs(open, [.. tabs.Select(tab => tab.Name)]);
        var badges = choice.Area.Child<TabBadges>("New", badges => (badges.Tabs, badges.New) = (choice, [.. tabs.Select(tab => tab.New)]));
        badges.Area.Fill();
        return choice;
    }

    /// <summary>What stands where a list of the server's is empty. Without the server nobody knows whether it is.</summary>
    /// <param name="help">what the player can do about it with the server's help</param>
    /// <param name="isAsked">it comes as an answer, not as news, which go to another device while the account plays there</param>
    /// <param name="hasCome">whether the list has arrived at all</param>
    public static void NothingFromServer(this Area parent, Icon icon, string text, Area? help = null, bool isAsked = false, Func<bool>? hasCome = null)
    {
        var nothing = parent.Nothing(icon, text);
        if (help != null) nothing.Object.SiblingIndex = help.Object.SiblingIndex;
        nothing.Object.Add<ServerWords>(words =>
            (words.Shown, words.Known, words.Help, words.IsAsked, words.HasCome) = (nothing.Object.FindInChildren<Text>()!, text, help, isAsked, hasCome));
    }

    sealed class ServerWords : Component
    {
        [Needed] public Text Shown = null!;
        public string Known = "";
        public Area? Help;
        public bool IsAsked;
        public Func<bool>? HasCome;

        protected override void Enabled() => Frame();

        protected override void Frame()
        {
            bool isReached = IsAsked ? APIManager.IsLoggedIn : APIManager.ShouldRunBackgroundOnlineTasks;
            bool hasCome = HasCome?.Invoke() != false;
            Shown.Content = isReached ? hasCome ? Known : "Connecting"
                : APIManager.IsLoggedIn && NetworkConnectionManager.Instance?.IsSingleplayer == true
                    ? "You drive alone. \"Drive\" in the main menu looks for the others again." : NetworkCoordinationBus.WhySilent;
            if (Help != null) Help.Object.SetActive(isReached && hasCome);
        }
    }

    /// <summary>The way out of a friendship stands beside the way to the friend, so it asks first.</summary>
    /// <param name="place">what the pointer is kept off while the server answers</param>
    public static void AskToRemove(this SceneObject place, string friendId, string? name) =>
        ConfirmationDialog.Show($"Remove {name} from your friends?", "Remove", "Cancel", isSure =>
        {
            if (isSure && FriendManager.Instance != null) _ = place.ShieldWhile(FriendManager.Instance.RemoveFriend(friendId));
        });

    /// <summary>A small button with a word in a row of a list.</summary>
    public static Button RowButton(this Area row, string label, ButtonKind kind = ButtonKind.Quiet, Icon? icon = null)
    {
        var button = row.Button(label, icon, kind);
        button.Area.SizeDelta = new(0, 36);
        return button;
    }
}

/// <summary>Green: one can go there. Lime: in the game. Grey: away.</summary>
public sealed class PresenceLight : Graphic
{
    public Presence Presence;

    protected override void Draw(Pen pen)
    {
        float middle = pen.Height / 2;
        var color = Presence switch { Presence.Joinable => Ink.Success, Presence.Online => Ink.Accent, _ => ColorSheet.Instance.disabled };
        pen.Disc(middle, middle, middle, new(0xFF1B2036));
        pen.Disc(middle, middle, middle - 3, color);
        if (Presence != Presence.Joinable) pen.Disc(middle, middle, middle - 5.2f, new(0xFF1B2036)); // a ring, for who can't tell the colours
        if (Presence == Presence.Offline) pen.Arc(middle, middle, middle - 4, 0, 360, Ink.Light.WithAlpha(90), 2);
    }
}

/// <summary>Stands over a row of tabs and counts.</summary>
public sealed class TabBadges : Graphic
{
    const float Gap = 28; // between tabs

    [Needed] public Choice Tabs = null!;
    public int[] New = [];

    protected override void Draw(Pen pen)
    {
        float x = 0;
        for (int i = 0; i < New.Length; i++)
        {
            x += Pen.WidthOf(Tabs.Options[i], Letters.BodyBold);
            if (New[i] > 0) pen.Badge(x + 10, pen.Height / 2 - 9, New[i]);
            x += Gap;
        }
    }
}
