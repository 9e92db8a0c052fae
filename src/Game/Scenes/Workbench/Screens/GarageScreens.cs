namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>Cards of cars and steps in every state.</summary>
public static class GarageScreens
{
    public static void Register() => Backdrops.OnStage("Card states", CardStates.Build, "coupe");
}
