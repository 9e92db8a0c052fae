namespace Kestrava.Game.Adverts;

/// <summary>An advert between two screens, and one that rewards the player for seeing it to its end.</summary>
public enum AdvertFormat { Interstitial, Rewarded }

/// <summary>
/// Provides the adverts. This one is used where the platform has none: it shows the island's own posters, which earn nothing. Without a screen to show them on,
/// every load fails, as it does without a connection.
/// </summary>
public sealed class AdvertService
{
    public const string Name = "house";

    readonly bool[] isLoaded = new bool[2];

    /// <summary>Shows a poster over everything, and then calls back with whether it was seen to its end.</summary>
    public static Action<Action<bool>>? Screen { get; set; }

    public event Action? Initialized;
    public event Action<AdvertFormat>? Loaded, LoadFailed, RewardReceived, Hidden, DisplayFailed;
    public event Action<AdvertFormat, double>? RevenuePaid;

    /// <summary>The user id is for services that count views; this one does not need it.</summary>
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
