using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Saves;

/// <summary>What another device of the player has changed on a car. A choice may include a new condition.</summary>
public enum CarNews { None, Condition, Choice }

/// <summary>The save of one owned car. Field names are the keys of the file.</summary>
public sealed class CarSaveFileData
{
    public string? ownedCarKey = ""; // the same as in the file's name
    public CarValuesData carValues = new();
    public UpgradesData upgrades = new();
    public int edition; // format version; 1 since tiers of differential and drivetrain are found by their part

    const int MostEarlierLooks = 20;

    public void NoteChosenLooks()
    {
        carValues.earlierLooks = [.. (carValues.earlierLooks ?? []).TakeLast(MostEarlierLooks - 1), carValues.looksChosen];
        carValues.looksChosen = After(carValues.looksChosen);
    }

    public void NoteChosenBuild() => carValues.buildChosen = After(carValues.buildChosen);

    public void NoteChangedCondition() => carValues.conditionChanged = After(carValues.conditionChanged);

    /// <summary>Always later than <paramref name="before"/>, even if this device's clock is behind that of the other one.</summary>
    static long After(long before) => Math.Max(APIManager.NetworkUtcNow.Ticks, before + 1);

    /// <summary>Merges what the player bought or chose for this car on another device, and the condition in which they left it there.</summary>
    public CarNews Follow(CarValuesData other)
    {
        bool isNewBuild = other.buildChosen > carValues.buildChosen && other.upgrades is not null;
        bool isNewLooks = other.looksChosen > carValues.looksChosen && other.visual is not null;
        bool isDrivenSince = other.conditionChanged > carValues.conditionChanged;
        bool isBought = upgrades.AddPurchasesOf(other.upgrades);
        if (isNewBuild)
        {
            other.upgrades!.AddPurchasesOf(upgrades);
            upgrades = other.upgrades.Clone();
            UpgradeDatabase.CopyUpgradePerformance(carValues, other);
            (carValues.suspensionSettings, carValues.buildChosen) = (other.suspensionSettings, other.buildChosen);
        }
        if (isNewLooks)
        {
            (carValues.visual, carValues.looksChosen, carValues.earlierLooks) = (other.visual, other.looksChosen, other.earlierLooks);
            carValues.wheelRadius = CarDriveReady.GetDriveReadyRadiusOrDefault(other.visual!.rearWheel, carValues.wheelRadius);
        }
        if (isDrivenSince) (carValues.Condition, carValues.conditionChanged) = (other.Condition, other.conditionChanged);
        return isBought || isNewBuild || isNewLooks ? CarNews.Choice : isDrivenSince ? CarNews.Condition : CarNews.None;
    }
}
