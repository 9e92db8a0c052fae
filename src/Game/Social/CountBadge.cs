using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Social;

/// <summary>A small badge with a number. Hidden at 0.</summary>
public sealed class CountBadge : Graphic, IContent
{
    public int Count;

    public float NaturalWidth => Count > 0 ? 24 : 0;
    public float HeightAt(float width) => 18;

    protected override void Draw(Pen pen)
    {
        if (Count > 0) pen.Badge(pen.Width / 2, pen.Height / 2, Count);
    }
}
