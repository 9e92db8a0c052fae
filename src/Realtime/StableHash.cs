namespace Kestrava.Realtime;

/// <summary>A hash that is the same for the same text on every machine and in every version.</summary>
public static class StableHash
{
    const uint Start = 2166136261, Factor = 16777619;

    public static uint Of(string text)
    {
        uint hash = Start;
        foreach (char letter in text) hash = (hash ^ letter) * Factor;
        return hash;
    }

    public static uint Add(uint hash, uint value)
    {
        for (int shift = 0; shift < 32; shift += 8) hash = (hash ^ (value >> shift & 255)) * Factor;
        return hash;
    }
}
