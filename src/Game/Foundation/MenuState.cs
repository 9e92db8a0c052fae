namespace Kestrava.Game.Foundation;

/// <summary>The screens of the main menu.</summary>
public enum MenuState
{
    Main, Garage, Tuning, Upgrade, Customize, Suspension, Maintenance, Settings, Play, Store, Profile, EditProfile, Progress, Inventory, Friends,
}
