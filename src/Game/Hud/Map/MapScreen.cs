/*
 * Builds the large map and everything on it, then hands back the MinimapRuntime that opens and
 * closes it. New makes one host object with the runtime and the navigation adapter, and its local
 * Build fills the panel under that host. Along the way Build hands the adapter its view,
 * crosshair, texts and button, so the adapter depends on the whole build having run. The controls
 * keep little state of their own: zoom goes to the runtime, the picking of a destination to the
 * adapter, and the hiding of pins to MapPlaces.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus;

namespace Kestrava.Game.Hud.Map;

/// <summary>The large map of the island, for looking around and picking a destination.</summary>
public static class MapScreen
{
    /// <summary>
    /// The zoom step is a factor, so one press of plus and one of minus cancel out unless a limit
    /// was reached in between.
    /// </summary>
    const float PanelWidth = 264, ZoomStep = 1.4f;

    /// <summary>Builds the map closed. The object that follows the route stays active, because the small map shows the route too.</summary>
    public static MinimapRuntime New(int order, SceneObject parent, IslandMap hudMap)
    {
        var host = new SceneObject("Map", parent);
        MinimapRuntime runtime = null!;
        MinimapNavigationAdapter navigation = null!;
        Templates.Build(() =>
        {
            runtime = host.Add<MinimapRuntime>();
            navigation = host.Add<MinimapNavigationAdapter>();
            (navigation.runtime, navigation.hudMap) = (runtime, hudMap);
            // Build writes into runtime and navigation, so both must be assigned before this call.
            runtime.minimapUIRoot = MenuPanel.Build("Map", order, Build, host);
        });
        return runtime;

        void Build(Area screen)
        {
            var map = runtime.expandedRenderer = screen.Child<IslandMap>("Island");
            (map.Names, map.PinSize, map.CatchesTouches) = (MapPlaces.Names, 23, true);
            map.Area.Fill();
            // The view reports taps through its MapClicked event, which the adapter listens to
            // once it is enabled.
            navigation._expandedView = map.Object.Add<ExpandedMinimapView>(view => view.runtime = runtime);
            var cross = screen.Child("Cross").Hang(At.Middle, 44, 44);
            // The adapter and the drawn cross share this one MapAim, so what is drawn matches what
            // picks the place.
            navigation.aim = cross.Object.Add<MapAim>(aim => aim.Map = runtime);
            cross.Object.Add<MapCross>(look => look.Aim = navigation.aim);
            AddKinds(screen, map);
            AddNavigation(screen, navigation);
            AddZoom(screen, runtime);
            screen.Object.Add<MapPins>(pins => pins.Map = map);
        }
    }

    /// <summary>
    /// The field of view is half the visible height in metres, so dividing by the step zooms in.
    /// From 500, plus gives about 357, and the next press would give 255, but SetFieldOfView stops
    /// at the minimum of 300.
    /// </summary>
    static void AddZoom(Area screen, MinimapRuntime runtime)
    {
        var row = screen.Row(8, name: "Zoom").Hang(At.BottomRight, x: Surfaces.Margin, y: Surfaces.Margin);
        Add(Icons.Plus, () => runtime.SetFieldOfView(runtime.FieldOfView / ZoomStep));
        Add(Icons.Minus, () => runtime.SetFieldOfView(runtime.FieldOfView * ZoomStep));
        Add(Icons.You, runtime.RecenterOnPlayer).IsFirst = true;

        Button Add(Icon icon, Action act)
        {
            var button = row.Pressable("Zoom", PressGround.Veil, 14);
            button.Area.SizeDelta = new(48);
            button.Clicked += act;
            button.Area.Icon(icon, 20);
            return button;
        }
    }

    /// <summary>Adds the list of pin kinds; pressing one hides or shows it.</summary>
    static void AddKinds(Area screen, IslandMap map)
    {
        var panel = screen.VeilPanel("Kinds", 8, 2).Hang(At.TopLeft, PanelWidth, x: Surfaces.Margin, y: 88);
        foreach (var kind in MapPlaces.Kinds)
        {
            var row = panel.Pressable(kind.Name, PressGround.None, 8).AsRow(12);
            row.Area.SizeDelta = new(0, 40);
            var sign = row.Area.Signboard(kind.Icon, kind.Color, 26);
            var name = row.Area.Text(kind.Name, Letters.BodyBold);
            name.Area.Grow = 1;
            var mark = row.Area.Icon(Icons.Check, 13);
            // The state is in the kind, not in the row, so it has to turn before Show reads it.
            // The pins are updated here at once, without waiting for the next frame of MapPins.
            row.Clicked += () =>
            {
                kind.Turn();
                Show();
                MapPlaces.Show(map.Pins);
            };
            // Gives the row its first look from the kind's present state, since a kind may already
            // be hidden when the map is built.
            Show();

            // Each pass of the loop has its own kind, sign, name and mark, so a press repaints
            // only its own row.
            void Show()
            {
                sign.Color = kind.IsShown ? kind.Color : Ink.Light.WithAlpha(40);
                name.Color = kind.IsShown ? Ink.Text : Ink.Faint;
                (mark.Icon, mark.Color) = kind.IsShown ? (Icons.Check, Ink.Success) : (Icons.Close, Ink.Faint);
            }
        }
    }

    /// <summary>
    /// Both texts start empty because the adapter's RefreshButton writes them. It also hides the
    /// parent of the button when navigation is impossible, so putting the button in another
    /// container would change what disappears.
    /// </summary>
    static void AddNavigation(Area screen, MinimapNavigationAdapter navigation)
    {
        var panel = screen.VeilPanel("Navigation", 16).Hang(At.BottomLeft, PanelWidth, x: Surfaces.Margin, y: Surfaces.Margin);
        var words = panel.Column(5);
        navigation.title = words.Text("", Letters.Lead);
        navigation.says = words.Text("", Letters.Label, Ink.Soft);
        navigation.says.Wraps = true;
        navigation._navigateButton = panel.Button("Navigate", Icons.Pin, ButtonKind.Main);
        navigation._navigateButton.Area.SizeDelta = new(0, 48);
    }

    /// <summary>Updates the pins while the map is open, because players move.</summary>
    sealed class MapPins : Component
    {
        public IslandMap Map = null!;

        protected override void Frame() => MapPlaces.Show(Map.Pins);
    }
}
