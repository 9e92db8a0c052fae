using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Courses;

/// <summary>A gate of a course. It reports every crossing; the event's manager decides what that means.</summary>
public sealed class EventRaceCheckpoint : HologramObject
{
    const float MissedSeconds = 4; // at high speed, drivers read it late
    const string Missed = "You missed a gate. Go back for it.", Strayed = "You left the course. Go back to it.";

    readonly List<Drawable> _cachedRenderers = [];

    public int order = 1;
    public bool isFinishLine, logDebug;
    public SceneObject[] visualObjects = []; // if empty, all renderers below this object
    public Text? bonusText;

    public event Action<EventRaceCheckpoint, CharacterManager?, VehicleManager>? Triggered;

    public int Order => order;
    public int SortOrder => order;
    public bool IsFinishLine => isFinishLine;

    public EventRaceCheckpoint() => (responder, requireDriver) = (Responder.Vehicle, true);

    protected override void Created()
    {
        if (visualObjects.Length == 0) Object.FindInChildren(_cachedRenderers);
    }

    public void Register(Action<EventRaceCheckpoint, CharacterManager?, VehicleManager> handler) => Triggered += handler;
    public void Unregister(Action<EventRaceCheckpoint, CharacterManager?, VehicleManager> handler) => Triggered -= handler;
    public bool MatchesOrder(int expectedOrder) => expectedOrder == order;

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        base.OnHologramEnter(character, vehicle);
        if (vehicle == null) return;
        if (logDebug) GameLog.Info($"[EventRaceCheckpoint] Vehicle '{vehicle.Name}' entered checkpoint {order}.");
        Triggered?.Invoke(this, character, vehicle);
    }

    /// <summary>
    /// Warns a driver who has skipped a gate, as this one does not count yet. On a closed course the finish is also at the start, where nothing has been
    /// missed.
    /// </summary>
    public void TellOfMissed(int dueOrder, int gatesPerLap, VehicleManager car)
    {
        int ahead = order - dueOrder;
        bool isOnTheWay = Vector3.Dot(car.vehicleRigidbody.Velocity, Transform.Forward) > 0; // no warning on the way back to the missed gate
        if (ahead > 0 && ahead < gatesPerLap - 1 && isOnTheWay) InfoToast.Show(Missed, MissedSeconds, Icons.Warning);
    }

    /// <summary>Removes the warnings when the run is over.</summary>
    public static void TakeBackWarnings()
    {
        InfoToast.Withdraw(Missed);
        InfoToast.Withdraw(Strayed);
    }

    /// <summary>Warns a driver who has left the course, since the line on the road then ends without explanation.</summary>
    public static void TellOfStraying() => InfoToast.Show(Strayed, MissedSeconds, Icons.Warning);

    /// <summary>Shows what the gate adds to the clock. A finish adds nothing, and races have no such clock.</summary>
    public void Populate(float bonusSeconds)
    {
        if (bonusText == null) return;
        bool isWorthIt = !isFinishLine && bonusSeconds > 0;
        bonusText.Object.SetActive(isWorthIt);
        if (isWorthIt) bonusText.Content = FormattableString.Invariant($"+{bonusSeconds:0.#}s");
    }

    /// <summary>A hidden gate still detects cars.</summary>
    public void SetVisualsActive(bool isActive)
    {
        foreach (var thing in visualObjects)
            if (thing != null) thing.SetActive(isActive);
        foreach (var looks in _cachedRenderers)
            if (looks != null) looks.IsEnabled = isActive;
    }

    public void ResetForSession() { }
}
