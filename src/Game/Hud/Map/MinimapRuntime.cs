using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Hud.Map;

/// <summary>The large map of the island, opened over the road. The view stays within the land at every zoom.</summary>
public sealed class MinimapRuntime : Component
{
    [Needed] public SceneObject minimapUIRoot = null!;
    [Needed] public IslandMap expandedRenderer = null!;

    public Vector2 trueWorldMinXZ = new(1792, 1536), trueWorldMaxXZ = new(6912, 5120);
    public bool recenterOnOpen = true;

    // half the height of the visible area, in metres
    public float openedFieldOfView = 500, minFieldOfView = 300, maxFieldOfView = 1800;

    /// <summary>The place that the player looks at. Near the coast it may be off-centre, because the view stays within the land.</summary>
    public Vector2 Wanted { get; private set; }

    public bool IsOpen { get; private set; }

    public event Action? Opened, Closed;

    public float FieldOfView => expandedRenderer.Area.Height / 2 / expandedRenderer.Zoom;

    /// <summary>The player's position and their heading in degrees; 0 is north.</summary>
    public static (Vector2 Place, float Heading)? FindPlayer()
    {
        var car = References.CurrentVehicle.VehicleManager;
        var player = CharacterManager.LocalInstance;
        if (car == null && player == null) return null;
        var at = car != null ? car.Transform : player!.Transform;
        return (MapPlaces.Flat(WorldOriginManager.WorldFromLocal(at.Position)), MapPlaces.HeadingOf(at));
    }

    public void Open()
    {
        if (IsOpen) return;
        minimapUIRoot.SetActive(true);
        IsOpen = true;
        SetFieldOfView(openedFieldOfView);
        if (recenterOnOpen) RecenterOnPlayer();
        Opened?.Invoke();
    }

    public void Close()
    {
        if (!IsOpen) return;
        IsOpen = false;
        Closed?.Invoke();
        minimapUIRoot.SetActive(false);
    }

    protected override void Frame()
    {
        if (!IsOpen) return;
        SetFieldOfView(FieldOfView); // keeps the view within the land after the window is resized
        if (FindPlayer() is var (place, heading)) (expandedRenderer.You, expandedRenderer.Heading) = (place, heading);
        if (Focus.Reaches(minimapUIRoot) && (Devices.WasPressed(Key.Q) || Devices.WasPressed(PadButton.LeftStick)))
            CanvasElementsManager.Instance!.CloseMinimap();
    }

    public void RecenterOnPlayer()
    {
        if (FindPlayer() is var (place, _)) LookAt(place);
    }

    public void SetFieldOfView(float fieldOfView)
    {
        float lower = MathF.Max(1, MathF.Min(minFieldOfView, maxFieldOfView));
        float upper = MathF.Min(MathF.Max(1, MathF.Max(minFieldOfView, maxFieldOfView)), GetMaxFieldOfViewForBounds());
        float height = MathF.Max(1, expandedRenderer.Area.Height);
        expandedRenderer.Zoom = height / 2 / MathF.Min(MathF.Max(fieldOfView, lower), upper);
        LookAt(Wanted);
    }

    public void PanByWorldDelta(float worldDeltaX, float worldDeltaZ) =>
        LookAt(ClampToPanBounds(expandedRenderer.Centre + new Vector2(worldDeltaX, worldDeltaZ)));

    public void LookAt(Vector2 place)
    {
        Wanted = Vector2.Clamp(place, trueWorldMinXZ, trueWorldMaxXZ);
        expandedRenderer.Centre = ClampToPanBounds(Wanted);
    }

    /// <summary>The largest field of view that stays within the land.</summary>
    float GetMaxFieldOfViewForBounds()
    {
        var land = Vector2.Abs(trueWorldMaxXZ - trueWorldMinXZ);
        return MathF.Max(1, MathF.Min(land.Y / 2, land.X / 2 / MathF.Max(Aspect, 0.01f)));
    }

    float Aspect => expandedRenderer.Area.Height > 0 ? expandedRenderer.Area.Width / expandedRenderer.Area.Height : 1;

    Vector2 ClampToPanBounds(Vector2 position)
    {
        Vector2 low = Vector2.Min(trueWorldMinXZ, trueWorldMaxXZ), high = Vector2.Max(trueWorldMinXZ, trueWorldMaxXZ);
        var half = expandedRenderer.Area.Size / 2 / expandedRenderer.Zoom;
        return new(ClampCenterAxis(position.X, low.X + half.X, high.X - half.X), ClampCenterAxis(position.Y, low.Y + half.Y, high.Y - half.Y));
    }

    /// <summary>Centres the view if it is larger than the land.</summary>
    static float ClampCenterAxis(float value, float allowedMin, float allowedMax) =>
        allowedMin > allowedMax ? (allowedMin + allowedMax) / 2 : Math.Clamp(value, allowedMin, allowedMax);
}
