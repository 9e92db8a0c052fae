using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// Looks along its object's forward axis. An enabled camera draws every frame, into the window or into its <see cref="Target"/>; a disabled one only when
/// <see cref="Render"/> is called.
/// </summary>
public sealed class Camera : Component
{
    internal static readonly List<Camera> All = [];

    public float FieldOfView = 60; // degrees, vertical
    public float Near = 0.12f, Far = 9000; // metres

    /// <summary>Half the visible height in metres, for a view without perspective. 0 for a perspective view.</summary>
    public float OrthographicSize;

    /// <summary>Cameras draw from the lowest number to the highest; of those that fill the window, the last one wins.</summary>
    public int Order;

    /// <summary>What must stay visible, such as the car that the camera follows. Objects between it and the camera fade out.</summary>
    public Transform? Subject;

    /// <summary>Other code keeps the camera out of solid objects, so only foliage needs to fade.</summary>
    public bool StopsAtSolids;

    /// <summary>The car that the camera is in. Its mirrors show a sharp picture of what is behind it.</summary>
    public Transform? Mirrors;

    /// <summary>The texture to draw into; null for the window.</summary>
    public Texture? Target;

    /// <summary>Null for the sky. With an alpha of 0 the target stays transparent where nothing is drawn.</summary>
    public Vector4? Background;

    /// <summary>The minimum draw distance of details as a fraction of the usual one, whatever the player's settings are.</summary>
    public float LeastReach;

    /// <summary>Layer mask: bit n makes objects on layer n visible.</summary>
    public uint SeesLayers = uint.MaxValue;

    /// <summary>The camera that draws into the window, or null.</summary>
    public static Camera? Main
    {
        get
        {
            Camera? best = null;
            foreach (var camera in All)
                if (camera.Target == null && (best == null || camera.Order >= best.Order)) best = camera;
            return best;
        }
    }

    /// <summary>Width divided by height of the picture.</summary>
    public float Aspect => Target != null ? Target.Width / (float)Target.Height : Renderer.Width / (float)Renderer.Height;

    protected internal override void Enabled() => All.Add(this);
    protected internal override void Disabled() => All.Remove(this);

    /// <summary>Draws into the target at once. Does nothing when the game runs without a screen.</summary>
    public void Render() => Renderer.DrawInto(this);

    /// <summary>From the world to the camera's axes: x right, y up, z ahead.</summary>
    public Matrix4x4 WorldToCamera
    {
        get
        {
            var toCamera = Quaternion.Conjugate(Transform.Rotation);
            var matrix = Matrix4x4.CreateFromQuaternion(toCamera);
            matrix.Translation = Vector3.Transform(-Transform.Position, toCamera);
            return matrix;
        }
    }

    /// <summary>
    /// Where a point of the world appears: 0, 0 is the lower left corner, 1, 1 the upper right one, z its distance along the view.
    /// </summary>
    public Vector3 WorldToViewport(Vector3 point)
    {
        var seen = Vector3.Transform(point, WorldToCamera);
        var half = HalfSizeAt(seen.Z);
        return new(seen.X / half.X / 2 + 0.5f, seen.Y / half.Y / 2 + 0.5f, seen.Z);
    }

    public Vector3 ViewportToWorld(Vector3 viewport)
    {
        var half = HalfSizeAt(viewport.Z);
        var seen = new Vector3((viewport.X * 2 - 1) * half.X, (viewport.Y * 2 - 1) * half.Y, viewport.Z);
        return Transform.Position + Vector3.Transform(seen, Transform.Rotation);
    }

    /// <summary>The ray from the camera through a point of the picture.</summary>
    public (Vector3 Origin, Vector3 Direction) ViewportToRay(Vector2 viewport)
    {
        var near = ViewportToWorld(new(viewport, 0));
        return (near, Maths.SafeNormalize(ViewportToWorld(new(viewport, 1)) - near, Transform.Forward));
    }

    Vector2 HalfSizeAt(float distance)
    {
        float height = OrthographicSize > 0 ? OrthographicSize : MathF.Tan(FieldOfView * Maths.Radians / 2) * distance;
        return new(height * Aspect, height);
    }
}
