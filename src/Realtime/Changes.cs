namespace Kestrava.Realtime;

/// <summary>Collects the words of a packet and applies them only when the whole packet has proved valid.</summary>
sealed class Changes
{
    readonly List<(Replica Replica, int Index, uint Value)> words = [];

    public bool Any => words.Count > 0;

    public void Clear() => words.Clear();

    /// <summary>Reads one object's list of words. False when it is damaged or contains a float that is not finite.</summary>
    public bool Read(ref BitReader reader, Replica replica)
    {
        var forms = replica.Layout.Words;
        for (int index = 0; ; index++)
        {
            if (reader.ReadBool())
            {
                int jump = (int)reader.Read(replica.Layout.IndexBits);
                if (jump == forms.Length && !reader.Failed) return true;
                if (jump <= index) return false; // indices only grow, which limits the work that a hostile packet can cause
                index = jump;
            }
            if (index >= forms.Length || reader.Failed) return false;
            uint value = reader.Read(forms[index].Bits);
            if (reader.Failed || forms[index].IsFloat && !float.IsFinite(BitConverter.UInt32BitsToSingle(value))) return false;
            words.Add((replica, index, value));
        }
    }

    /// <summary>Applies the words. When a player is given, objects over which somebody else has authority are left out.</summary>
    public void Apply(uint revision, int onlyFrom = 0)
    {
        foreach (var (replica, index, value) in words)
            if (onlyFrom == 0 || replica.Holder == onlyFrom)
                replica.Set(index, value, revision);
    }
}
