using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>A tab's tools. They change the car that is looked at, and tell the session what it should ask about.</summary>
public abstract class WorkshopPanel : Component
{
    /// <summary>The list below shows these now.</summary>
    public event Action<PartList>? OnRequestList;

    /// <summary>The car is as it was, or has something on it that may be kept.</summary>
    public event Action<LookChange?>? OnLookChanged;

    /// <summary>What the session asks about at the moment is to come off the car.</summary>
    public event Action? OnRemovalWanted;

    /// <summary>The panel turns to something else: what was only tried out is over.</summary>
    public event Action? OnSubCategoryChanged;

    /// <summary>The car's looks as they are saved. The session keeps it up to date.</summary>
    public VisualData Saved { protected get; set; } = new();

    public const string QuestionBeforeLeaving = "Leave without keeping the changes?";

    /// <summary>Of the list, this is tried out now, though nobody tapped it there.</summary>
    public event Action<int[]>? OnTried;

    /// <summary>More than one tap would be lost.</summary>
    public virtual bool IsHalfDone => false;

    protected static CarValuesManager Values => References.CurrentVehicle.CarValuesManager!;

    protected void Offer(PartList list) => OnRequestList?.Invoke(list);
    protected void Tell(LookChange? change) => OnLookChanged?.Invoke(change);
    protected void AskToRemove() => OnRemovalWanted?.Invoke();
    protected void TellTried(int[] choices) => OnTried?.Invoke(choices);
    protected void TurnPage() => OnSubCategoryChanged?.Invoke();

    /// <summary>What the search in a catalogue has found, if anything.</summary>
    protected static int[] Found(int index) => index < 0 ? [] : [index];

    protected static void Look(CustomizationViewType view, CameraFocusAnchor at = CameraFocusAnchor.None)
    {
        if (References.vehicleOrbitMode != null) References.vehicleOrbitMode.SetCustomizationView(view, at);
    }
}
