using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Frame;

/// <summary>Who asks for an event, with which car and from where.</summary>
public readonly record struct EventRequestContext(CharacterManager? Character, VehicleManager? Vehicle, SceneObject? Source, bool UseUnlimitedNos);

/// <summary>One run of one event, from its start to its end.</summary>
public sealed class EventSession(EventStateController controller, EventManagerBase manager, EventSceneRegistry.Binding? binding)
{
    public EventManagerBase Manager => manager;
    public EventSceneRegistry.Binding? Binding => binding;
    public EventMode Mode => binding?.Mode ?? EventMode.Unknown;
    public string EventKey => binding?.EventKey ?? "";

    public bool IsCompleted { get; internal set; }
    public EventEndReason LastEndReason { get; internal set; }
    public int EarnedStars { get; set; }

    public bool RequestEnd(EventEndReason reason) => controller != null && manager != null && controller.TryEndSession(this, manager, reason);
}
