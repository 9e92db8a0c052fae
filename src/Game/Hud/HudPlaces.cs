using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Hud;

/// <summary>Where things come up over the road. Of those that want the same place, only the strongest shows.</summary>
public enum HudZone
{
    /// <summary>Top middle: traps, jumps, drifts.</summary>
    Skill = 0,
    /// <summary>Below it, above the horizon: countdown, level, unlocked items.</summary>
    News = 1,
    /// <summary>Top left: notifications, invitations, tasks of the day.</summary>
    Notice = 2,
    /// <summary>Below the balances: what was won or found.</summary>
    Won = 3,
    /// <summary>Left: the value of a running event, and below it the score.</summary>
    EventValue = 4, EventScore = 5,
    /// <summary>Right: the challenge of the room.</summary>
    Room = 6,
    /// <summary>Right, above the gauge: timing of a standing start.</summary>
    Timing = 7,
}

/// <summary>
/// The places over the road. What stands below another never moves, unless a long text needs more room than its place has.
/// </summary>
public sealed class HudPlaces : Component
{
    const float Gap = 8;

    readonly Dictionary<HudZone, Area> places = [];

    public Area this[HudZone zone] => places[zone];

    public static HudPlaces Of(Area screen) =>
        screen.Object.Get<HudPlaces>() is HudPlaces old ? old : screen.Object.Add<HudPlaces>(places => places.AddTo(screen));

    void AddTo(Area screen)
    {
        bool touch = DrivingWidgets.ForFingers;
        places[HudZone.Skill] = screen.Column().Hang(At.Top, 320, y: 20);
        places[HudZone.News] = screen.Column().Hang(At.Top, 408, y: 132);
        var left = screen.Column(Gap, "Left").Hang(At.TopLeft, DrivingWidgets.NoticeWidth, x: Surfaces.Margin, y: touch ? 186 : 28);
        Add(left, HudZone.Notice, 98);
        Add(left, HudZone.EventValue, 108, DrivingWidgets.SideWidth);
        Add(left, HudZone.EventScore, 0, DrivingWidgets.SideWidth);
        var right = screen.Column(Gap, "Right").Hang(At.TopRight, DrivingWidgets.SideWidth, x: Surfaces.Margin, y: touch ? 136 : 84);
        Add(right, HudZone.Won, 60);
        Add(right, HudZone.Room, 0);
        places[HudZone.Timing] = touch ? places[HudZone.Room]
            : screen.Column().Hang(At.BottomRight, DrivingWidgets.SideWidth, x: Surfaces.Margin, y: 238);
    }

    void Add(Area side, HudZone zone, float height, float width = 0)
    {
        var place = places[zone] = side.Column(name: zone.ToString());
        place.Object.Add<AtLeast>(room => room.Height = height);
        if (width > 0) place.Object.Get<Column>()!.Padding = new(0, 0, side.SizeDelta.X - width, 0);
    }

    /// <summary>Room that stays while nothing is there.</summary>
    sealed class AtLeast : Component, IContent
    {
        public float Height;

        public float NaturalWidth => 0;
        public float HeightAt(float width) => Height;
    }
}
