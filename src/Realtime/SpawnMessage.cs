/*
 * Writes a group of objects as bits and rebuilds it on the other side. Write and Read go through
 * the same fields in the same order and widths, so a change to one needs its twin in the other.
 * Read returns null at the first bad value, and its caller must still apply the collected words.
 */
namespace Kestrava.Realtime;

/// <summary>A spawn message: the template, then each object in it with its holder, components and state.</summary>
static class SpawnMessage
{
    public static void Write(BitWriter writer, SpawnedGroup group)
    {
        writer.Write(group.Template, 32);
        writer.WriteNumber((uint)group.InputAuthority);
        writer.WriteNumber((uint)group.Parts.Length);
        foreach (var part in group.Parts)
        {
            writer.WriteNumber((uint)part.Holder);
            writer.WriteNumber((uint)part.Layout.Components.Length);
            foreach (var component in part.Layout.Components) writer.Write(component.Number, 32);
            // Counts from revision 0, not from a confirmed one as StateStream does, because the
            // receiver is only now creating the object.
            part.WriteChanges(writer, since: 0);
        }
    }

    /// <summary>The group, its words still in <paramref name="changes"/>; null when the message is damaged.</summary>
    public static SpawnedGroup? Read(ref BitReader reader, ObjectId first, Vocabulary vocabulary, Changes changes)
    {
        uint template = reader.Read(32);
        int inputAuthority = (int)reader.ReadNumber();
        uint count = reader.ReadNumber();
        // Checked before the array is allocated, so a damaged count cannot demand huge memory.
        if (reader.Failed || count is 0 or > SpawnedGroup.MostParts) return null;
        var parts = new Replica[count];
        for (int i = 0; i < parts.Length; i++)
        {
            int holder = (int)reader.ReadNumber();
            if (ReadLayout(ref reader, vocabulary) is not { } layout) return null;
            // Ids are not in the message: each follows from first and the position, so the order
            // of parts matters.
            parts[i] = new(first.Part(i), layout, holder);
            if (!changes.Read(ref reader, parts[i])) return null;
        }
        var group = new SpawnedGroup { Template = template, InputAuthority = inputAuthority, Parts = parts };
        foreach (var part in parts) part.Group = group;
        return group;
    }

    static Layout? ReadLayout(ref BitReader reader, Vocabulary vocabulary)
    {
        uint count = reader.ReadNumber();
        if (reader.Failed || count > Layout.MostComponents) return null;
        var components = new ComponentForm[count];
        int words = 0;
        for (int i = 0; i < components.Length; i++)
        {
            // An unknown number rejects the message, since the component's word count comes from
            // the vocabulary.
            if (vocabulary.Find(reader.Read(32)) is not { } component) return null;
            components[i] = component;
            words += component.Words.Length;
        }
        return words <= Layout.MostWords ? new(components) : null;
    }
}
