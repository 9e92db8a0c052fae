using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Menus.Main;

/// <summary>The player's rank: one chevron for each, up to five.</summary>
public sealed class RankBadge : Graphic, IContent
{
    const int MostRanks = 5;
    const float Step = 4.2f, Side = 11;

    int rank = 1;

    /// <summary>Values below 1 are ignored, and values above the highest rank show the highest.</summary>
    public int Rank { get => rank; set => rank = value >= 1 ? Math.Min(value, MostRanks) : rank; }

    public RankBadge() => Color = Ink.Gold;

    public float NaturalWidth => Side + 2;
    public float HeightAt(float width) => Side + (MostRanks - 1) * Step;

    protected override void Draw(Pen pen)
    {
        float top = pen.Height / 2 - (rank - 1) * Step / 2;
        for (int i = 0; i < rank; i++) pen.Icon(Icons.Up, pen.Width / 2, top + i * Step, Side, Color, shadow: true);
    }
}
