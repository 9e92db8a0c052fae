/*
 * Drives the menu's transitions and its shared back button without a display, to check where the
 * button leads and what it says. The constructor puts the game in the menu, builds the back button
 * and four panels, adds a fake screen to the upgrade panel and starts the interface. The tests
 * then navigate through the manager, press the button and compare its label, the current state and
 * the focus. The fake screen stands for one with inner pages: its depth decides whether a press
 * stays inside it.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Profile;

namespace Kestrava.Game.Tests.Menus;

public class MenuTransitionTests
{
    /// <summary>A screen with pages of its own.</summary>
    sealed class Pages : Component, IMenuInternalBackHandler, IMenuVisit
    {
        public int Depth, Visits;
        public SceneObject? FirstPage;

        public bool HasInternalBack => Depth > 0;
        public string InternalBackLabel => "Categories";

        /// <summary>
        /// Compares before it decrements: from a depth of 2, successive calls return true, true and
        /// false.
        /// </summary>
        public bool HandleBackButton()
        {
            if (FirstPage != null) FirstPage.SetActive(true);
            return Depth-- > 0;
        }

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

    /// <summary>
    /// Null stands for a hidden button, so one value checks both its visibility and its text.
    /// </summary>
    string? Label => back.Object.IsActive ? back.Get<ButtonLook>()!.Label : null;

    [Fact]
    public void The_back_button_names_the_screen_it_leads_to()
    {
        Assert.Null(Label);
        Assert.False(menu.NavigateTo(MenuState.Main)); // is there already
        menu.GoTuning();
        menu.GoUpgrade();
        upgrades.Depth = 2;
        // Setting the depth tells the menu nothing, so the label has to be refreshed by hand.
        menu.RefreshBackButtonState();
        var seen = new List<string?>();
        for (int i = 0; i < 4; i++)
        {
            // The label is read before the press: depths 2 and 1 give Categories, depth 0 gives
            // the previous screen, and the fourth press leaves Tuning.
            seen.Add(Label);
            back.Press();
        }
        Assert.Equal(["Categories", "Categories", "Tuning", "Menu"], seen);
        Assert.Equal((MenuState.Main, null, 1), (menu.CurrentState, Label, upgrades.Visits));
        Assert.True(menu.mainPanel!.IsActive && !menu.upgradePanel!.IsActive && !menu.tuningPanel!.IsActive);
    }

    [Fact]
    public void From_a_tab_the_back_button_always_leads_to_the_main_menu()
    {
        menu.GoTuning();
        menu.NavigateTo(MenuState.Profile);
        menu.GoUpgradeTab();
        Assert.Equal("Menu", Label);
        menu.GoToMainMenu();
        Assert.Null(Label);
    }

    [Fact]
    public void Going_back_from_a_page_focuses_the_button_that_opened_it()
    {
        menu.GoUpgrade();
        var first = Area.Of(upgrades).Child("First page");
        Button engine = first.Button("Engine"), tyres = first.Button("Tyres");
        upgrades.FirstPage = first.Object;
        tyres.Clicked += () =>
        {
            // Hides the page that holds the focused button, so the focus has to leave it and be
            // restored later.
            first.Object.SetActive(false);
            upgrades.Depth = 1;
            menu.RefreshBackButton();
        };
        Focus.Set(tyres);
        tyres.Press();
        GameLoop.Step(0.01f);
        Assert.NotSame(tyres, Focus.Current);
        back.Press();
        GameLoop.Step(0.01f);
        Assert.Same(tyres, Focus.Current);
    }

    [Fact]
    public void The_change_name_panel_filters_invalid_text_and_Back_closes_only_the_panel()
    {
        var screen = Area.Of(menu.profilePanel!);
        PlayerProfilePanelManager.Build(screen);
        var profile = screen.Object.Get<PlayerProfilePanelManager>()!;
        menu.NavigateTo(MenuState.Profile);
        profile.ShowChangeNamePanel();
        profile.newUsernameInput.Write(" \u0645\u062d Bob\n\U0001F600" + new string('x', 100));
        // Sixteen characters remain, 3 of Bob and 13 of the 100 x; the leading space, the Arabic
        // letters, the line break and the emoji are gone.
        Assert.Equal("Bob" + new string('x', 13), profile.newUsernameInput.Text);
        back.Press();
        Assert.Equal((MenuState.Profile, true, "Menu"), (menu.CurrentState, profile.mainProfilePanel.IsActive, Label));
    }
}
