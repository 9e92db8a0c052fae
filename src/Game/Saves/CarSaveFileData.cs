using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Saves;

/// <summary>What another device of the player has changed on a car. A choice may come with a new condition.</summary>
public enum CarNews { None, Condition, Choice }

/// <summary>The save of one owned car. Field names are the keys of the file.</summary>
public sealed class CarSaveFileData
{
    public string? ownedCarKey = ""; // the same as in the file's name
    public CarValuesData carValues = new();
    public UpgradesData upgrades = new();
    public int edition; // 1 since the steps of differential and driven wheels are found by their part

    const int MostEarlierLooks = 20;

    public void NoteChosenLooks()
    {
        carValues.earlierLooks = [.. (carValues.earlierLooks ?? []).TakeLast(MostEarlierLooks - 1), carValues.looksChosen];
        carValues.looksChosen = After(carValues.looksChosen);
    }

    public void NoteChosenBuild() => carValues.buildChosen = After(carValues.buildChosen);

    public void NoteChangedCondition() => carValues.conditionChanged = After(carValues.conditionChanged);

    /// <summary>Also by a clock that is behind that of the other device.</summary>
    static long After(long before) => Math.Max(APIManager.NetworkUtcNow.Ticks, before + 1);

    /// <summary>What the player bought or chose for this car on another of his devices, and how he left it there.</summary>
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
