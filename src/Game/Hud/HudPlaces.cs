using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Hud;

/// <summary>Where things come up over the road. Of those that want the same zone, only the strongest shows.</summary>
public enum HudZone
{
    /// <summary>Top middle: traps. Drifts and jumps stand there too, but give way to nobody: their points count while they are seen.</summary>
    Skill = 0, Drift = 8, Jump = 9,
    /// <summary>Below it, above the horizon: countdown, level, unlocked items.</summary>
    News = 1,
    /// <summary>Top left: notifications, invitations, tasks of the day.</summary>
    Notice = 2,
    /// <summary>Below the balances: what was won, and what was found.</summary>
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
    const float Gap = 8, NewsWidth = 408, SkillWidth = 320, SkillHeight = 104, NoticeHeight = 98;
    const float BesidePhone = 370; // from the right
    const float BesideSheet = 48; // to the right, while a sheet covers the left
    const float BelowToasts = 116; // in a workshop, where they come up at the top

    readonly Dictionary<HudZone, Area> places = [];
    Area left = null!, middle = null!, right = null!;

    public Area this[HudZone zone] => places[zone];

    /// <summary>The sides. Whatever else needs one hides it meanwhile; what stands there goes on.</summary>
    public Area Left => left;
    public Area Right => right;

    public static HudPlaces Of(Area screen) =>
        screen.Object.Get<HudPlaces>() is HudPlaces old ? old : screen.Object.Add<HudPlaces>(places => places.AddTo(screen));

    void AddTo(Area screen)
    {
        middle = screen.Column(Gap, "Middle");
        Add(middle, HudZone.Skill, SkillHeight).Object.Get<Column>()!.Padding = new((NewsWidth - SkillWidth) / 2, 0);
        places[HudZone.Drift] = places[HudZone.Jump] = places[HudZone.Skill];
        Add(middle, HudZone.News);
        left = screen.Column(Gap, "Left");
        Add(left, HudZone.Notice, NoticeHeight).Object.Add<FocusFrame>(); // who reads a result can answer too
        Add(left, HudZone.EventValue, 108, DrivingWidgets.SideWidth);
        Add(left, HudZone.EventScore, 0, DrivingWidgets.SideWidth);
        right = screen.Column(Gap, "Right");
        Add(right, HudZone.Won, 60);
        Add(right, HudZone.Room);
        places[HudZone.Timing] = screen.Column(name: "Timing");
        Arrange(DrivingWidgets.ForFingers);
    }

    Area Add(Area side, HudZone zone, float height = 0, float width = 0)
    {
        var place = places[zone] = side.Column(name: zone.ToString());
        place.Object.Add<AtLeast>(room => room.Height = height);
        if (width > 0) place.Object.Get<Column>()!.Padding = new(0, 0, DrivingWidgets.NoticeWidth - width, 0);
        return place;
    }

    /// <summary>Fingers have the map above and the pedals below, so the sides begin lower and the timing joins them.</summary>
    /// <param name="hasWayBack">a button stands in the corner</param>
    /// <param name="hasSheet">a sheet covers the left, and notices stand beside it</param>
    /// <param name="hasPhone">the phone covers the right, and from there the timing is switched on</param>
    /// <param name="hasChat">the chat covers the left, and notices stand beside it</param>
    public void Arrange(bool forFingers, bool hasWayBack = false, bool hasSheet = false, bool hasPhone = false, bool hasChat = false)
    {
        middle.Hang(At.Top, NewsWidth, x: hasSheet ? BesideSheet : 0, y: hasChat ? 20 + NoticeHeight + Gap : 20);
        float top = forFingers ? 186 : hasWayBack ? 84 : 28;
        if (hasSheet) left.Hang(At.TopLeft, DrivingWidgets.NoticeWidth, x: ScreenWidgets.SheetWidth + Surfaces.Margin, y: hasWayBack ? BelowToasts : 28);
        else left.Hang(At.TopLeft, DrivingWidgets.NoticeWidth, x: Surfaces.Margin, y: top);
        right.Hang(At.TopRight, DrivingWidgets.SideWidth, x: Surfaces.Margin, y: forFingers ? 136 : 84);
        places[HudZone.Won].Object.SetActive(!hasPhone); // it waits until it can be seen
        var timing = places[HudZone.Timing];
        timing.Object.SetParent(forFingers && !hasPhone ? right.Object : Object);
        if (hasPhone) timing.Hang(At.BottomRight, DrivingWidgets.SideWidth, x: BesidePhone, y: 96);
        else timing.Hang(At.BottomRight, DrivingWidgets.SideWidth, x: Surfaces.Margin, y: 238);
    }

    /// <summary>Room that stays while nothing is there.</summary>
    sealed class AtLeast : Component, IContent
    {
        public float Height;

        public float NaturalWidth => 0;
        public float HeightAt(float width) => Height;
    }
}
