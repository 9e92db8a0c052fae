using System.Numerics;
using Kestrava.Game.World.Scenery;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.Places.Street;

/// <summary>Places benches. On two of three a person sits, now and then with another one.</summary>
public sealed class Benches(Stock stock)
{
    const float Seat = 0.38f, Back = 0.06f; // metres from its middle to either place, and from there to the back

    public void Put(Vector2 at, float height, Vector2 facing)
    {
        stock.Stand("bench", at, height, facing);
        var people = Dice.At(at);
        int sitting = people.Next(6) switch { < 2 => 0, < 5 => 1, _ => 2 };
        for (int i = 0; i < sitting; i++)
            stock.Stand($"{Sitters.Prefix}{people.Next(Sitters.Count)}", at - facing * Back + Right(facing) * (i == 0 ? Seat : -Seat), height, facing);
    }
}
