using System.Numerics;

namespace Kestrava.Game.World;

/// <summary>Keeps positions of its own and must subtract the distance when the world's origin moves.</summary>
public interface IWorldShiftListener
{
    void OnWorldShifted(Vector3 delta);
}
