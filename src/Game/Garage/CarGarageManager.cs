using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Menus;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Garage;

/// <summary>The garage: the player's cars, new ones, and those that others sell. A new player chooses the first car here.</summary>
public sealed class CarGarageManager : Component, IMenuInternalBackHandler, IMenuVisit
{
    public enum GarageState { Owned, New, GlobalSale }

    public event Action? InitialSelectionCompleted;

    public static void Build(Area screen) => screen.Object.Add<CarGarageManager>();

    public bool IsInitialCarSelection { get; private set; }
    public bool HasMeaningfulChangesDuringVisit => false;

    public bool HasInternalBack => false;
    public string InternalBackLabel => "Garage";
    public bool HandleBackButton() => false;

    public void EnterGarage(GarageState initialState) => IsInitialCarSelection = false;

    public void EnterGarageForInitialSelection(GarageState initialState)
    {
        IsInitialCarSelection = true;
        if (CarRegistryHolder.GetCarData(0) is { } first)
            CarJsonHandler.RegisterOwnedCarKey(CarOwnershipManager.WriteMintedDocument(first, first.ToCarValuesData(), null), setSelected: true);
        MenuTransitionManager.Instance!.GoToMainMenu();
    }

    public void CompleteInitialSelection()
    {
        if (!IsInitialCarSelection) return;
        IsInitialCarSelection = false;
        InitialSelectionCompleted?.Invoke();
    }

    public void EndGarageVisitIfActive() { }
    void IMenuVisit.EndVisitIfActive() => EndGarageVisitIfActive();
}
