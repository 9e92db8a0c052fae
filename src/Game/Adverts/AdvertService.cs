namespace Kestrava.Game.Adverts;

/// <summary>One between two screens, and one that pays the player who sees it whole.</summary>
public enum AdvertFormat { Interstitial, Rewarded }

/// <summary>
/// Who brings adverts. This one stands in where the platform has none: the island's own posters, which earn nothing. Without a screen to show them on,
/// every load fails, as it does without a connection.
/// </summary>
public sealed class AdvertService
{
    public const string Name = "house";

    readonly bool[] isLoaded = new bool[2];

    /// <summary>Shows a poster over everything, and tells at its end whether it was seen whole.</summary>
    public static Action<Action<bool>>? Screen { get; set; }

    public event Action? Initialized;
    public event Action<AdvertFormat>? Loaded, LoadFailed, RewardReceived, Hidden, DisplayFailed;
    public event Action<AdvertFormat, double>? RevenuePaid;

    /// <summary>The player's number is for services that count; this one doesn't.</summary>
    public void Initialize(string userId) => Initialized?.Invoke();

    public bool IsReady(AdvertFormat format) => isLoaded[(int)format];

    public void Load(AdvertFormat format)
    {
        isLoaded[(int)format] = Screen is not null;
        (Screen is null ? LoadFailed : Loaded)?.Invoke(format);
    }

    public void Show(AdvertFormat format)
    {
        isLoaded[(int)format] = false;
        if (Screen is null)
        {
            DisplayFailed?.Invoke(format);
            return;
        }
        RevenuePaid?.Invoke(format, 0);
        Screen(wasSeen =>
        {
            if (wasSeen && format == AdvertFormat.Rewarded) RewardReceived?.Invoke(format);
            Hidden?.Invoke(format);
        });
    }
}
