using System.Text.Json;

namespace Kestrava.Realtime;

/// <summary>All types of components that may appear in a room, by number. Server and games must have the same ones.</summary>
public sealed class Vocabulary
{
    const uint WireVersion = 5; // of the messages and packets themselves

    readonly Dictionary<uint, ComponentForm> components = [];

    /// <summary>A hash of the protocol. It differs whenever two programs could misunderstand each other.</summary>
    public uint Edition
    {
        get
        {
            uint edition = StableHash.Of($"wire {WireVersion}");
            foreach (var form in components.Values.OrderBy(form => form.Number))
            {
                edition = StableHash.Add(edition, form.Number);
                foreach (var word in form.Words) edition = StableHash.Add(edition, word.Bits | (word.IsFloat ? 256u : 0));
                foreach (var call in form.Calls) edition = StableHash.Add(edition, call.Key ^ ((uint)call.From << 8 | (uint)call.To));
            }
            return edition;
        }
    }

    public void Add(ComponentForm form)
    {
        if (components.TryGetValue(form.Number, out var known) && known.Name != form.Name)
            throw new InvalidOperationException($"{form.Name} and {known.Name} have the same number; rename one of them");
        components[form.Number] = form;
    }

    public ComponentForm? Find(uint number) => components.GetValueOrDefault(number);

    // ---- for servers, which have no game code

    public void Write(Stream stream) => JsonSerializer.Serialize(stream, components.Values.OrderBy(form => form.Number));

    public static Vocabulary Read(Stream stream)
    {
        var vocabulary = new Vocabulary();
        foreach (var form in JsonSerializer.Deserialize<ComponentForm[]>(stream)!) vocabulary.Add(form);
        return vocabulary;
    }
}
