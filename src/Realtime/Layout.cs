using System.Numerics;

namespace Kestrava.Realtime;

/// <summary>The components of one replicated object, with all their words in one array.</summary>
public sealed class Layout
{
    public const int MostComponents = 64, MostWords = 4096;

    public ComponentForm[] Components { get; }
    public int[] FirstWord { get; } // of each component
    public WordForm[] Words { get; }
    public bool GivesWay { get; }
    public bool IsDetail { get; }
    public bool IsCostly { get; }

    internal readonly int IndexBits; // enough for every index, and for the one after the last word, which ends a list

    public Layout(params ComponentForm[] components)
    {
        Components = components;
        FirstWord = new int[components.Length];
        int count = 0;
        for (int i = 0; i < components.Length; i++)
        {
            FirstWord[i] = count;
            count += components[i].Words.Length;
            GivesWay |= components[i].GivesWay;
            IsDetail |= components[i].IsDetail;
            IsCostly |= components[i].IsCostly;
        }
        Words = new WordForm[count];
        for (int i = 0; i < components.Length; i++) components[i].Words.CopyTo(Words, FirstWord[i]);
        IndexBits = 32 - BitOperations.LeadingZeroCount((uint)count);
    }

    public bool IsSameAs(Layout other) =>
        Components.Select(component => component.Number).SequenceEqual(other.Components.Select(component => component.Number));
}
