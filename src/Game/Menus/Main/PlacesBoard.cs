/*
 * Builds the list of destinations and keeps a figure beside four of them. The figures of Garage
 * and Inventory are worked out again when the board is enabled or the user details change.
 * Progress is counted each frame, and the crates for Store about once a second. The number of
 * parts fitted to a car is cached until that car is written again.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Menus.Main;

/// <summary>The places to go from the main menu, like a road sign, with a figure for each.</summary>
public sealed class PlacesBoard : Component
{
    const float Inset = 17; // aligns the icons with the margin; a row's highlight reaches beyond it

    [Needed] public PlaceLook Garage = null!, Store = null!, Inventory = null!, Progress = null!;

    readonly Dictionary<string, int> fitted = []; // number of parts by car, cached because reading every save takes a frame
    /// <summary>
    /// The counts last written to the signs. They start at 0, which matches an empty figure, and
    /// shownCrates also decides where the Store button leads.
    /// </summary>
    int shownReady, shownCrates;
    /// <summary>
    /// In unscaled seconds; 0 makes the first frame count the crates at once.
    /// </summary>
    double nextLookAtCrates;

    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;

    public static void Build(Area screen)
    {
        var board = screen.Column(2, "Places").Hang(At.Left, 216 + Inset + 14, x: Surfaces.Margin - Inset, y: 48);
        var garage = board.Place("Garage", Icons.Garage, static () => Menu.GoGarage());
        board.Place("Tuning", Icons.Wrench, static () => Menu.GoTuning());
        // The button needs the component and the component needs the button. The lambda captures
        // the variable, not its value, so it finds the component assigned at the end of Build.
        PlacesBoard places = null!;
        var store = board.Place("Store", Icons.Store, () => places.GoStore());
        var progress = board.Place("Progress", Icons.Tasks, static () => Menu.GoToTasks());
        var inventory = board.Place("Inventory", Icons.Crate, static () => Menu.GoInventoryTab());
        board.Place("Friends", Icons.Players, static () => Menu.GoToFriends());
        places = board.Object.Add<PlacesBoard>(made => (made.Garage, made.Store, made.Inventory, made.Progress) = (garage, store, inventory, progress));
    }

    /// <summary>Opens the crates directly if one of them is ready.</summary>
    void GoStore()
    {
        if (shownCrates > 0) StoreManager.OpenCrates();
        else Menu.GoStore();
    }

    /// <summary>
    /// Subscribed until destruction and not just while enabled: a car written while the board is
    /// hidden would otherwise leave an old count in the cache.
    /// </summary>
    protected override void Created() => CarJsonHandler.CarWritten += ForgetFitted;
    protected override void Destroyed() => CarJsonHandler.CarWritten -= ForgetFitted;

    void ForgetFitted(string ownedCarKey) => fitted.Remove(ownedCarKey);

    protected override void Enabled()
    {
        UserDetailsJsonHandler.OnUserDetailsChanged += Refresh;
        Refresh();
    }

    protected override void Disabled() => UserDetailsJsonHandler.OnUserDetailsChanged -= Refresh;

    void Refresh()
    {
        Garage.Figure = Count(UserDetails.Instance?.OwnedCarKeys.Count ?? 0);
        // Parts on cars plus spare ones: two cars with 5 and 7 fitted parts and spares of 3 and 1
        // give 16.
        Inventory.Figure = Count(UserDetails.Instance is { } user
            ? user.OwnedCarKeys.Sum(CountFitted) + InventoryPanelManager.FindSpare(user).Sum(static owned => owned.Count) : 0);
    }

    int CountFitted(string ownedCarKey) =>
        fitted.TryGetValue(ownedCarKey, out int known) ? known : fitted[ownedCarKey] = InventoryPanelManager.FindFitted(ownedCarKey).Count;

    protected override void Frame()
    {
        ShowReady(Progress, ProgressPanelManager.CountReady(), ref shownReady);
        if (Clock.UnscaledTime < nextLookAtCrates) return;
        nextLookAtCrates = Clock.UnscaledTime + 1;
        ShowReady(Store, CountReadyCrates(), ref shownCrates);
    }

    static void ShowReady(PlaceLook place, int ready, ref int shown)
    {
        // The sign is touched only when the count changes. The ref gives each place its own
        // remembered count, so the two callers don't disturb each other.
        if (ready == shown) return;
        shown = ready;
        (place.Figure, place.Calls) = (ready > 0 ? $"{ready} ready" : "", ready > 0);
    }

    /// <summary>Crates that can be opened now for free.</summary>
    static int CountReadyCrates()
    {
        int ready = 0;
        // Two owned crates of a kind and an open free claim count as 3. Without a database the
        // result is 0.
        foreach (var crate in References.CrateDatabase?.crates ?? [])
            ready += CrateService.GetOwnedCount(crate) + (CrateService.CanClaimFree(crate, out _) ? 1 : 0);
        return ready;
    }

    static string Count(int amount) => amount > 0 ? $"{amount:N0}" : "";
}
