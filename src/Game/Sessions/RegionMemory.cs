/*
 * Keeps the last region reached in a field for this run and in the player's saved details for
 * later runs. A lookup prefers the field; a saved region must first pass checks of its timestamp,
 * age and country. Persisting a region fills the field and, where needed, the saved details.
 * Invalidating clears the field and blocks the saved value for the rest of the run, but leaves the
 * saved details untouched.
 */
using System.Globalization;
using Kestrava.Engine.Time;
using Kestrava.Game.Saves;
using static Kestrava.Game.Sessions.NetworkConnectionManager;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>Remembers the last region reached, across restarts while the saved value is recent enough.</summary>
sealed class RegionMemory
{
    const int CachedRegionMaxAgeHours = 24;

    string? _lastSuccessfulRegion;
    bool _persistedRegionHintConsumedThisSession;

    /// <summary>The region to try first, or null. The saved value is only offered once per run.</summary>
    public string? TryGetCachedRegionHint()
    {
        if (!string.IsNullOrEmpty(_lastSuccessfulRegion)) return _lastSuccessfulRegion;
        if (_persistedRegionHintConsumedThisSession) return null;
        if (UserDetails.Instance is not { LastConnectedRegionCode: { Length: > 0 } saved } details)
        {
            Diagnose($"region_cache_miss | reason=empty");
            return null;
        }
        // Set before the checks, so a rejected value is not examined again in this run. An empty
        // saved region returns earlier and leaves the flag unset.
        _persistedRegionHintConsumedThisSession = true;
        if (!TryGetRegionAge(details, out double hours))
        {
            Diagnose($"region_cache_miss | reason=invalid_timestamp");
            return null;
        }
        string age = hours.ToString("F1", CultureInfo.InvariantCulture), country = GetRegionCacheCountryIso2(details);
        if (hours > CachedRegionMaxAgeHours)
        {
            Diagnose($"region_cache_miss | reason=expired age_hours={age}");
            return null;
        }
        if (!IsSame(details.LastConnectedRegionCountryIso2 ?? "", country))
        {
            Diagnose($"region_cache_miss | reason=country_changed cached={details.LastConnectedRegionCountryIso2} current={country}");
            return null;
        }
        Diagnose($"region_cache_hint_loaded | region={saved} age_hours={age}");
        return saved;
    }

    public void PersistRegionCacheIfChanged(string region)
    {
        if (region == "") return;
        _lastSuccessfulRegion = region;
        if (UserDetails.Instance is not { } details) return;
        string country = GetRegionCacheCountryIso2(details);
        // An unchanged region is written again only once its timestamp is too old or unreadable:
        // saved 5 hours ago it keeps its old time, saved 25 hours ago it gets a new one.
        if (IsSame(details.LastConnectedRegionCode, region) && IsSame(details.LastConnectedRegionCountryIso2, country)
            && TryGetRegionAge(details, out double hours) && hours <= CachedRegionMaxAgeHours) return;
        details.LastConnectedRegionCode = region;
        details.LastConnectedRegionCountryIso2 = country;
        details.LastConnectedRegionUtc = Clock.UtcNow.ToString("o", CultureInfo.InvariantCulture);
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    /// <summary>Forgets a hint that failed: the nearest region is used until a connection succeeds.</summary>
    public void InvalidateInMemoryRegionHint() => (_lastSuccessfulRegion, _persistedRegionHintConsumedThisSession) = (null, true);

    static string GetRegionCacheCountryIso2(UserDetails details) =>
        string.IsNullOrWhiteSpace(details.CurrentCountryIso2) ? details.CountryIso2 ?? "" : details.CurrentCountryIso2;

    /// <summary>
    /// The "o" format must match the one used for saving. The hours mean something only when this
    /// returns true; after a failed parse they are counted from the year 1.
    /// </summary>
    static bool TryGetRegionAge(UserDetails details, out double hours)
    {
        bool isTime = DateTime.TryParseExact(details.LastConnectedRegionUtc, "o", CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind, out var saved);
        hours = (Clock.UtcNow - saved.ToUniversalTime()).TotalHours;
        return isTime;
    }
}
