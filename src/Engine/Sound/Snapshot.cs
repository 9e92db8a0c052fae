using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Engine.Sound;

/// <summary>A state of the whole mix, a tunnel for example. Going from one to another moves all its values together.</summary>
/// <param name="EchoSeconds">how long the surroundings ring</param>
public sealed record Snapshot(string Name, float EchoSeconds, params GroupLevel[] Levels)
{
    internal (float Direct, float Echo) LevelsOf(MixerGroup group)
    {
        foreach (var level in Levels)
            if (level.Group == group) return (level.DirectDb, level.EchoDb);
        return (0, Decibels.Silence);
    }
}

/// <param name="DirectDb">the sounds themselves</param>
/// <param name="EchoDb">what the surroundings send back of them</param>
public readonly record struct GroupLevel(MixerGroup Group, float DirectDb, float EchoDb);
