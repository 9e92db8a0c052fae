/*
 * Passes each impression that a BillboardService reports on to the analytics, converting the
 * revenue and filling in a missing currency. Initialize supplies the service, and the handler is
 * then attached and detached as the component is enabled and disabled.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.Analytics;

namespace Kestrava.Game.Adverts;

/// <summary>Logs views of billboards with the same event as other adverts.</summary>
public sealed class BillboardInGameAdsController : Component
{
    const double RevenueCentsPerCurrencyUnit = 100;
    const string UsualCurrency = "USD";

    BillboardService? service;
    bool _subscribed;

    public void Initialize(BillboardService billboards)
    {
        if (service != null) return;
        service = billboards;
        Subscribe();
    }

    protected override void Enabled() => Subscribe();

    protected override void Disabled()
    {
        if (!_subscribed) return;
        _subscribed = false;
        service!.Impression -= HandleImpression;
    }

    void Subscribe()
    {
        // Enabled can run before Initialize has supplied a service, in which case Initialize
        // subscribes later. The flag prevents a second subscription, which would log each view
        // twice.
        if (_subscribed || service == null) return;
        _subscribed = true;
        service.Impression += HandleImpression;
    }

    /// <summary>
    /// NetRevenue arrives in hundredths, so 250 is logged as 2.5.
    /// </summary>
    public static void HandleImpression(AdvertImpression seen) => GameAnalytics.LogAdImpression(
        AdvertService.Name, seen.NetRevenue / RevenueCentsPerCurrencyUnit,
        string.IsNullOrWhiteSpace(seen.Currency) ? UsualCurrency : seen.Currency, AdvertService.Name, seen.Placement, seen.Format);
}
