using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks;

/// <summary>The licence plates of a car.</summary>
public sealed class CarLicensePlateManager : Component
{
    /// <summary>Where the server keeps the picture on the plate; empty without one.</summary>
    public string VinylPath { get; private set; } = "";

    public void OnNetworkedLicensePlateVinylIdChanged(string vinylId) => VinylPath = vinylId.Length > 0 ? "/vinyls/" + vinylId : "";
}
