/*
 * Opens the store at its crates, scrolls the page back to the start by hand and clicks the tab
 * that is still selected, which must bring the page back to the crates.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Menus;
using Kestrava.Game.Tests.Menus;

namespace Kestrava.Game.Tests.Garage;

public sealed class StoreTests : WholeGame
{
    [Fact]
    public void Clicking_the_selected_store_tab_scrolls_back_to_its_section()
    {
        StartGameAsRichPlayer("hatch");
        MenuTransitionManager.Instance!.GoStore();
        Steps(30);
        StoreManager.OpenCrates();
        Steps(60);
        var tabs = OfStore<Choice>(static choice => choice.ChosenOption == "Crates");
        var page = OfStore<ScrollView>(static view => view.ScrollsAcross);
        float shelf = page.NormalizedPosition.X;
        Assert.True(shelf > 0.3f);
        page.NormalizedPosition = new(0, 0);
        Steps(2);

        // The point must hit the "Crates" tab, or the page would go elsewhere. Press and release
        // fall in different steps, like a real click.
        Devices.ReportMouse(Area.Of(tabs).ScreenPoint(new(0.72f, 0.5f)), Vector2.One);
        Devices.ReportMouse(MouseButton.Left, true);
        Steps(1);
        Devices.ReportMouse(MouseButton.Left, false);
        Steps(60);
        Assert.Equal(shelf, page.NormalizedPosition.X, 0.01f);
    }

    /// <summary>
    /// Find gives null when nothing matches, so a miss shows up at the caller's first use of the
    /// result.
    /// </summary>
    static T OfStore<T>(Predicate<T> isMeant) where T : class
    {
        var found = new List<T>();
        StoreManager.Active!.Object.FindInChildren(found);
        return found.Find(isMeant)!;
    }
}
