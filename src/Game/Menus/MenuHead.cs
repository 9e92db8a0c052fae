using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus;

/// <summary>Top left on every screen but the main menu: the way back, and the name of this place.</summary>
public sealed class MenuHead : Component
{
    [Needed] public Text Title = null!;

    public static MenuHead Build(Area screen)
    {
        screen.Object.Add<FocusFrame>();
        var head = screen.Row(18, name: "Head").Hang(At.TopLeft, x: Surfaces.Margin, y: 28);
        PersistentMenuBackButton.Build(head);
        var title = head.Text("", Letters.Title);
        title.HasShadow = true;
        return head.Object.Add<MenuHead>(made => made.Title = title);
    }

    protected override void Frame()
    {
        var menu = MenuTransitionManager.Instance;
        bool isNamed = GameState.IsInMenu && menu != null && menu.CurrentState != MenuState.Main
            && !(menu.CarGarageManager is CarGarageManager garage && garage.IsInitialCarSelection); // that screen asks a question of its own
        Title.Content = isNamed ? MenuTransitionManager.LabelOf(menu!.CurrentState) : "";
    }
}
