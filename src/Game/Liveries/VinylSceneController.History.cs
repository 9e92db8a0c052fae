using Kestrava.Game.Saves;

namespace Kestrava.Game.Liveries;

// Undo steps. They are cleared when another layer is opened and after each save, because purchases cannot be undone.
public sealed partial class VinylSceneController
{
    const int MostSteps = 100;

    readonly record struct Step(string Livery, int InHand, int[] Group);

    readonly List<Step> steps = []; // the last one is the current state

    public bool CanUndo => steps.Count > 1 && !IsInteracting;

    /// <summary>Whether anything has changed since the livery was opened or saved, also on decals that are no longer selected.</summary>
    public bool IsChanged => steps.Count > 1 && steps[^1].Livery != steps[0].Livery;

    public void Undo()
    {
        if (!CanUndo) return;
        steps.RemoveAt(steps.Count - 1);
        var (livery, inHand, group) = steps[^1];
        var entries = LocalSaveJsonSerializer.Deserialize<VinylRuntimeEntry[]>(livery)!;
        vinylEntries.Clear();
        vinylEntries.AddRange(entries);
        ClearSelection();
        selectedVinylIndex = inHand; // the selection at that step; the decal may have moved to another layer since
        selectedGroupIndices.AddRange(group);
        Change();
    }

    /// <summary>Adds an undo step if any decal has changed.</summary>
    public void Remember()
    {
        var now = new Step(LocalSaveJsonSerializer.Serialize(vinylEntries), selectedVinylIndex, [.. selectedGroupIndices]);
        if (steps.Count > 0 && steps[^1].Livery == now.Livery) steps[^1] = now; // only the selection has changed
        else steps.Add(now);
        if (steps.Count > MostSteps) steps.RemoveAt(0);
    }

    void ForgetSteps()
    {
        steps.Clear();
        Remember();
    }
}
