/*
 * Builds the row of balances and icon buttons, and keeps the buttons in step with the menu. Build
 * wires the clicks and hands the three buttons to the component. From Started until Destroyed the
 * component listens to Menu.Redrawn, and shows the buttons only while the menu state is Main. The
 * balances are left alone by this and are tied to their currencies through BalanceText.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Social;

namespace Kestrava.Game.Menus.Main;

/// <summary>At the top right of every menu screen: the balances and, in the main menu, the buttons for messages, settings and quitting.</summary>
public sealed class MenuWallet : Component
{
    const float ButtonSize = 36;

    [Needed] public Button Settings = null!, Bell = null!, Quit = null!;

    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;

    public static void Build(Area screen)
    {
        screen.Object.Add<FocusFrame>();
        var row = screen.Row(2, name: "Wallet").Hang(At.TopRight, x: Surfaces.Margin - 10, y: 28);
        foreach (var currency in (CurrencyType[])[CurrencyType.Cash, CurrencyType.Gold, CurrencyType.Gem]) AddBalance(row, currency);
        var bell = row.IconButton(Icons.Bell, ButtonSize);
        bell.Clicked += InboxPanel.Open;
        var settings = row.IconButton(Icons.Settings, ButtonSize);
        settings.Clicked += static () => Menu.GoSettings();
        var quit = row.IconButton(Icons.Ignition, ButtonSize);
        quit.Clicked += QuitQuestion.Ask;
        quit.AddEscape();
        foreach (var button in (Button[])[bell, settings, quit])
            button.Get<ExpandedTapTarget>()!.minSize.X = ButtonSize; // a wider one would cover the edge of its neighbour
        // The tuple is in the order settings, bell, quit, while the row shows the bell first; both
        // sides of the assignment must keep the same order.
        screen.Object.Add<MenuWallet>(wallet => (wallet.Settings, wallet.Bell, wallet.Quit) = (settings, bell, quit));
    }

    /// <summary>Pressing a balance opens the store where the currency is sold.</summary>
    static void AddBalance(Area row, CurrencyType currency)
    {
        var balance = row.Pressable("Balance", PressGround.None, 10).AsRow(9);
        balance.Area.SizeDelta = new(0, 40);
        balance.LeadsAway = true;
        balance.Clicked += () => StoreManager.OpenForCurrency(currency);
        var text = balance.Area.Text("", Letters.BodyBold);
        text.HasShadow = true;
        balance.Area.Icon(Icons.Plus, 11, Ink.Faint);
        balance.Object.Add<BalanceText>(shown => (shown.Text, shown.Currency) = (text, currency));
    }

    protected override void Started() => Menu.Redrawn += Follow;

    protected override void Destroyed()
    {
        // The manager can be gone before this component when the menu is torn down, and Menu would
        // then be null.
        if (MenuTransitionManager.Instance != null) Menu.Redrawn -= Follow;
    }

    void Follow()
    {
        // Only the buttons' own objects are switched, not the row, so the balances stay visible on
        // the other screens.
        foreach (var button in (Button[])[Settings, Bell, Quit]) button.Object.SetActive(Menu.CurrentState == MenuState.Main);
    }

    /// <summary>
    /// The number of waiting messages is polled each frame, so no event has to announce a change.
    /// </summary>
    protected override void Frame() => Bell.Get<ButtonLook>()!.Badge = InboxPanel.Waiting;
}
