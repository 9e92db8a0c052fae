/*
 * Shows a balance and counts to each new one from the amount last on screen. Enabling a text and
 * the currency event only store the balance in a waiting field; the frame step takes it once the
 * canvas is enabled and starts the count. The last shown amounts are static, so a text opened
 * later starts from what another one showed and counts the difference.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Tweens;

namespace Kestrava.Game.Economy;

/// <summary>Shows the player's balance in one currency. Changes count up in green or down in red.</summary>
public sealed class BalanceText : Component
{
    const string CurrencyIncreaseColor = "#65E890", CurrencyDecreaseColor = "#FF7474";

    [Needed] public Text Text = null!;
    public CurrencyType Currency;

    /// <summary>
    /// Indexed by the currency's number, so it needs a place for each one. Null means not shown
    /// yet: the first balance then appears without a count.
    /// </summary>
    static readonly int?[] seen = new int?[3]; // the amount last shown of each currency, shared by all these texts

    int? waiting; // new balance, to be counted to as soon as the canvas is visible
    Canvas? canvas;
    MiniTween? counting;

    /// <summary>Adds a plain balance text for each currency.</summary>
    public static void AddAll(Area row)
    {
        for (var currency = CurrencyType.Cash; currency <= CurrencyType.Gem; currency++)
        {
            // A for loop shares one variable between its rounds, so the lambda captures this copy.
            var of = currency;
            var amount = row.Text("", Letters.BodyBold);
            amount.HasShadow = true;
            amount.Object.Add<BalanceText>(balance => (balance.Text, balance.Currency) = (amount, of));
        }
    }

    protected override void Enabled()
    {
        canvas = Object.FindInParents<Canvas>();
        CurrencyManager.OnCurrencyChanged += OnCurrencyChanged;
        int balance = CurrencyManager.GetBalance(Currency);
        Text.Content = FormatCurrencyText((int)Currency, seen[(int)Currency] ?? balance);
        // Set even if nothing changed, because only the display step that follows records the
        // amount as seen.
        waiting = balance;
    }

    protected override void Disabled()
    {
        CurrencyManager.OnCurrencyChanged -= OnCurrencyChanged;
        Stop();
    }

    void OnCurrencyChanged(CurrencyType type, int balance)
    {
        if (type == Currency) waiting = balance;
    }

    protected override void Frame()
    {
        // Only the newest balance waits, so several changes under a hidden canvas become one
        // count. Without a canvas above it, the text counts at once.
        if (waiting is not { } balance || canvas != null && !canvas.IsEnabled) return;
        waiting = null;
        AnimateCurrency(balance);
    }

    void AnimateCurrency(int target)
    {
        Stop();
        int start = seen[(int)Currency] ?? target;
        if (start == target)
        {
            UpdateCurrencyDisplay(target);
            return;
        }
        string color = start < target ? CurrencyIncreaseColor : CurrencyDecreaseColor;
        Text.Transform.PunchScale(Motion.CountPunch, Motion.Count);
        // From 500 to 800, a part of 0.5 shows 650. The difference is taken as double because it
        // could overflow an int. The last call passes no colour, which ends the green or red.
        counting = MiniTweenRunner.Instance.Register(new MiniTween(Motion.Count,
                part => UpdateCurrencyDisplay((int)Math.Round(start + Maths.Clamp01(part) * ((double)target - start)), color), () => this != null, this)
            .SetEase(Ease.OutCubic).SetIgnoreTimeScale(true).OnComplete(() => UpdateCurrencyDisplay(target)));
    }

    void Stop()
    {
        counting?.Kill();
        Text.Transform.KillTweens(complete: true);
    }

    void UpdateCurrencyDisplay(int amount, string? color = null)
    {
        // Stored at each step, so that a count begun midway continues from the visible number.
        seen[(int)Currency] = amount;
        Text.Content = FormatCurrencyText((int)Currency, amount, color);
    }

    internal static string FormatCurrencyText(int spriteIndex, int amount, string? color = null) =>
        color is null ? $"<sprite={spriteIndex}> {amount:N0}" : $"<sprite={spriteIndex}> <color={color}>{amount:N0}</color>";

    static BalanceText() => Statics.ResetWith(static () => Array.Clear(seen));
}
