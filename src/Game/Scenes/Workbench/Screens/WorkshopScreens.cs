/*
 * Registers the workshop's screens with WorkshopStage under the names by which they can be picked.
 * An entry pairs a method that builds the interface with a CarView, so that the camera faces the
 * part being discussed. Most entries add a function that supplies the state to show, and some add
 * a further action. Nothing is built here: methods and lambdas are handed over, and the stage
 * decides when to call them. A new tab needs one more entry here and a public builder in its
 * screen class.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Garage;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>The workshop's tabs, each over the part of the car that it is about.</summary>
public static class WorkshopScreens
{
    public static void Register()
    {
        // The lambda puts off reading Pearl until the stage asks for it, so registering does not
        // run that property's code.
        WorkshopStage.Register("Workshop paint", PaintScreen.Build, CarView.Paint, () => PaintScreen.Pearl);
        WorkshopStage.Register("Workshop paint texture", PaintScreen.BuildTexture, CarView.Paint, () => PaintScreen.Camouflaged);
        WorkshopStage.Register("Workshop paint windows", PaintScreen.BuildWindows, CarView.Paint, () => PaintScreen.Smoked);
        WorkshopStage.Register("Workshop paint rims", PaintScreen.BuildRims, CarView.PaintWheels, () => PaintScreen.Bronze);
        // SitInside goes along as an extra action because the interior is to be seen from within,
        // although the CarView is the same as for the outer paint.
        WorkshopStage.Register("Workshop paint interior", PaintScreen.BuildInterior, CarView.Paint, () => PaintScreen.Cognac, WorkshopStage.SitInside);
        WorkshopStage.Register("Workshop body kit", BodyKitScreen.Build, CarView.Front, () => BodyKitScreen.WithBumper);
        WorkshopStage.Register("Workshop body kit skirts", BodyKitScreen.BuildSkirts, CarView.Side, () => BodyKitScreen.WithSkirts);
        WorkshopStage.Register("Workshop wheels", WheelsScreen.Build, CarView.FrontWheel, () => WheelsScreen.Previewed);
        WorkshopStage.Register("Workshop brakes", BrakesScreen.BuildDiscs, CarView.FrontWheel, () => BrakesScreen.Previewed);
        WorkshopStage.Register("Workshop calipers", BrakesScreen.BuildCalipers, CarView.FrontWheel, () => BrakesScreen.Turned);
        // The plate gets by with a name, a builder and a view; the state and the action may both
        // be left out.
        WorkshopStage.Register("Workshop plate", PlateScreen.Build, CarView.Plate);
        WorkshopStage.Register("Workshop exhaust", PartsScreen.BuildExhausts, CarView.Exhaust, () => PartsScreen.WithExhaust);
        WorkshopStage.Register("Workshop hood", PartsScreen.BuildHoods, CarView.FrontHood, () => PartsScreen.WithHood);
        // The action is passed by name because the function before it is left out: the flag is
        // added by AddFlag rather than supplied as a state.
        WorkshopStage.Register("Workshop flag", PartsScreen.BuildFlags, CarView.Flag, then: PartsScreen.AddFlag);
        WorkshopStage.Register("Workshop too expensive", PaintScreen.BuildTooExpensive, CarView.Paint, () => PaintScreen.Chrome);
        WorkshopStage.Register("Workshop crate", WheelsScreen.BuildCrate, CarView.RearWheel, () => WheelsScreen.RearOnly);
        WorkshopStage.Register("Workshop lightbar", LightsScreen.BuildLightbar, CarView.Lightbar, then: LightsScreen.AddLightbar);
        WorkshopStage.Register("Workshop neon", LightsScreen.BuildNeon, CarView.Neon, then: LightsScreen.AddNeon);
        WorkshopStage.Register("Workshop strobes", LightsScreen.BuildStrobes, CarView.Strobes, then: LightsScreen.AddStrobes);
        WorkshopStage.Register("Workshop spoiler", SpoilerScreen.Build, CarView.Spoiler, () => SpoilerScreen.Previewed);
        // With(...) stands inside the lambda, so the livery is put together on the call and not at
        // registration.
        WorkshopStage.Register("Vinyl shop", VinylScreen.BuildShop, CarView.Door, () => ExampleLiveries.With(ExampleLiveries.Shark));
        WorkshopStage.Register("Vinyl text", VinylScreen.BuildText, CarView.Door, () => ExampleLiveries.With(ExampleLiveries.Word));
        WorkshopStage.Register("Vinyl group", VinylScreen.BuildGroup, CarView.Door, () => ExampleLiveries.With(ExampleLiveries.Number));
        WorkshopStage.Register("Vinyl save group", VinylScreen.BuildSaveGroup, CarView.Door, () => ExampleLiveries.With(ExampleLiveries.Number));
        // WithBanner is handed over as the method itself, without a lambda, and BringDay follows
        // as the extra action.
        WorkshopStage.Register("Vinyl windows", VinylScreen.BuildWindows, CarView.Windscreen, ExampleLiveries.WithBanner, WorkshopStage.BringDay);
        // The four steps tell one purchase: the list shows the state Before, and from the preview
        // on the state is After. The last step turns from the front wheel to the whole paint view.
        WorkshopStage.Register("Purchase 1 list", PurchaseFlow.BuildList, CarView.FrontWheel, () => PurchaseFlow.Before);
        WorkshopStage.Register("Purchase 2 preview", PurchaseFlow.BuildPreview, CarView.FrontWheel, () => PurchaseFlow.After);
        WorkshopStage.Register("Purchase 3 bought", PurchaseFlow.BuildBought, CarView.FrontWheel, () => PurchaseFlow.After);
        WorkshopStage.Register("Purchase 4 done", PurchaseFlow.BuildDone, CarView.Paint, () => PurchaseFlow.After);
        WorkshopStage.Register("Sheet cards", WorkshopSheets.BuildCards, CarView.Paint);
        WorkshopStage.Register("Sheet colors", WorkshopSheets.BuildColors, CarView.Paint);
        WorkshopStage.Register("Sheet confirmations", WorkshopSheets.BuildConfirmations, CarView.Paint);
    }
}
