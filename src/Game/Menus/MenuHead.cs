using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus;

/// <summary>Top left on every screen but the main menu: the way back, and the name of this place.</summary>
public sealed class MenuHead : Component
{
    [Needed] public Text Title = null!;
    [Needed] public SceneObject Balances = null!; // over the road, while the car is worked on; the menu has its own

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
        var menu = MenuTransitionManager.Instance;
        bool isNamed = GameState.IsInMenu && menu != null && menu.CurrentState != MenuState.Main
            && !(menu.CarGarageManager is CarGarageManager garage && garage.IsInitialCarSelection); // that screen asks a question of its own
        Balances.SetActive(!GameState.IsInMenu && TuningDetailsManager.Instance != null && TuningDetailsManager.Instance.IsOpen);
        Title.Content = isNamed ? menu!.CurrentTitle : "";
    }
}
