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

/// <summary>Widgets shared by friends, chat and player lists.</summary>
public static class SocialWidgets
{
    // icons that only the social screens use
    public static readonly Icon Mute = new("M3 9.2h3.4L11 5.4v13.2L6.4 14.8H3z", "M15 9.4l5.6 5.6M20.6 9.4L15 15");
    public static readonly Icon Send = new("M3.2 4.2L21 12 3.2 19.8l2.2-6.2L13 12 5.4 10.4z", "");
    public static readonly Icon FriendRemove = new("",
        "M5.6 7.6a3.9 3.9 0 1 0 7.8 0 3.9 3.9 0 1 0-7.8 0z M2.6 20.2c0-4 2.8-6.2 6.9-6.2s6.9 2.2 6.9 6.2M16.6 8.6h5");

    /// <summary>Tabs with a counter of new items.</summary>
    public static Choice CountedTabs(this Area parent, int open, params (string Name, int New)[] tabs)
    {
        var choice = parent.Tabs(open, [.. tabs.Select(tab => tab.Name)]);
        var badges = choice.Area.Child<TabBadges>("New", badges => (badges.Tabs, badges.New) = (choice, [.. tabs.Select(tab => tab.New)]));
        badges.Area.Fill();
        return choice;
    }

    /// <summary>
    /// The placeholder for an empty list of the server's. While the server cannot be reached it says so instead, since the list may not be empty.
    /// </summary>
    /// <param name="help">controls for filling the list, hidden while the server cannot be reached</param>
    /// <param name="isAsked">
    /// the list is only fetched on request, for which a login is enough; others are kept current by notifications, which stop while the account is in use on
    /// another device
    /// </param>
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
                    ? "You are driving alone. \"Drive\" in the main menu looks for other players again." : NetworkCoordinationBus.WhySilent;
            if (Help != null) Help.Object.SetActive(isReached && hasCome);
        }
    }

    /// <summary>Asks before removing a friend, since the button is right next to the one that joins them.</summary>
    /// <param name="place">ignores clicks until the server has answered</param>
    public static void AskToRemove(this SceneObject place, string friendId, string? name) =>
        ConfirmationDialog.Show($"Remove {name} from your friends?", "Remove", "Cancel", isSure =>
        {
            if (isSure && FriendManager.Instance != null) _ = place.ShieldWhile(FriendManager.Instance.RemoveFriend(friendId));
        }, isLoss: true);

    /// <summary>A small text button for a list row.</summary>
    public static Button RowButton(this Area row, string label, ButtonKind kind = ButtonKind.Quiet, Icon? icon = null)
    {
        var button = row.Button(label, icon, kind);
        button.Area.SizeDelta = new(0, 36);
        return button;
    }
}

/// <summary>Green: in a room that can be joined. Lime: online. Grey: offline.</summary>
public sealed class PresenceLight : Graphic
{
    public Presence Presence;

    protected override void Draw(Pen pen)
    {
        float middle = pen.Height / 2;
        var color = Presence switch { Presence.Joinable => Ink.Success, Presence.Online => Ink.Accent, _ => ColorSheet.Instance.disabled };
        pen.Disc(middle, middle, middle, new(0xFF1B2036));
        pen.Disc(middle, middle, middle - 3, color);
        if (Presence != Presence.Joinable) pen.Disc(middle, middle, middle - 5.2f, new(0xFF1B2036)); // a ring, for colour-blind players
        if (Presence == Presence.Offline) pen.Arc(middle, middle, middle - 4, 0, 360, Ink.Light.WithAlpha(90), 2);
    }
}

/// <summary>Draws the counters of new items above a row of tabs.</summary>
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
