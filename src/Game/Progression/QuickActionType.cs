namespace Kestrava.Game.Progression;

/// <summary>Small things a player does, any of which may be a task of the day.</summary>
public enum QuickActionType
{
    Login, CustomizeCar, UpgradeCar, UseDroneMode, TuneSuspension, WashCar, Refuel, AdjustTirePressure, ChangeOil, ApplyDecal,
    JoinOnline, Dance, SendEmoji, AddFriend, BuyTierCar, SellCar, LeaveCar, GetInCar, TakePhoto, OpenGift,
    VisitGasStation, VisitCarWash, VisitOilChange, VisitNitroStation, VisitTuningZone, RepairCar, PlaceBet, EnterTimeTrial, EnterDriftChallenge, UseManualShift,
}
