using Kestrava.Engine.Objects;

namespace Kestrava.Game.Garage;

/// <summary>What the screens that change a car have in common: one visit to them, and whether it changed anything.</summary>
public sealed class TuningDetailsManager : Component
{
    public static TuningDetailsManager? Instance { get; private set; }

    public bool HasSavedChangesDuringMenuVisit => false;

    protected override void Created()
    {
        if (Instance == null) Instance = this;
    }

    public bool HandleBackButton() => false;
    public void BeginMenuVisitIfNeeded() { }
    public void EndMenuVisitIfActive() { }
    public void NoteMenuSectionVisited(string sectionName) { }
}
