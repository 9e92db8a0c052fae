using System.Numerics;

namespace Kestrava.Game.World;

/// <summary>Implemented by everything that stores scene positions: it must subtract the delta when the world's origin moves.</summary>
public interface IWorldShiftListener
{
    void OnWorldShifted(Vector3 delta);
}
