namespace Kestrava.Game.Interface.Screens;

/// <summary>One visit to a screen with tabs, and what the player did on each tab.</summary>
public sealed class TabVisit : ScreenVisit
{
    public readonly List<string> Browsed = [];
    public readonly HashSet<string> Changed = [], Purchased = [];

    public void NoteChange(string tab, bool purchased)
    {
        Changed.Add(tab);
        if (purchased) Purchased.Add(tab);
    }
}
