using Kestrava.Engine.Objects;

namespace Kestrava.Game.Hud;

/// <summary>Decides which element is shown if several request the same zone: the one with the highest priority; among equals, the one already shown.</summary>
[OnlyOne]
public sealed class TopHudController : Component
{
    // an index in this list is a slot: a new element takes the slot vacated last, and among waiting equals the lowest slot wins
    readonly List<HudEntity?> requestedEntities = [];
    readonly Stack<int> vacatedSlots = [];
    readonly Dictionary<int, HudEntity> activeZones = [];
    readonly List<int> emptiedZones = [];
    bool isCovered;

    public static TopHudController? Instance => Only<TopHudController>.Living;

    protected override void Disabled() => ClearHudState();

    protected override void Frame()
    {
        if (isCovered == CanvasElementsManager.CoversNews) return;
        isCovered = !isCovered;
        foreach (var zone in Enum.GetValues<HudZone>()) ResolveZone((int)zone);
    }

    public void RegisterShowRequest(HudEntity? entity)
    {
        if (entity == null) return;
        if (!IsActiveAndEnabled || !entity.IsActiveAndEnabled)
        {
            entity.Hide();
            return;
        }
        if (requestedEntities.Contains(entity)) return;
        if (vacatedSlots.TryPop(out int slot)) requestedEntities[slot] = entity;
        else requestedEntities.Add(entity);
        ResolveZone(entity.ZoneId);
    }

    public void RegisterHideRequest(HudEntity? entity)
    {
        if (entity == null) return;
        if (requestedEntities.IndexOf(entity) is >= 0 and var slot) Vacate(slot);
        entity.Hide();
        if (Shown(entity.ZoneId) != entity) return;
        activeZones.Remove(entity.ZoneId);
        if (IsActiveAndEnabled) ResolveZone(entity.ZoneId);
    }

    /// <summary>True while the element is shown, or waits for its zone.</summary>
    public bool HasHeard(HudEntity entity) => requestedEntities.Contains(entity);

    public bool IsTaken(HudZone zone) => Shown((int)zone) is var shown && shown != null && shown.IsVisible;

    void ResolveZone(int zoneId)
    {
        PruneInactiveEntities();
        HudEntity? winner = null;
        int best = int.MinValue;
        foreach (var entity in requestedEntities)
            if (entity != null && entity.ZoneId == zoneId && entity.Priority > best && CanShow(entity)) (winner, best) = (entity, entity.Priority);

        var shown = Shown(zoneId);
        if (shown != null && shown.ZoneId == zoneId && shown.Priority == best && requestedEntities.Contains(shown) && CanShow(shown)) winner = shown;
        if (winner == shown)
        {
            if (winner != null) winner.Show(); // it may have been hidden directly
            return;
        }
        if (shown != null) shown.Hide();
        if (winner == null)
        {
            activeZones.Remove(zoneId);
            return;
        }
        activeZones[zoneId] = winner;
        winner.Show();
    }

    bool CanShow(HudEntity entity) => !isCovered || !entity.IsSaidOnce;

    /// <summary>Removes elements that were destroyed or disabled. Their zones stay empty until another element requests them.</summary>
    void PruneInactiveEntities()
    {
        emptiedZones.Clear();
        foreach (var (zone, shown) in activeZones)
            if (!IsActive(shown)) emptiedZones.Add(zone);
        for (int slot = 0; slot < requestedEntities.Count; slot++)
        {
            var entity = requestedEntities[slot];
            if (IsActive(entity) || vacatedSlots.Contains(slot)) continue;
            Vacate(slot);
            if (entity != null) entity.Hide();
        }
        foreach (int zone in emptiedZones) activeZones.Remove(zone);
    }

    void ClearHudState()
    {
        foreach (var entity in requestedEntities.ToArray())
            if (entity != null) entity.Hide();
        requestedEntities.Clear();
        vacatedSlots.Clear();
        activeZones.Clear();
    }

    void Vacate(int slot)
    {
        requestedEntities[slot] = null;
        vacatedSlots.Push(slot);
    }

    HudEntity? Shown(int zoneId) => activeZones.GetValueOrDefault(zoneId);

    static bool IsActive(HudEntity? entity) => entity != null && entity.IsActiveAndEnabled;
}
