using Kestrava.Engine.Objects;

namespace Kestrava.Game.Liveries;

/// <summary>The decals on the body and the windows of a car.</summary>
public sealed class CarVinylManager : Component
{
    /// <summary>Where the server keeps the baked decals; empty without any.</summary>
    public string VinylPath { get; private set; } = "";
    public string WindowVinylPath { get; private set; } = "";

    public void OnNetworkedVinylIdChanged(string vinylId) => VinylPath = PathOf(vinylId);
    public void OnNetworkedWindowVinylIdChanged(string vinylId) => WindowVinylPath = PathOf(vinylId);

    static string PathOf(string vinylId) => vinylId.Length > 0 ? "/vinyls/" + vinylId : "";
}
