using Kestrava.Game.CarValues;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Liveries;

/// <summary>The decals on the body of a car. Two liveries are equal when they look alike.</summary>
public sealed record Livery(VinylDecalData?[] Decals)
{
    readonly string written = LocalSaveJsonSerializer.Serialize(Decals);

    public bool Equals(Livery? other) => written == other?.written;
    public override int GetHashCode() => written.GetHashCode();
}
