using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.World.Viewing;

/// <summary>
/// A free-flying camera: WASD to move, E up, Q down, Shift for speed; the arrow keys or the right mouse button turn it. The world streams
/// around it as it does around a player.
/// </summary>
public sealed class FlightCamera : Component, IWorldShiftListener, IWorldWalker
{
    const float TurnSpeed = 70, MouseTurn = 0.15f; // degrees a second; degrees a pixel
    const float Haste = 5;
    const string FirstView = "Silver Strand";

    [Needed] public Camera Camera = null!;
    public float Speed = 60; // m/s
    public float Yaw, Pitch; // degrees

    /// <summary>The name of the view where the next flight starts.</summary>
    public static string? StartsAt { get; set; }

    /// <summary>Views to draw on a <see cref="TourSheet"/> instead of flying, and the file to write.</summary>
    public static (string[] Views, string File)? Tour { get; set; }

    public Vector3 Position => Transform.Position;
    public Vector3 Velocity { get; private set; }

    /// <summary>Moves to the view whose name begins with the given text; false if there is none.</summary>
    public bool Visit(string name)
    {
        var view = BakedWorld.Views.OrderBy(view => view.Name.Length).FirstOrDefault(view => view.Name.StartsWith(name,
            StringComparison.OrdinalIgnoreCase));
        if (view.Name is null) return false;
        var origin = WorldOriginManager.Instance;
        if (origin != null) origin.SnapOriginToWorldPosition(view.Position);
        Transform.Position = WorldOriginManager.LocalFromWorld(view.Position);
        (Yaw, Pitch) = (view.Yaw, view.Pitch);
        return true;
    }

    protected override void Enabled()
    {
        WorldOriginManager.Subscribe(this);
        WorldTrackedTargetResolver.LocalWalker = this;
        var origin = WorldOriginManager.Instance;
        if (origin != null) origin.InitializeOrigin(WorldOriginManager.WorldFromLocal(Transform.Position));
        if (!Visit(StartsAt ?? FirstView)) Log.Warn($"The island has no place \"{StartsAt}\"");
    }

    protected override void Disabled()
    {
        WorldOriginManager.Unsubscribe(this);
        if (ReferenceEquals(WorldTrackedTargetResolver.LocalWalker, this)) WorldTrackedTargetResolver.LocalWalker = null;
    }

    public void OnWorldShifted(Vector3 delta) => Transform.Position -= delta;

    protected override void Frame()
    {
        if (Devices.IsHeld(MouseButton.Right))
            (Yaw, Pitch) = (Yaw + Devices.MouseMove.X * MouseTurn, Pitch + Devices.MouseMove.Y * MouseTurn);
        Yaw += Axis(Key.Left, Key.Right) * TurnSpeed * Clock.FrameTime;
        Pitch = Math.Clamp(Pitch + Axis(Key.Up, Key.Down) * TurnSpeed * Clock.FrameTime, -89, 89);
        var turn = Maths.Euler(Pitch, Yaw, 0);
        var way = new Vector3(Axis(Key.A, Key.D), Axis(Key.Q, Key.E), Axis(Key.S, Key.W));
        Velocity = Vector3.Transform(Maths.SafeNormalize(way), turn) * Speed * (Devices.IsHeld(Key.LeftShift) ? Haste : 1);
        Transform.SetPose(Transform.Position + Velocity * Clock.FrameTime, turn);
    }

    static float Axis(Key less, Key more) => (Devices.IsHeld(more) ? 1 : 0) - (Devices.IsHeld(less) ? 1 : 0);
}
