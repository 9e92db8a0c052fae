using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Tweens;

namespace Kestrava.Game.Economy;

/// <summary>What the player owns in one currency. A change counts up in green or down in red.</summary>
public sealed class BalanceText : Component
{
    const string CurrencyIncreaseColor = "#65E890", CurrencyDecreaseColor = "#FF7474";

    [Needed] public Text Text = null!;
    public CurrencyType Currency;

    int displayed;
    MiniTween? counting;

    /// <summary>One for each currency, where nothing but the amounts is wanted.</summary>
    public static void AddAll(Area row)
    {
        for (var currency = CurrencyType.Cash; currency <= CurrencyType.Gem; currency++)
        {
            var of = currency;
            var amount = row.Text("", Letters.BodyBold);
            amount.HasShadow = true;
            amount.Object.Add<BalanceText>(balance => (balance.Text, balance.Currency) = (amount, of));
        }
    }

    protected override void Enabled()
    {
        CurrencyManager.OnCurrencyChanged += OnCurrencyChanged;
        Stop();
        Show(CurrencyManager.GetBalance(Currency));
    }

    protected override void Disabled()
    {
        CurrencyManager.OnCurrencyChanged -= OnCurrencyChanged;
        Stop();
    }

    void OnCurrencyChanged(CurrencyType type, int balance)
    {
        if (type == Currency) CountTo(balance);
    }

    /// <summary>Counts an amount once more that has been added already, for whoever comes to see it only now.</summary>
    public static void CountUp(CurrencyType currency, int added)
    {
        var shown = new List<BalanceText>();
        SceneLoader.FindAll(shown);
        foreach (var balance in shown)
        {
            if (balance.Currency != currency || !balance.IsActiveAndEnabled) continue;
            balance.displayed = CurrencyManager.GetBalance(currency) - added;
            balance.CountTo(CurrencyManager.GetBalance(currency));
        }
    }

    void CountTo(int target)
    {
        Stop();
        int start = displayed;
        if (start == target) return;
        string color = start < target ? CurrencyIncreaseColor : CurrencyDecreaseColor;
        Text.Transform.PunchScale(Motion.CountPunch, Motion.Count);
        counting = MiniTweenRunner.Instance.Register(new MiniTween(Motion.Count,
                part => Show((int)Math.Round(start + Maths.Clamp01(part) * ((double)target - start)), color), () => this != null, this)
            .SetEase(Ease.OutCubic).SetIgnoreTimeScale(true).OnComplete(() => Show(target)));
    }

    void Stop()
    {
        counting?.Kill();
        Text.Transform.KillTweens(complete: true);
    }

    void Show(int amount, string? color = null)
    {
        displayed = amount;
        Text.Content = FormatCurrencyText((int)Currency, amount, color);
    }

    internal static string FormatCurrencyText(int spriteIndex, int amount, string? color = null) =>
        color is null ? $"<sprite={spriteIndex}> {amount:N0}" : $"<sprite={spriteIndex}> <color={color}>{amount:N0}</color>";
}
