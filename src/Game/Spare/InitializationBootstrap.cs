/*
 * Finds and calls Initialize by reflection when the first instance is created; a static flag makes
 * later instances do nothing.
 */
using System.Reflection;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Spare;

/// <summary>Calls <c>Initialize</c> on a list of objects, once per run of the game, however many scenes are loaded.</summary>
public sealed class InitializationBootstrap : Component
{
    static InitializationBootstrap() => Statics.ResetWith(() => _hasInitialized = false);

    static bool _hasInitialized;

    public EngineObject?[] initializationTargets = [];

    protected override void Created()
    {
        if (_hasInitialized) return;
        // Set before the loop, so a bootstrap created during an Initialize call does not run the
        // list again.
        _hasInitialized = true;
        foreach (var target in initializationTargets)
            if (target != null) Initialize(target);
    }

    static void Initialize(EngineObject target)
    {
        const BindingFlags Any = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        // The empty type list selects the overload without parameters. Private methods count too,
        // but not those declared private in a base class.
        if (target.GetType().GetMethod("Initialize", Any, []) is { } initialize) initialize.Invoke(target, null);
        else GameLog.Warn($"{target.Name} does not expose a parameterless Initialize method.");
    }
}
