using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Hud.Map;

/// <summary>The small round map around the player, with their heading at the top. Pressing it opens the large map.</summary>
public sealed class GameplayMinimapBinder : Component
{
    const float Size = 188, SizeForFingers = 150, Ahead = 90; // units, units, metres
    public const float RightEdgeForFingers = Surfaces.Margin + SizeForFingers;
    const float DistanceEvery = 1; // second
    const float WalkersZoom = 0.5f, DriversZoom = 0.34f, FastZoom = 0.2f, FastSpeed = 55; // units a metre; m/s

    [Needed] public IslandMap minimapRenderer = null!;
    [Needed] public MapRing ring = null!;

    double nextDistance;

    public static GameplayMinimapBinder New(Area screen)
    {
        _ = IslandChart.Prepare(); // started early, while the loading screen is still up
        var round = screen.Pressable("Minimap", PressGround.None, 0);
        round.Get<PressLook>()!.Radius = Size / 2; // the pointer often rests here after a result
        var map = round.Area.Child<IslandMap>("Map");
        (map.Area.IgnoresLayout, map.IsRound, map.PinSize) = (true, true, 22);
        map.Area.Fill();
        var ring = round.Area.Child<MapRing>("Ring");
        ring.Area.IgnoresLayout = true;
        ring.Area.Fill();
        round.Area.Cap(RoadKeys.Map, rests: true);
        round.Clicked += static () => CanvasElementsManager.Instance!.OpenMinimap();
        return round.Object.Add<GameplayMinimapBinder>(binder => (binder.minimapRenderer, binder.ring) = (map, ring));
    }

    /// <summary>On touch screens the map is at the top, because the steering controls take the lower corner.</summary>
    public void Arrange(bool forFingers)
    {
        var area = Area.Of(this);
        if (forFingers) area.Hang(At.TopLeft, SizeForFingers, SizeForFingers, Surfaces.Margin, 24);
        else area.Hang(At.BottomLeft, Size, Size, Surfaces.Margin, 34);
    }

    protected override void Frame()
    {
        if (MinimapRuntime.FindPlayer() is not var (place, heading)) return;
        var (sin, cos) = MathF.SinCos(heading * MathF.PI / 180);
        (minimapRenderer.You, minimapRenderer.Heading, minimapRenderer.Up, ring.Up) = (place, heading, heading, heading);
        minimapRenderer.Centre = place + new Vector2(sin, cos) * Ahead * DriversZoom / minimapRenderer.Zoom;
        FollowSpeed();
        MapPlaces.Show(minimapRenderer.Pins);
        if (Clock.UnscaledTime < nextDistance) return;
        nextDistance = Clock.UnscaledTime + DistanceEvery;
        ring.Distance = PlayerRouteNavigation.Instance is { Follower.HasRoute: true } host ? UnitSettingsUtility.FormatDistance(host.RemainingDistance) : "";
    }

    /// <summary>Shows a larger area at higher speeds.</summary>
    void FollowSpeed()
    {
        var body = Foundation.References.CurrentVehicle.CarRigidbody;
        float wanted = body == null ? WalkersZoom : DriversZoom + (FastZoom - DriversZoom) * MathF.Min(1, body.Velocity.Length() / FastSpeed);
        minimapRenderer.Zoom += (wanted - minimapRenderer.Zoom) * MathF.Min(1, Clock.FrameTime);
    }
}
