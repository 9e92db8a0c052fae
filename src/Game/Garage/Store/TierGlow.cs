using Kestrava.Engine.Interface;

namespace Kestrava.Game.Garage.Store;

/// <summary>Light of a tier's colour behind what was won.</summary>
public sealed class TierGlow : Graphic
{
    protected override void Draw(Pen pen) => pen.Glow(pen.Width / 2, pen.Height / 2, 560, Color.WithAlpha(120), 0.62f);
}
