namespace Kestrava.Realtime;

/// <summary>The words found in a packet, kept apart until the whole packet has proved sound: a bad one changes nothing.</summary>
sealed class Changes
{
    readonly List<(Replica Replica, int Index, uint Value)> words = [];

    public bool Any => words.Count > 0;

    public void Clear() => words.Clear();

    /// <summary>Reads one object's list of words; false when it is damaged or holds a float that is no number.</summary>
    public bool Read(ref BitReader reader, Replica replica)
    {
        var forms = replica.Layout.Words;
        for (int index = 0; ; index++)
        {
            if (reader.ReadBool())
            {
                int jump = (int)reader.Read(replica.Layout.IndexBits);
                if (jump == forms.Length && !reader.Failed) return true;
                if (jump <= index) return false; // addresses only grow, which bounds the work that a hostile packet can ask for
                index = jump;
            }
            if (index >= forms.Length || reader.Failed) return false;
            uint value = reader.Read(forms[index].Bits);
            if (reader.Failed || forms[index].IsFloat && !float.IsFinite(BitConverter.UInt32BitsToSingle(value))) return false;
            words.Add((replica, index, value));
        }
    }

    /// <summary>Takes the words over; those of objects with another holder than the given one are left out.</summary>
    public void Apply(uint revision, int onlyFrom = 0)
    {
        foreach (var (replica, index, value) in words)
            if (onlyFrom == 0 || replica.Holder == onlyFrom)
                replica.Set(index, value, revision);
    }
}
