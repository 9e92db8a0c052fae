using Kestrava.Game.Saves;

namespace Kestrava.Game.Liveries;

// A way back, step by step. It begins anew with another layer, and with what is saved: money does not come back.
public sealed partial class VinylSceneController
{
    const int MostSteps = 100;

    readonly List<string> steps = []; // the livery after each; the last one is as it lies now

    public bool CanUndo => steps.Count > 1 && !IsInteracting;

    public void Undo()
    {
        if (!CanUndo) return;
        steps.RemoveAt(steps.Count - 1);
        int count = vinylEntries.Count;
        vinylEntries.Clear();
        vinylEntries.AddRange(LocalSaveJsonSerializer.Deserialize<VinylRuntimeEntry[]>(steps[^1])!);
        if (vinylEntries.Count != count) ClearSelection(); // another decal would be in hand
        Change();
    }

    /// <summary>Ends a step, if anything is different.</summary>
    public void Remember()
    {
        string now = LocalSaveJsonSerializer.Serialize(vinylEntries);
        if (steps.Count > 0 && steps[^1] == now) return;
        steps.Add(now);
        if (steps.Count > MostSteps) steps.RemoveAt(0);
    }

    void ForgetSteps()
    {
        steps.Clear();
        Remember();
    }
}
