namespace Kestrava.Game.Progression;

/// <summary>Which counters have changed since the last check. They change in every physics step, so marking one must cost next to nothing.</summary>
sealed class DirtyStatistics
{
    readonly bool[] dirty = new bool[PlayerStatistics.Count];

    public bool Any { get; private set; }

    public bool this[SkillStatType stat] => (uint)stat < PlayerStatistics.Count && dirty[(int)stat];

    public void Mark(SkillStatType stat)
    {
        if ((uint)stat >= PlayerStatistics.Count) return;
        dirty[(int)stat] = Any = true;
    }

    public void MarkAll()
    {
        Array.Fill(dirty, true);
        Any = true;
    }

    public void Clear()
    {
        if (Any) Array.Clear(dirty);
        Any = false;
    }
}
