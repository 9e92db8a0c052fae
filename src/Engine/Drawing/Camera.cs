using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// Looks along its object's forward axis. An enabled camera draws every frame, into the window or into its <see cref="Target"/>;
/// one that is switched off draws when <see cref="Render"/> asks for it.
/// </summary>
public sealed class Camera : Component
{
    internal static readonly List<Camera> All = [];

    public float FieldOfView = 60; // degrees, from the lower to the upper edge
    public float Near = 0.12f, Far = 9000; // metres

    /// <summary>Half the visible height in metres: without perspective. 0 means with it.</summary>
    public float OrthographicSize;

    /// <summary>Cameras draw from the lowest number to the highest; of those that fill the window, the last one wins.</summary>
    public int Order;

    /// <summary>What must stay in sight, such as the car that the camera follows: things that come between fade.</summary>
    public Transform? Subject;

    /// <summary>Something else keeps the camera out of solid things, so that only leaves need to fade.</summary>
    public bool StopsAtSolids;

    /// <summary>The car in which the eye sits: its mirrors show clearly what lies behind it.</summary>
    public Transform? Mirrors;

    /// <summary>None: the window.</summary>
    public Texture? Target;

    /// <summary>None: the sky. With an alpha of 0 the target stays transparent where nothing was drawn.</summary>
    public Vector4? Background;

    /// <summary>Details are seen at least this far, as a share of the usual, however short the player's sight is set.</summary>
    public float LeastReach;

    /// <summary>Bit n lets it see objects on layer n.</summary>
    public uint SeesLayers = uint.MaxValue;

    /// <summary>The camera that fills the window, or none.</summary>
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

    /// <summary>Width by height of what it draws into.</summary>
    public float Aspect => Target != null ? Target.Width / (float)Target.Height : Renderer.Width / (float)Renderer.Height;

    protected internal override void Enabled() => All.Add(this);
    protected internal override void Disabled() => All.Remove(this);

    /// <summary>Draws now, into the target. Does nothing without a screen.</summary>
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

    /// <summary>The line through a point of the picture, beginning at the camera.</summary>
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
