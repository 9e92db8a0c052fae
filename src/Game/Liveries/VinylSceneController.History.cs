using Kestrava.Game.Saves;

namespace Kestrava.Game.Liveries;

// A way back, step by step. It begins anew with another layer, and with what is saved: money does not come back.
public sealed partial class VinylSceneController
{
    const int MostSteps = 100;

    readonly record struct Step(string Livery, int InHand, int[] Group);

    readonly List<Step> steps = []; // the last one is as it lies now

    public bool CanUndo => steps.Count > 1 && !IsInteracting;

    /// <summary>Since it was opened or saved, and perhaps on a decal that is no longer in hand.</summary>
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
        selectedVinylIndex = inHand; // as it was then, when it may have lain on another layer
        selectedGroupIndices.AddRange(group);
        Change();
    }

    /// <summary>Ends a step, if anything is different.</summary>
    public void Remember()
    {
        var now = new Step(LocalSaveJsonSerializer.Serialize(vinylEntries), selectedVinylIndex, [.. selectedGroupIndices]);
        if (steps.Count > 0 && steps[^1].Livery == now.Livery) steps[^1] = now; // only another decal is in hand
        else steps.Add(now);
        if (steps.Count > MostSteps) steps.RemoveAt(0);
    }

    void ForgetSteps()
    {
        steps.Clear();
        Remember();
    }
}
