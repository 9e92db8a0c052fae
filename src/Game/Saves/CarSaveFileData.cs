using Kestrava.Game.CarValues;

namespace Kestrava.Game.Saves;

/// <summary>The save of one owned car. Field names are the keys of the file.</summary>
public sealed class CarSaveFileData
{
    public string? ownedCarKey = ""; // the same as in the file's name
    public CarValuesData carValues = new();
    public UpgradesData upgrades = new();
    public int edition; // 1 since the steps of differential and driven wheels are found by their part
}
