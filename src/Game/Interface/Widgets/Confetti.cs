using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>Paper that bursts from the lower corners, spins, and floats down.</summary>
public sealed class Confetti : Graphic
{
    const int Pieces = 160;
    const float Gravity = 620, Drag = 1.6f; // units per s², part of the speed lost in a second
    const float Length = 4.5f, FadesFor = 0.8f; // seconds

    static readonly SKColor[] colors = [Ink.Ember, Ink.EmberLight, Ink.Gold, Ink.Light, Ink.Gem, Ink.Rising];

    /// <summary>Positions are relative to the screen's size, speeds in units a second, turns in radians.</summary>
    record struct Piece(Vector2 Place, Vector2 Speed, float Turn, float Spin, float Size, SKColor Color);

    readonly Piece[] pieces = new Piece[Pieces];
    float age = Length;

    public bool IsPlaying => age < Length;

    public void Play()
    {
        age = 0;
        var random = new Random(7);
        float Between(float low, float high) => low + (high - low) * random.NextSingle();
        for (int i = 0; i < Pieces; i++)
        {
            int side = i % 2; // 0 from the left, 1 from the right
            var speed = new Vector2(Between(120, 900) * (1 - 2 * side), Between(-1250, -700));
            pieces[i] = new(new(side, 1), speed, Between(0, 6), Between(-9, 9), Between(7, 13), colors[i % colors.Length]);
        }
    }

    public void Stop() => age = Length;

    protected override void Frame()
    {
        if (!IsPlaying) return;
        float dt = Clock.UnscaledFrameTime;
        age += dt;
        var size = Area.Size;
        for (int i = 0; i < Pieces; i++)
        {
            ref var piece = ref pieces[i];
            piece.Speed += new Vector2(MathF.Sin(piece.Turn) * 160, Gravity) * dt;
            piece.Speed *= MathF.Exp(-Drag * dt);
            piece.Place += piece.Speed * dt / Vector2.Max(size, Vector2.One);
            piece.Turn += piece.Spin * dt;
        }
    }

    protected override void Draw(Pen pen)
    {
        if (!IsPlaying) return;
        float strength = Math.Clamp((Length - age) / FadesFor, 0, 1);
        foreach (ref readonly var piece in pieces.AsSpan())
        {
            pen.Canvas.Save();
            pen.Canvas.Translate(piece.Place.X * pen.Width, piece.Place.Y * pen.Height);
            pen.Canvas.RotateDegrees(piece.Turn * 40);
            pen.Canvas.Scale(1, MathF.Cos(piece.Turn * 2)); // seen from the side, paper is thin
            pen.Box(SKRect.Create(-piece.Size / 2, -piece.Size * 0.3f, piece.Size, piece.Size * 0.6f), piece.Color.WithAlpha((byte)(255 * strength)), 1);
            pen.Canvas.Restore();
        }
    }
}
