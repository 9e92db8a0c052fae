using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Drawing;

/// <summary>Emits small flat pictures, such as smoke, sparks or confetti, which fly along the object's forward axis and fade.</summary>
public sealed class ParticleSystem : Drawable
{
    struct Particle
    {
        public Vector3 Position, Velocity; // in the world, or relative to the object
        public float Age, Lifetime, Size, Turn, Spin, Seed;
    }

    /// <summary>The limits of a random value.</summary>
    public readonly record struct Range(float Low, float High)
    {
        public static implicit operator Range(float value) => new(value, value);
        internal float Pick() => Low + (High - Low) * Random.Shared.NextSingle();
    }

    Particle[] particles = [];
    int count;
    float due; // part of a particle left over from the last frame

    public bool PlaysWhenEnabled = true;
    public bool IsLooping = true;
    public float Duration = 1;    // seconds of emission when it does not loop
    public int Most = 500;        // particles alive at once

    public float Rate = 10;       // particles a second
    public int Burst;             // particles at once when it begins to play
    public Range ParticleLifetime = 1;    // seconds
    public Range Speed = 1;       // metres a second
    public Range Size = 0.5f;     // metres
    public Range Spin = 0;        // degrees a second
    public float Spread = 15;     // degrees between the axis and the outermost direction
    public float Radius;          // metres around the object in which they appear
    public float VerticalForce;   // metres a second squared, downwards when negative
    public float Drag;            // how fast the speed decays, per second
    public float Growth = 1;      // size at the end of life, as a multiple of that at birth
    public Gradient ColorOverLifetime = new();

    /// <summary>Stretches each picture along so many seconds of its flight, as for drops and flames. At 0 it keeps its shape and may spin.</summary>
    public float Stretch;

    /// <summary>Particles move with the object instead of staying in the world.</summary>
    public bool InLocalSpace;

    public bool IsPlaying { get; private set; }
    public int ParticleCount => count;

    /// <summary>Seconds since it began to play.</summary>
    public float PlayTime { get; private set; }

    public ParticleSystem() => CastsShadows = false;

    protected internal override void Enabled()
    {
        base.Enabled();
        if (PlaysWhenEnabled) Play(withChildren: false);
    }

    protected internal override void Disabled()
    {
        base.Disabled();
        IsPlaying = false;
        count = 0;
    }

    public void Play(bool withChildren = true)
    {
        if (!IsPlaying)
        {
            IsPlaying = true;
            PlayTime = due = 0;
            Emit(Burst);
        }
        if (withChildren) ForChildren(static system => system.Play(false));
    }

    /// <summary>Stops emitting; existing particles fly on.</summary>
    public void Stop(bool withChildren = true)
    {
        IsPlaying = false;
        if (withChildren) ForChildren(static system => system.Stop(false));
    }

    /// <summary>Removes every particle at once, without stopping.</summary>
    public void Clear(bool withChildren = true)
    {
        count = 0;
        if (withChildren) ForChildren(static system => system.Clear(false));
    }

    /// <summary>Moves the particles along when the origin of the world shifts.</summary>
    public void Shift(Vector3 distance)
    {
        if (InLocalSpace) return;
        foreach (ref var particle in particles.AsSpan(0, count)) particle.Position -= distance;
    }

    void ForChildren(Action<ParticleSystem> action)
    {
        foreach (var child in Object.Children) Visit(child, action);

        static void Visit(SceneObject child, Action<ParticleSystem> action)
        {
            foreach (var component in child.AllComponents)
                if (component is ParticleSystem system) action(system);
            foreach (var next in child.Children) Visit(next, action);
        }
    }

    public void Emit(int number)
    {
        for (; number > 0 && count < Most; number--)
        {
            if (count == particles.Length) Array.Resize(ref particles, Math.Min(Most, Math.Max(16, count * 2)));
            particles[count++] = Bear();
        }
    }

    Particle Bear()
    {
        float angle = Random.Shared.NextSingle() * MathF.Tau, lean = MathF.Sqrt(Random.Shared.NextSingle()) * Spread * Maths.Radians;
        var (sin, cos) = MathF.SinCos(angle);
        var side = new Vector3(cos, sin, 0);
        var position = side * (Radius * MathF.Sqrt(Random.Shared.NextSingle()));
        var velocity = (side * MathF.Sin(lean) + Vector3.UnitZ * MathF.Cos(lean)) * Speed.Pick();
        return new()
        {
            Position = InLocalSpace ? position : Transform.TransformPoint(position),
            Velocity = InLocalSpace ? velocity : Transform.TransformDirection(velocity),
            Lifetime = ParticleLifetime.Pick(), Size = Size.Pick(), Turn = angle, Spin = Spin.Pick() * Maths.Radians,
            Seed = Random.Shared.NextSingle(),
        };
    }

    protected internal override void LateFrame()
    {
        float time = Clock.FrameTime;
        if (time <= 0) return;
        Fly(time);
        if (!IsPlaying) return;
        PlayTime += time;
        if (!IsLooping && PlayTime >= Duration)
        {
            IsPlaying = false;
            return;
        }
        due += Rate * time;
        Emit((int)due);
        due -= (int)due;
    }

    void Fly(float time)
    {
        var force = new Vector3(0, VerticalForce * time, 0);
        float kept = MathF.Exp(-Drag * time);
        for (int i = 0; i < count; i++)
        {
            ref var particle = ref particles[i];
            particle.Age += time;
            if (particle.Age >= particle.Lifetime)
            {
                particles[i--] = particles[--count];
                continue;
            }
            particle.Velocity = (particle.Velocity + force) * kept;
            particle.Position += particle.Velocity * time;
            particle.Turn += particle.Spin * time;
        }
    }

    public override Box Bounds
    {
        get
        {
            Vector3 low = Transform.Position, high = low;
            foreach (ref readonly var particle in particles.AsSpan(0, count))
            {
                var at = InLocalSpace ? Transform.TransformPoint(particle.Position) : particle.Position;
                var half = new Vector3(particle.Size * MathF.Max(1, Growth));
                (low, high) = (Vector3.Min(low, at - half), Vector3.Max(high, at + half));
            }
            return new(low, high);
        }
    }

    internal override void Collect(View view)
    {
        if (count == 0 || view.IsShadow) return;
        var bounds = Bounds;
        if (!view.Sees(bounds)) return;
        foreach (ref readonly var particle in particles.AsSpan(0, count))
        {
            float age = particle.Age / particle.Lifetime, size = particle.Size * float.Lerp(1, Growth, age);
            var at = InLocalSpace ? Transform.TransformPoint(particle.Position) : particle.Position;
            var place = Stretch > 0 ? Flying(particle, view, ref at, size) : Turned(particle, view, at, size);
            view.Add(Billboard.Quad, Materials, new(place, Tint * ColorOverLifetime.At(age), numbers: new(particle.Seed, 0, 0)), at, false);
        }
    }

    static Matrix4x4 Turned(in Particle particle, View view, Vector3 at, float size)
    {
        var (sin, cos) = MathF.SinCos(particle.Turn);
        return Billboard.Facing(at, view.Forward, view.Up * cos + view.Right * sin, new(size));
    }

    /// <summary>Stretched along its flight, as far as that is visible from the side.</summary>
    Matrix4x4 Flying(in Particle particle, View view, ref Vector3 at, float size)
    {
        var way = (InLocalSpace ? Transform.TransformDirection(particle.Velocity) : particle.Velocity) * Stretch;
        at += way / 2;
        var across = way - view.Forward * Vector3.Dot(way, view.Forward);
        return Billboard.Facing(at, view.Forward, Maths.SafeNormalize(across, view.Up), new(size, size + across.Length()));
    }
}
