using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Kestrava.Game.Social.Chat;

namespace Kestrava.Game.Hud;

/// <summary>The zones for messages over the road. If several elements want the same zone, the one with the highest priority is shown.</summary>
public enum HudZone
{
    /// <summary>Top middle: traps. Drifts and jumps appear there too, but in zones of their own, because their points only count while visible.</summary>
    Skill = 0, Drift = 8, Jump = 9,
    /// <summary>Below it, above the horizon: countdown, level, unlocked items.</summary>
    News = 1,
    /// <summary>Top left: notifications, invitations, tasks of the day.</summary>
    Notice = 2,
    /// <summary>Below the balances: rewards and collected items.</summary>
    Won = 3,
    /// <summary>Left: the value of a running event, and below it the score.</summary>
    EventValue = 4, EventScore = 5,
    /// <summary>Right: the challenge of the room.</summary>
    Room = 6,
    /// <summary>Right, above the gauge: timing of a standing start.</summary>
    Timing = 7,
}

/// <summary>
/// The positions of the zones, beside whatever is open. A zone never moves when the one above it changes, unless a long text needs more than the reserved
/// space. Only the score of an event follows the value above it, because together they are one display.
/// </summary>
public sealed class HudPlaces : Component
{
    const float Gap = 8, NewsWidth = 408, SkillWidth = 320, SkillHeight = 104, NoticeHeight = 98;
    const float BesidePhone = 370; // units from the right
    const float BesideSheet = 48, BesideEntrance = 124; // to the right, while a sheet or the card of an event's entrance covers the left
    const float BelowToasts = 116; // in workshops, where toasts appear at the top
    const float BelowEntrance = 302;

    readonly Dictionary<HudZone, Area> places = [];
    Area left = null!, middle = null!, right = null!, run = null!;

    public Area this[HudZone zone] => places[zone];

    /// <summary>The columns on both sides. A screen that needs the space hides a column; the elements in it keep running.</summary>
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
        Add(left, HudZone.Notice, NoticeHeight).Object.Add<FocusFrame>(); // notices can be answered while a result is open
        run = left.Column(Gap, "Run");
        Add(run, HudZone.EventValue, 0, DrivingWidgets.SideWidth);
        Add(run, HudZone.EventScore, 0, DrivingWidgets.SideWidth);
        right = screen.Column(Gap, "Right");
        Add(right, HudZone.Won, 60);
        Add(right, HudZone.Room);
        places[HudZone.Timing] = screen.Column(name: "Timing");
    }

    Area Add(Area side, HudZone zone, float height = 0, float width = 0)
    {
        var place = places[zone] = side.Column(name: zone.ToString());
        place.Object.Add<AtLeast>(room => room.Height = height);
        if (width > 0) place.Object.Get<Column>()!.Padding = new(0, 0, DrivingWidgets.NoticeWidth - width, 0);
        return place;
    }

    /// <summary>An event's result or the tools of a workshop cover the left side. The suspension tools are on the right.</summary>
    static bool HasSheet => EventUIController.ShowsResult
        || GameBuildingEnterManager.Instance?.IsInsideBuilding == true && !CanvasElementsManager.IsSuspensionPanelVisible;

    /// <summary>On touch screens the card of an event's entrance is at the top, beside the map.</summary>
    static bool HasEntranceAbove => DrivingWidgets.ForFingers && CanvasElementsManager.Instance?.ShowsEntrance == true;

    /// <summary>
    /// The free place for notices at the upper left: beside a sheet or the chat, or below the back button. On touch screens it is below the map, and below
    /// the card of an event's entrance.
    /// </summary>
    public static (Vector2 On, float X, float Y) ForNotices
    {
        get
        {
            bool hasWayBack = PersistentMenuBackButton.IsOverRoad;
            if (HasSheet) return (At.TopLeft, ScreenWidgets.SheetWidth + Surfaces.Margin, hasWayBack ? BelowToasts : 28);
            if (ChatUIController.IsOpen) return (At.TopLeft, ChatUIController.RightEdge + 12, 28);
            if (!DrivingWidgets.ForFingers) return (At.TopLeft, Surfaces.Margin, hasWayBack ? 84 : 28);
            return (At.TopLeft, Surfaces.Margin, HasEntranceAbove ? BelowEntrance : 186);
        }
    }

    /// <summary>
    /// On touch screens the map is at the top and the pedals are at the bottom, so the sides start lower, the timing moves to the right, and a running event is
    /// displayed beside the map.
    /// </summary>
    protected override void LateFrame()
    {
        bool forFingers = DrivingWidgets.ForFingers, hasPhone = CanvasElementsManager.Instance?.phoneUIVisible == true;
        float aside = HasSheet ? BesideSheet : HasEntranceAbove ? BesideEntrance : 0;
        middle.Hang(At.Top, NewsWidth, x: aside, y: ChatUIController.IsOpen ? 20 + NoticeHeight + Gap : 20); // notices are above it
        var (on, x, y) = ForNotices;
        left.Hang(on, DrivingWidgets.NoticeWidth, x: x, y: y);
        run.Object.SetParent(forFingers && x == Surfaces.Margin ? Object : left.Object);
        run.Hang(At.TopLeft, DrivingWidgets.NoticeWidth, x: GameplayMinimapBinder.RightEdgeForFingers + 14, y: 24);
        right.Hang(At.TopRight, DrivingWidgets.SideWidth, x: Surfaces.Margin, y: forFingers ? 136 : 84);
        places[HudZone.Won].Object.SetActive(!hasPhone); // wait until the phone is closed
        var timing = places[HudZone.Timing];
        timing.Object.SetParent(forFingers && !hasPhone ? right.Object : Object);
        if (hasPhone) timing.Hang(At.BottomRight, DrivingWidgets.SideWidth, x: BesidePhone, y: 96);
        else timing.Hang(At.BottomRight, DrivingWidgets.SideWidth, x: Surfaces.Margin, y: 238);
    }

    /// <summary>Reserves a minimum height, even for an empty zone.</summary>
    sealed class AtLeast : Component, IContent
    {
        public float Height;

        public float NaturalWidth => 0;
        public float HeightAt(float width) => Height;
    }
}
