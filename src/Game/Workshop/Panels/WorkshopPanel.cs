using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>Base class for the tabs' panels. They preview changes on the current car and tell the session what to ask the player.</summary>
public abstract class WorkshopPanel : Component
{
    /// <summary>Requests that the list below shows these parts.</summary>
    public event Action<PartList>? OnRequestList;

    /// <summary>The preview has changed; null when the car looks as it was saved.</summary>
    public event Action<LookChange?>? OnLookChanged;

    /// <summary>The player wants to remove the thing in question from the car.</summary>
    public event Action? OnRemovalWanted;

    /// <summary>The panel switches to another page, which undoes previews.</summary>
    public event Action? OnSubCategoryChanged;

    /// <summary>The car's looks as they are saved. The session keeps it up to date.</summary>
    public VisualData Saved { protected get; set; } = new();

    public const string QuestionBeforeLeaving = "Leave without keeping the changes?";

    /// <summary>Marks these choices of the list as previewed although they were not tapped there.</summary>
    public event Action<int[]>? OnTried;

    /// <summary>Leaving now would lose more than one tap, so the player is asked first.</summary>
    public virtual bool IsHalfDone => false;

    protected static CarValuesManager Values => References.CurrentVehicle.CarValuesManager!;

    protected void Offer(PartList list) => OnRequestList?.Invoke(list);
    protected void Tell(LookChange? change) => OnLookChanged?.Invoke(change);
    protected void AskToRemove() => OnRemovalWanted?.Invoke();
    protected void TellTried(int[] choices) => OnTried?.Invoke(choices);
    protected void TurnPage() => OnSubCategoryChanged?.Invoke();

    /// <summary>The index that a search has found, as a list; empty for −1.</summary>
    protected static int[] Found(int index) => index < 0 ? [] : [index];

    protected static void Look(CustomizationViewType view, CameraFocusAnchor at = CameraFocusAnchor.None)
    {
        if (References.vehicleOrbitMode != null) References.vehicleOrbitMode.SetCustomizationView(view, at);
    }
}
