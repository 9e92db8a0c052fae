using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using static Kestrava.Game.Hud.CanvasElementsManager;

namespace Kestrava.Game.Menus;

/// <summary>At the top left of every screen except the main menu, also over the road: the back button and the title.</summary>
public sealed class MenuHead : Component
{
    [Needed] public Text Title = null!;
    [Needed] public SceneObject Balances = null!; // over the road; the menu has its own

    public static MenuHead Build(Area screen)
    {
        screen.Object.Add<FocusFrame>();
        var head = screen.Row(18, name: "Head").Hang(At.TopLeft, x: Surfaces.Margin, y: 28);
        PersistentMenuBackButton.Build(head);
        var title = head.Text("", Letters.Title);
        title.HasShadow = true;
        var balances = screen.Row(18, name: "Balances").Hang(At.TopRight, x: Surfaces.Margin, y: 36);
        BalanceText.AddAll(balances);
        return head.Object.Add<MenuHead>(made => (made.Title, made.Balances) = (title, balances.Object));
    }

    protected override void Frame()
    {
        string title = GameState.IsInMenu ? NameInMenu : NameOverRoad;
        Title.Content = title;
        Balances.SetActive(!GameState.IsInMenu && title.Length > 0);
    }

    static string NameInMenu
    {
        get
        {
            var menu = MenuTransitionManager.Instance;
            bool isNamed = menu != null && menu.CurrentState != MenuState.Main
                && !(menu.CarGarageManager is CarGarageManager garage && garage.IsInitialCarSelection); // that screen has a title of its own
            return isNamed ? menu!.CurrentTitle : "";
        }
    }

    static string NameOverRoad
    {
        get
        {
            var road = CanvasElementsManager.Instance;
            if (road != null && road.ActiveOverlay is GameplayOverlay.Store or GameplayOverlay.Progress or GameplayOverlay.Friends)
                return road.ActiveOverlay.ToString(); // even if it was opened from a workshop
            return TuningDetailsManager.Instance?.IsOpen == true ? TuningDetailsManager.Instance.NameOfOpen : "";
        }
    }
}
