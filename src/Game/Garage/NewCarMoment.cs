/*
 * Puts a new car on a canvas above the menus and hides the canvases below it while it is shown.
 * Show builds the stage; the component on it switches the others off when created and on again
 * when destroyed.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Garage;

/// <summary>Shows a newly acquired car alone on the stage, until the player continues or follows a friend's invitation.</summary>
public sealed class NewCarMoment : Component
{
    const int OverMenus = 400;

    readonly List<Canvas> behind = [];

    public static void Show(string ownedCarKey, Action goOn)
    {
        CarJsonHandler.TryParseOwnedCarKey(ownedCarKey, out string carId, out _);
        var values = CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(ownedCarKey));
        // Without values or a model there is nothing to show, but goOn must still run or the
        // caller would be stuck.
        if (values is null || !CarRegistryHolder.TryGetCarById(carId, out var model))
        {
            goOn();
            return;
        }
        var stage = Canvas.New("New car", OverMenus);
        stage.Object.Add<NewCarMoment>();
        stage.Area.Celebrate(ShownCars.Measure(values, model), () =>
        {
            stage.Object.Destroy();
            goOn();
        });
    }

    protected override void Created()
    {
        SceneLoader.FindAll(behind);
        // Canvases that are already off are dropped, so Destroyed doesn't switch them on.
        behind.RemoveAll(static canvas => !canvas.IsActiveAndEnabled || canvas.Order >= OverMenus);
        foreach (var canvas in behind) canvas.IsEnabled = false;
    }

    protected override void Destroyed()
    {
        foreach (var canvas in behind)
            if (canvas != null) canvas.IsEnabled = true;
    }
}
