/*
 * Turns taps, the crosshair and the Navigate button into calls on PlayerRouteNavigation, and
 * copies the resulting route to the large map and the small one. _selecting decides whether a
 * chosen place is accepted; a found road ends it, while a failed try leaves it on. Frame polls the
 * navigation and redraws when the route's version, its existence or enough of the distance has
 * changed. RefreshLine stores the values that Frame compares with next time, and RefreshButton
 * derives the button and the texts from the current state, so it is called after each change of
 * that state.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Navigation;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.Settings;
using Kestrava.Game.World;

namespace Kestrava.Game.Hud.Map;

/// <summary>Lets the player pick a destination on the large map, and draws the route on both maps.</summary>
public sealed class MinimapNavigationAdapter : Component
{
    /// <summary>
    /// Both the size of the buffer and the test for success: RefreshLine draws a line only if
    /// exactly this many points were copied.
    /// </summary>
    const int RoutePointCount = 128;
    const float ProgressRefreshDistance = 20; // metres

    [Needed] public MinimapRuntime runtime = null!;
    [Needed] public ExpandedMinimapView _expandedView = null!;
    [Needed] public IslandMap hudMap = null!;
    [Needed] public MapAim aim = null!;
    [Needed] public Button _navigateButton = null!;
    [Needed] public Text title = null!, says = null!;

    readonly Vector3[] _points = new Vector3[RoutePointCount];
    bool _selecting, _lastHasRoute;
    /// <summary>
    /// Whether the hint was last written for the crosshair. FollowHands compares it with IsByCross,
    /// so the texts are rewritten only when the two differ.
    /// </summary>
    bool saysCross;
    int _lastRouteVersion = int.MinValue;
    /// <summary>
    /// The distance at the last refresh while following, and 0 without a route. It is also the
    /// distance shown while the route is not being followed.
    /// </summary>
    float _lastRemainingDistance;

    static PlayerRouteNavigation? Navigation => PlayerRouteNavigation.Instance;
    static RouteFollower? Follower => Navigation != null ? Navigation.Follower : null;
    static int RouteVersion => Navigation != null ? Navigation.RouteVersion : -1;

    static bool HasRoute => Follower is { HasRoute: true };
    static bool CanNavigate => Follower is not null;

    /// <summary>
    /// The two refreshes at the end catch up with a route that changed while this component was
    /// disabled.
    /// </summary>
    protected override void Enabled()
    {
        _expandedView.MapClicked += HandleMapClicked;
        aim.Chosen += HandleAimed;
        aim.GivenUp += DisarmSelecting;
        runtime.Opened += RefreshButton;
        runtime.Closed += DisarmSelecting;
        _navigateButton.Clicked += ToggleNavigation;
        RefreshLine();
        RefreshButton();
    }

    /// <summary>
    /// Has to mirror Enabled. A handler left behind would run twice after the next Enabled, and a
    /// doubled ToggleNavigation would start picking and cancel it with the same press.
    /// </summary>
    protected override void Disabled()
    {
        _expandedView.MapClicked -= HandleMapClicked;
        aim.Chosen -= HandleAimed;
        aim.GivenUp -= DisarmSelecting;
        runtime.Opened -= RefreshButton;
        runtime.Closed -= DisarmSelecting;
        _navigateButton.Clicked -= ToggleNavigation;
    }

    // ---- picking

    /// <summary>Makes the next tap on the map set the destination. Pressed again, it cancels the selection or the route.</summary>
    public void ToggleNavigation()
    {
        if (!CanNavigate) return;
        if (_selecting || HasRoute)
        {
            Navigation!.Clear();
            _selecting = false;
            aim.LetGo(isMeant: false);
            RefreshLine();
        }
        else
        {
            _selecting = true;
            // Only keys or a pad need the crosshair; with the mouse the player taps the map
            // directly.
            if (Focus.IsShown) aim.Take();
        }
        RefreshButton();
    }

    void HandleAimed(Vector2 place)
    {
        _selecting = CanNavigate; // aiming with the crosshair also counts as picking a destination
        HandleMapClicked(place);
        // Picking is over if a road was found or navigation is unavailable, so the focus returns
        // to the button. Otherwise the crosshair is taken again for another try.
        if (!_selecting) Focus.Set(_navigateButton);
        else
        {
            aim.Take();
            saysCross = IsByCross; // keeps the message about the missing road on screen
        }
    }

    /// <summary>If no road leads there, the player can tap again.</summary>
    void HandleMapClicked(Vector2 place)
    {
        if (!_selecting || !CanNavigate) return;
        // A pin under the tap wins over the bare place, and its own position and height are used.
        // Without one, the flat place becomes a world position with its Y as Z, so (3000, 2000)
        // turns into (3000, 0, 2000), and is then converted to local coordinates.
        bool isFound = runtime.expandedRenderer.FindPinAt(place) is { } pin
            ? Navigation!.SetDestination(new RoutePointQuery(pin.At.X, pin.At.Y, pin.Height))
            : Navigation!.SetDestinationFromLocalXZ(WorldOriginManager.LocalFromWorld(new(place.X, 0, place.Y)));
        _selecting = !isFound;
        if (isFound) aim.LetGo(isMeant: false); // the player may have started with keys and then used the mouse
        RefreshLine();
        RefreshButton();
        // Has to come after RefreshButton, which writes the same text.
        if (!isFound) says.Content = "No road leads there. Try another place.";
    }

    /// <summary>
    /// Ends only the picking; a route that is already set stays. The focus moves only if the
    /// crosshair has it, so closing the map does not take it from something else.
    /// </summary>
    void DisarmSelecting()
    {
        _selecting = false;
        if (Focus.Current == aim) Focus.Set(_navigateButton);
        RefreshButton();
    }

    // ---- the line

    protected override void Frame()
    {
        FollowHands();
        bool hasRoute = HasRoute;
        // When a route ends, a picking that was still on ends with it.
        if (_lastHasRoute && !hasRoute) _selecting = false;
        bool isFollowing = hasRoute && Navigation!.Status.IsFollowing;
        // While the route is not being followed, the distance is compared with itself, so only a
        // new version or a gained or lost route causes a refresh.
        float distance = isFollowing ? Navigation!.RemainingDistance : _lastRemainingDistance;
        if (!ShouldRefreshLine(RouteVersion, _lastRouteVersion, hasRoute, _lastHasRoute, distance, _lastRemainingDistance, isFollowing)) return;
        RefreshLine();
        RefreshButton();
    }

    bool IsByCross => aim.IsHeld && Focus.IsShown;

    /// <summary>Switches between crosshair and pointer when the player changes from mouse to keys or pad, or back.</summary>
    void FollowHands()
    {
        if (_selecting && Focus.IsShown && !aim.IsHeld) aim.Take();
        else if (_selecting && !Focus.IsShown && aim.IsHeld)
        {
            aim.LetGo(isMeant: false); // the mouse takes over
            // Set again after LetGo, so picking goes on even if letting go raises GivenUp, which
            // would run DisarmSelecting.
            _selecting = true;
            RefreshButton();
        }
        else if (IsByCross != saysCross) RefreshButton();
    }

    /// <summary>
    /// A change of version or of having a route always counts; distance counts only if progress is
    /// allowed. With 1000 m at the last refresh, 985 m changes nothing and 980 m redraws.
    /// </summary>
    public static bool ShouldRefreshLine(
        int routeVersion, int lastRouteVersion, bool hasRoute, bool lastHasRoute,
        float remainingDistance, float lastRemainingDistance, bool allowProgressRefresh) =>
        routeVersion != lastRouteVersion || hasRoute != lastHasRoute
        || allowProgressRefresh && MathF.Abs(remainingDistance - lastRemainingDistance) >= ProgressRefreshDistance;

    void RefreshLine()
    {
        (_lastHasRoute, _lastRouteVersion) = (HasRoute, RouteVersion);
        if (!_lastHasRoute)
        {
            _lastRemainingDistance = 0;
            ShowLine([]);
            return;
        }
        var follower = Follower!;
        if (Navigation!.Status.IsFollowing) _lastRemainingDistance = Navigation.RemainingDistance;
        // With fewer points the previous line stays. ConvertAll makes a new array, so reusing
        // _points later does not alter the line on the maps.
        if (follower.CopyPresentationPolyline(_points) == RoutePointCount) ShowLine(Array.ConvertAll(_points, MapPlaces.Flat));
    }

    /// <summary>
    /// Both maps get the same array, and its last point is the destination. An empty line clears
    /// both route and destination.
    /// </summary>
    void ShowLine(Vector2[] line)
    {
        hudMap.Route = runtime.expandedRenderer.Route = line;
        runtime.expandedRenderer.Destination = hudMap.Destination = line.Length > 0 ? line[^1] : null;
    }

    void RefreshButton()
    {
        bool isArmed = _selecting || HasRoute;
        saysCross = IsByCross;
        _navigateButton.Object.Parent!.SetActive(CanNavigate); // events have a route of their own
        _navigateButton.IsFirst = !isArmed; // so that the first key press does not cancel the route
        var look = _navigateButton.Get<ButtonLook>()!;
        (look.Label, look.Icon, look.Kind) = isArmed ? ("Cancel", Icons.Close, ButtonKind.Quiet) : ("Navigate", Icons.Pin, ButtonKind.Main);
        // Runs only on refreshes, so while driving the shown distance moves in steps of about 20
        // m.
        float left = HasRoute && Navigation!.Status.IsFollowing ? Navigation.RemainingDistance : _lastRemainingDistance;
        (title.Content, says.Content) = HasRoute ? ("On the way", UnitSettingsUtility.FormatDistance(left))
            : _selecting ? ("Where to?", saysCross ? "Move the map until the place lies under the cross." : "Tap a place on the map.")
            : ("Pick a destination", "Press Navigate, then choose a destination.");
    }
}
