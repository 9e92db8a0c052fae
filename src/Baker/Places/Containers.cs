using System.Numerics;
using Kestrava.Baker.World.Land;

namespace Kestrava.Baker.Places;

/// <summary>Stacks of containers, wherever the ground is level enough to put them down.</summary>
static class Containers
{
    public const float Tall = 2.62f, Long = 6.5f, Wide = 2.7f; // metres, with a gap to the next

    const float Steepest = 0.03f; // metres of rise in each

    public static void Stack(Stock stock, HeightField land, Vector2 at, float foot, Vector2 facing, int high)
    {
        if (!IsLevel(land, at, Long / 2)) return;
        var dice = Dice.At(at);
        for (int i = 0; i < high; i++) stock.Stand("container", at, foot + i * Tall, facing, PaintFrom(dice));
    }

    public static bool IsLevel(HeightField land, Vector2 at, float reach) => land.Slope(at, reach).Length() <= Steepest;

    public static Vector3 PaintFrom(Random dice) => Colours.Boxes[dice.Next(Colours.Boxes.Length)] * (1.1f + 0.5f * dice.NextSingle());
}
