/*
 * Shows the play menu in a view of the caller's choice. Show returns a builder that adds the
 * region manager, the screen and this component. The view opens in Started, through the
 * PlayPanelManager fetched there.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Menus.Play;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>The views of the play menu, with rooms as a busy evening has them.</summary>
sealed class PlayPages : Component
{
    static readonly SessionInfo[] rooms =
    [
        .. new[] { ("TurboArena417", 6), ("Night drivers Port Corvessa", 7), ("SpeedCircuit202", 3), ("Drift only, Eagle Stairs", 8), ("FastRoom880", 1), ("RoadTrack639", 5) }
            .Select(room => new SessionInfo(room.Item1, room.Item2, 8, new("en", 0))),
    ];

    Action<PlayPanelManager> open = null!;

    public static Action<Area> Show(Action<PlayPanelManager> open) => screen =>
    {
        screen.Object.Add<LanguageRegionManager>();
        PlayScreen.New(screen);
        screen.Object.Add<PlayPages>(page => page.open = open);
    };

    /// <summary>
    /// Opens the join view and then hands over the fixed rooms; "Play no room" leaves out that
    /// second step.
    /// </summary>
    public static void Join(PlayPanelManager play)
    {
        play.ShowJoinRoomView();
        play.TakeRooms(rooms);
    }

    protected override void Started() => open(Get<PlayPanelManager>()!);
}
