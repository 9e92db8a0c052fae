using System.Numerics;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Objects;

/// <summary>
/// Position, rotation and scale of an object, relative to its parent and in the world. Outside physics steps, a pose set in a physics step is shown
/// interpolated between its last two values; one set at any other time takes effect immediately.
/// </summary>
public sealed class Transform(SceneObject owner)
{
    Vector3 localPosition, position;
    Quaternion localRotation = Quaternion.Identity, rotation = Quaternion.Identity;
    Vector3 localScale = Vector3.One, scale = Vector3.One;
    bool isOld;
    int version;
    PoseBlend? blend;

    public SceneObject Object => owner;

    /// <summary>False once its object is destroyed. The transform itself never compares equal to null.</summary>
    public bool IsThere => !owner.IsGone;

    /// <summary>Grows whenever the pose in the world may have changed since the last time somebody asked for it.</summary>
    public int Version { get { Refresh(); return version; } }

    public Vector3 LocalPosition
    {
        get => localPosition;
        set => SetLocalPose(value, localRotation, value != localPosition, false);
    }

    public Quaternion LocalRotation
    {
        get => localRotation;
        set => SetLocalPose(localPosition, value, false, value != localRotation);
    }

    public Vector3 LocalScale
    {
        get => localScale;
        set
        {
            if (localScale == value) return;
            localScale = value;
            Age();
        }
    }

    public Vector3 Position
    {
        get { Refresh(); return position; }
        set => LocalPosition = owner.Parent is { } parent ? parent.Transform.InverseTransformPoint(value) : value;
    }

    public Quaternion Rotation
    {
        get { Refresh(); return rotation; }
        set => LocalRotation = owner.Parent is { } parent ? Quaternion.Conjugate(parent.Transform.Rotation) * value : value;
    }

    /// <summary>The product of all scales above. Exact unless a rotated object is below an unevenly scaled one.</summary>
    public Vector3 Scale { get { Refresh(); return scale; } }

    public Vector3 Right => Vector3.Transform(Vector3.UnitX, Rotation);
    public Vector3 Up => Vector3.Transform(Vector3.UnitY, Rotation);
    public Vector3 Forward => Vector3.Transform(Vector3.UnitZ, Rotation);

    public Matrix4x4 LocalToWorld
    {
        get
        {
            Refresh();
            var matrix = Matrix4x4.CreateFromQuaternion(rotation);
            return new(
                matrix.M11 * scale.X, matrix.M12 * scale.X, matrix.M13 * scale.X, 0,
                matrix.M21 * scale.Y, matrix.M22 * scale.Y, matrix.M23 * scale.Y, 0,
                matrix.M31 * scale.Z, matrix.M32 * scale.Z, matrix.M33 * scale.Z, 0,
                position.X, position.Y, position.Z, 1);
        }
    }

    public Vector3 TransformPoint(Vector3 local) { Refresh(); return position + Vector3.Transform(scale * local, rotation); }
    public Vector3 TransformDirection(Vector3 local) => Vector3.Transform(local, Rotation);
    public Vector3 InverseTransformDirection(Vector3 world) => Vector3.Transform(world, Quaternion.Conjugate(Rotation));

    public Vector3 InverseTransformPoint(Vector3 world)
    {
        Refresh();
        return Vector3.Transform(world - position, Quaternion.Conjugate(rotation)) / scale;
    }

    /// <summary>Both at once, in the world.</summary>
    public void SetPose(Vector3 newPosition, Quaternion newRotation)
    {
        if (owner.Parent is { } parent)
            SetLocalPose(parent.Transform.InverseTransformPoint(newPosition), Quaternion.Conjugate(parent.Transform.Rotation) * newRotation);
        else SetLocalPose(newPosition, newRotation);
    }

    public void SetLocalPose(Vector3 newPosition, Quaternion newRotation) => SetLocalPose(newPosition, newRotation, true, true);

    void SetLocalPose(Vector3 newPosition, Quaternion newRotation, bool moves, bool turns)
    {
        if (Clock.InPhysicsStep)
        {
            if (newPosition == localPosition && newRotation == localRotation) return;
            blend ??= PoseBlend.Take(this);
            blend.Step(newPosition, newRotation);
        }
        else if (blend is not null) blend.Replace(newPosition, newRotation, moves, turns, localPosition);
        Show(newPosition, newRotation);
    }

    /// <summary>Sets a pose without affecting its interpolation.</summary>
    internal void Show(Vector3 shownPosition, Quaternion shownRotation)
    {
        localPosition = shownPosition;
        localRotation = shownRotation;
        Age();
    }

    internal void ParentChanged()
    {
        DropBlend();
        Age();
    }

    internal void Forget() => DropBlend();

    internal void DropBlend()
    {
        if (blend is null) return;
        blend.Drop();
        blend = null;
    }

    internal void BlendEnded() => blend = null;

    void Age()
    {
        if (isOld) return;
        isOld = true;
        version++;
        foreach (var child in owner.ChildList) child.Transform.Age();
    }

    void Refresh()
    {
        if (!isOld) return;
        isOld = false;
        if (owner.Parent is { } parent)
        {
            var above = parent.Transform;
            above.Refresh();
            position = above.position + Vector3.Transform(above.scale * localPosition, above.rotation);
            rotation = above.rotation * localRotation;
            scale = above.scale * localScale;
        }
        else (position, rotation, scale) = (localPosition, localRotation, localScale);
    }
}
