using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Menus.Main;

/// <summary>A distance board: where to, and how much is there.</summary>
public sealed class PlacesBoard : Component
{
    const float Inset = 17; // the icons stand on the margin, and the light of a row reaches beyond it

    [Needed] public PlaceLook Garage = null!, Inventory = null!, Progress = null!;

    int shownReady;

    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;

    public static void Build(Area screen)
    {
        var board = screen.Column(2, "Places").Hang(At.Left, 264 + Inset + 14, x: Surfaces.Margin - Inset, y: 48);
        var garage = board.Place("Garage", Icons.Garage, static () => Menu.GoGarage());
        board.Place("Tuning", Icons.Wrench, static () => Menu.GoTuning());
        board.Place("Store", Icons.Store, static () => Menu.GoStore());
        var progress = board.Place("Progress", Icons.Tasks, static () => Menu.GoToTasks());
        var inventory = board.Place("Inventory", Icons.Crate, static () => Menu.GoInventoryTab());
        board.Place("Friends", Icons.Players, static () => Menu.GoToFriends());
        board.Object.Add<PlacesBoard>(places => (places.Garage, places.Inventory, places.Progress) = (garage, inventory, progress));
    }

    protected override void Enabled()
    {
        UserDetailsJsonHandler.OnUserDetailsChanged += Refresh;
        Refresh();
    }

    protected override void Disabled() => UserDetailsJsonHandler.OnUserDetailsChanged -= Refresh;

    void Refresh()
    {
        Garage.Figure = Count(UserDetails.Instance?.OwnedCarKeys.Count ?? 0);
        Inventory.Figure = Count(UserDetails.Instance is { } user ? InventoryPanelManager.FindSpare(user).Sum(static owned => owned.Count) : 0);
    }

    protected override void Frame()
    {
        int ready = ProgressPanelManager.CountReady();
        if (ready == shownReady) return;
        shownReady = ready;
        (Progress.Figure, Progress.Calls) = (ready > 0 ? $"{ready} ready" : "", ready > 0);
    }

    static string Count(int amount) => amount > 0 ? $"{amount}" : "";
}
