namespace Kestrava.Game.Events;

/// <summary>Knows what of the loaded world belongs to which event.</summary>
public static class EventSceneRegistry
{
    /// <summary>Joins an event to objects of a map layout.</summary>
    public sealed class Binding
    {
        public string eventKey = "";
    }
}
