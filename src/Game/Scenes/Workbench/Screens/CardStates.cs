/*
 * Builds a still sheet for comparing card states, with a line of car cards above a line of upgrade
 * steps. Build lays the ground and makes two rows, which AddCars and AddSteps fill from left to
 * right. Named wraps each example in a column with its caption. States, prices and levels are
 * typed in, so the sheet does not depend on a player's progress.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>Every state of a car's card, of an upgrade's step and of a crate, side by side.</summary>
public static class CardStates
{
    public static void Build(Area screen)
    {
        screen.Object.Add<FocusPanel>();
        screen.Child<Surface>("Ground", ground => (ground.Ground, ground.Radius) = (Ground.FullGlass, 0)).Area.Fill();
        AddCars(Line(screen, 40));
        AddSteps(Line(screen, 274));
    }

    static Area Line(Area screen, float top) => screen.Row(Surfaces.CardGap).Hang(At.TopLeft, x: Surfaces.Margin, y: top);

    /// <summary>
    /// The caption goes in first and the column is returned, so the card that the caller adds comes
    /// after it.
    /// </summary>
    static Area Named(Area line, string name)
    {
        var column = line.Column(10, name);
        column.Text(name, Letters.Label, Ink.Soft);
        return column;
    }

    static void AddCars(Area line)
    {
        Named(line, "Equipped").CarCard(ExampleCars.Lira, CardState.Equipped, isChosen: true);
        Named(line, "Owned").CarCard(ExampleCars.Bruto9, CardState.Equip);
        Named(line, "For sale").CarCard(ExampleCars.PipR, CardState.Buy);
        // This is no state of its own but Buy again, with canPay turned off.
        Named(line, "Too expensive").CarCard(ExampleCars.Arc, CardState.Buy, canPay: false);
        Named(line, "Level too low").CarCard(ExampleCars.Fulmar, CardState.LevelLocked);
        Named(line, "From crates").CarCard(ExampleCars.MarelV, CardState.Crate);
    }

    static void AddSteps(Area line)
    {
        Step("Equipped", new("Low pressure", StoreTier.E, CardState.Equipped), isChosen: true);
        Step("Owned", new("As built", StoreTier.F, CardState.Equip));
        Step("Another one first", new("Anti-lag", StoreTier.C, CardState.Buy, "<sprite=0> 18,750", ComesAfterAnother: true));
        Step("Paid with tokens", new("Race turbo", StoreTier.B, CardState.Buy, "12 of 17", IsForTokens: true));
        Step("Level too low", new("Carbon brakes", StoreTier.A, CardState.LevelLocked, Level: 32));
        Step("From crates", new("Race gearbox", StoreTier.S, CardState.Crate));

        // The icon is the same for each step, which leaves tier, state and texts as the
        // differences to compare.
        void Step(string name, ShownStep step, bool isChosen = false) =>
            UpgradePanelManager.AddStep(Named(line, name), step, Icons.Turbo, isChosen);
    }
}
