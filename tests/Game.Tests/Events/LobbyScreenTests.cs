/*
 * Checks where the keyboard focus goes when the lobby of an online race is rebuilt under the
 * player's hands. Show hands a drawing action to the Painter component and steps the loop, so the
 * view is redrawn inside a frame. A redraw replaces the buttons, which is why the tests recognise
 * them by the name of their parent object and not by reference. Display, Focus and Wording are
 * static and shared with other tests.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Tests.Events;

public sealed class LobbyScreenTests : IDisposable
{
    readonly OnlineEventLobbyView lobby;
    readonly Painter painter;

    public LobbyScreenTests()
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        var canvas = Canvas.New("lobby");
        var root = canvas.Area.Child("Panel").Fill();
        root.Object.Add<FocusPanel>();
        lobby = canvas.Object.Add<OnlineEventLobbyView>(view => view.root = root.Object);
        painter = canvas.Object.Add<Painter>();
    }

    /// <summary>
    /// Goes back to the default language, because the wording is static and a test may have
    /// switched it to German.
    /// </summary>
    public void Dispose() => Wording.Speak(null);

    /// <summary>The lobby is redrawn after each raise and each new driver.</summary>
    [Theory]
    [InlineData("en")]
    [InlineData("de")] // where one of the sentences beside "Raise" takes a line more
    public void Focus_stays_on_the_same_button_when_the_lobby_is_redrawn(string language)
    {
        Wording.Speak(language == "en" ? null : Words.In(language));
        Show(drivers: 1, canRaise: true);
        var buttons = new List<Button>();
        lobby.ToggleRoot.FindInChildren(buttons);
        var raise = buttons.Single(static button => button.Object.Parent!.Name == "Prize");
        Focus.Set(raise);
        GameLoop.Step(0.01f);
        foreach (var (drivers, canRaise) in new[] { (1, false), (2, false), (2, true) })
        {
            Show(drivers, canRaise);
            // Proves that the button really was replaced; otherwise the focus would have stayed
            // without any work by the lobby.
            Assert.NotSame(raise, Focus.Current);
            Assert.Equal("Prize", Focus.Current!.Object.Parent!.Name);
            // The focus has to stay on the raise button even while it cannot be pressed.
            Assert.Equal(canRaise, Focus.Current.IsInteractable);
        }

        Focus.Set(lobby.ToggleRoot.FindInChildren<Button>()); // the invitation, which moves on
        GameLoop.Step(0.01f);
        // Stops at 7 of 8 drivers, so there is still a place to invite someone to.
        for (int drivers = 3; drivers < 8; drivers++)
        {
            Show(drivers, canRaise: true);
            Assert.Equal("Drivers", Focus.Current!.Object.Parent!.Name);
        }
    }

    /// <summary>Impatient drivers go on pressing Enter when the last place has been taken.</summary>
    [Fact]
    public void Inviting_again_and_again_does_not_raise_the_stake_when_the_lobby_is_full()
    {
        var pressed = new List<RacePress>();
        lobby.Pressed += pressed.Add;
        Show(drivers: 7, canRaise: true);
        GameLoop.Step(1);
        for (int i = 0; i < 6; i++)
        {
            // From here on the lobby is full. The three presses left in the loop follow each other
            // after about 0.4 s and must do nothing; the one after a pause of 0.7 s counts again.
            if (i == 3) Show(drivers: 8, canRaise: true);
            Enter();
            GameLoop.Step(0.4f);
        }
        Assert.Equal([RacePress.InviteAll, RacePress.InviteAll, RacePress.InviteAll], pressed);
        GameLoop.Step(0.3f);
        Enter();
        Assert.Equal(RacePress.Raise, pressed[^1]);

        static void Enter()
        {
            // Press and release are reported in separate frames, so that the game sees both.
            foreach (bool isDown in (bool[])[true, false])
            {
                Devices.ReportKey(Key.Enter, isDown);
                GameLoop.Step(0.01f);
            }
        }
    }

    void Show(int drivers, bool canRaise)
    {
        var racers = Enumerable.Range(0, drivers).Select(static i => new Racer($"Driver {i}", null, 0, default, 1000, true, i == 0, i == 0));
        // Nothing is drawn by this assignment itself; the painter runs it during the steps below.
        painter.Draws = () => lobby.Show(new(Icons.Cash, "Race", true, "Course", [.. racers], 8, 1000, 250, canRaise, []));
        for (int i = 0; i < 3; i++) GameLoop.Step(0.01f);
    }

    /// <summary>Draws in the middle of a frame, as the game does.</summary>
    sealed class Painter : Component
    {
        public Action? Draws;

        protected override void Frame()
        {
            Draws?.Invoke();
            // Cleared after use, so one call of Show draws once although it steps three frames.
            Draws = null;
        }
    }
}
