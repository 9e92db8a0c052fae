using Kestrava.Engine.Interface;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus;

namespace Kestrava.Game.Tests.Menus;

public class MenuTransitionTests
{
    /// <summary>A screen with pages of its own.</summary>
    sealed class Pages : Component, IMenuInternalBackHandler, IMenuVisit
    {
        public int Depth, Visits;

        public bool HasInternalBack => Depth > 0;
        public string InternalBackLabel => "Categories";
        public bool HandleBackButton() => Depth-- > 0;
        public void EndVisitIfActive() => Visits++;
    }

    readonly MenuTransitionManager menu;
    readonly Pages upgrades;
    readonly Button back;

    public MenuTransitionTests()
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        GameState.IsInMenu = true;
        back = PersistentMenuBackButton.Build(Canvas.New("Head").Area).primaryBackButton.button!;
        SceneObject Panel(string name) => MenuPanel.Build(name, 0, _ => { });
        menu = new SceneObject("menu").Add<MenuTransitionManager>(menu =>
        {
            (menu.mainPanel, menu.tuningPanel, menu.upgradePanel, menu.profilePanel) = (Panel("main"), Panel("tuning"), Panel("upgrade"), Panel("profile"));
        });
        upgrades = menu.upgradePanel!.Add<Pages>();
        GameLoop.Step(0.01f);
        menu.StartUI();
    }

    string? Label => back.Object.IsActive ? back.Get<ButtonLook>()!.Label : null;

    [Fact]
    public void Back_always_names_where_it_leads()
    {
        Assert.Null(Label);
        Assert.False(menu.NavigateTo(MenuState.Main)); // is there already
        menu.GoTuning();
        menu.GoUpgrade();
        upgrades.Depth = 2;
        menu.RefreshBackButtonState();
        var seen = new List<string?>();
        for (int i = 0; i < 4; i++)
        {
            seen.Add(Label);
            back.Press();
        }
        Assert.Equal(["Categories", "Categories", "Tuning", "Menu"], seen);
        Assert.Equal((MenuState.Main, null, 1), (menu.CurrentState, Label, upgrades.Visits));
        Assert.True(menu.mainPanel!.IsActive && !menu.upgradePanel!.IsActive && !menu.tuningPanel!.IsActive);
    }

    [Fact]
    public void A_tab_is_one_step_from_the_menu_however_one_came()
    {
        menu.GoTuning();
        menu.NavigateTo(MenuState.Profile);
        menu.GoUpgradeTab();
        Assert.Equal("Menu", Label);
        menu.GoToMainMenu();
        Assert.Null(Label);
    }
}
