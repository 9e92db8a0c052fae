using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Engine.Sound;

/// <summary>Settings for the whole mix, for example in a tunnel. A change from one to another blends all values together.</summary>
/// <param name="EchoSeconds">reverberation time of the surroundings</param>
public sealed record Snapshot(string Name, float EchoSeconds, params GroupLevel[] Levels)
{
    internal (float Direct, float Echo) LevelsOf(MixerGroup group)
    {
        foreach (var level in Levels)
            if (level.Group == group) return (level.DirectDb, level.EchoDb);
        return (0, Decibels.Silence);
    }
}

/// <param name="DirectDb">level of the sounds themselves</param>
/// <param name="EchoDb">level of their reverberation</param>
public readonly record struct GroupLevel(MixerGroup Group, float DirectDb, float EchoDb);
