/*
 * Generates C# source text that turns a value of a given type into 32-bit words and back. The
 * constructor starts one recursive walk: Add picks a case by type, Put appends a word with its
 * width and write expression, and the read expressions are returned up the recursion until they
 * form Read. Indices in the text come from the length of the shared list at that moment, so the
 * order of the Put calls fixes the layout. Write is built from the same list.
 */
using System.Globalization;
using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>
/// How a value becomes 32-bit words and back: numbers take one or two, a text one for its length and one for each character, structs those
/// of their members.
/// </summary>
sealed class WordMap
{
    const int DefaultCharacters = 32, CharacterBits = 21;
    const string Rooms = "global::" + Known.Rooms, Bits = "global::System.BitConverter";

    /// <summary>One word: its width on the network, and the expression that creates it from the value.</summary>
    public sealed record Word(int Bits, bool IsFloat, string Make);

    readonly List<Word> words = [];

    public IReadOnlyList<Word> Words => words;

    /// <summary>An expression that creates the value from a span called <c>words</c>.</summary>
    public string Read { get; }

    /// <summary>Statements that fill a span called <c>words</c>.</summary>
    public string Write => string.Join(" ", words.Select((word, i) => $"words[{i}] = {word.Make};"));

    /// <summary>The first type inside that cannot be sent.</summary>
    public ITypeSymbol? Unknown { get; private set; }

    /// <summary><paramref name="declared"/> is the property or field whose attributes set how many bits are sent.</summary>
    public WordMap(ITypeSymbol type, ISymbol? declared = null, string value = "value") => Read = Add(type, value, declared);

    string Add(ITypeSymbol type, string value, ISymbol? declared)
    {
        var replicated = declared?.Attribute("Replicated");
        // An absent, zero or negative setting means the full 32 bits. Only 32-bit integers, enums
        // based on them and stepped floats use this width.
        int bits = replicated?.Setting<int>("Bits") is int given and > 0 ? given : 32;
        float step = replicated?.Setting<float>("Step") ?? 0;
        // Taken before any Put, so these name the words about to be added: with three in the list,
        // words[3] and words[4].
        string name = type.FullName(), word = $"words[{words.Count}]", next = $"words[{words.Count + 1}]";
        if (type.TypeKind == TypeKind.Enum)
        {
            var number = ((INamedTypeSymbol)type).EnumUnderlyingType!;
            return $"({name}){Add(number, $"(({number.FullName()}){value})", declared)}";
        }
        switch (type.SpecialType)
        {
            case SpecialType.System_Boolean:
                return Put(1, $"{value} ? 1u : 0u", $"({word} != 0)");
            case SpecialType.System_Byte or SpecialType.System_SByte:
                return Put(8, $"(uint){value}", $"({name}){word}");
            case SpecialType.System_Int16 or SpecialType.System_UInt16 or SpecialType.System_Char:
                return Put(16, $"(uint){value}", $"({name}){word}");
            case SpecialType.System_UInt32:
                return Put(bits, value, word);
            case SpecialType.System_Int32:
                // Below 32 bits the sign is cut off in transit: -3 sent in 8 bits arrives as 253,
                // so the reader needs the width to restore it.
                return Put(bits, $"(uint){value}", bits < 32 ? $"{Rooms}.Steps.Signed({word}, {bits})" : $"(int){word}");
            case SpecialType.System_Single when step > 0:
                // The invariant culture keeps a decimal comma out of the generated source.
                string size = step.ToString("R", CultureInfo.InvariantCulture) + "f";
                return Put(bits, $"{Rooms}.Steps.Count({value}, {size}, {bits})", $"({Rooms}.Steps.Signed({word}, {bits}) * {size})");
            case SpecialType.System_Single:
                return Put(32, $"{Bits}.SingleToUInt32Bits({value})", $"{Bits}.UInt32BitsToSingle({word})", isFloat: true);
            case SpecialType.System_Int64 or SpecialType.System_UInt64:
                // The low half goes first. Its read expression is empty because the one of the
                // high half combines both words.
                Put(32, $"(uint){value}", "");
                return Put(32, $"(uint)((ulong){value} >> 32)", $"({name})({word} | (ulong){next} << 32)");
            case SpecialType.System_Double:
                Put(32, $"(uint){Bits}.DoubleToUInt64Bits({value})", "");
                return Put(32, $"(uint)({Bits}.DoubleToUInt64Bits({value}) >> 32)", $"{Bits}.UInt64BitsToDouble({word} | (ulong){next} << 32)");
            case SpecialType.System_String:
                return AddText(value, declared);
        }
        if (type.DerivesFrom(Known.NetworkedObject))
            return Put(32, $"{Rooms}.RoomRunner.IdOf({value})", $"{Rooms}.RoomRunner.Find({word})");
        return AddMembers(type, value);
    }

    string AddText(string value, ISymbol? declared)
    {
        int first = words.Count;
        int characters = declared?.Attribute("Characters")?.ConstructorArguments[0].Value as int? ?? DefaultCharacters;
        // Enough bits for the length itself, from 0 to the maximum: 32 is 100000 in binary, so it
        // takes 6.
        int lengthBits = Convert.ToString(characters, toBase: 2).Length;
        // Runs to characters inclusive because word 0 is the length; 32 characters take 33 words.
        for (int i = 0; i <= characters; i++)
            Put(i == 0 ? lengthBits : CharacterBits, $"{Rooms}.ReplicatedText.WordAt({value}, {i}, {characters})", "");
        return $"{Rooms}.ReplicatedText.Read(words.Slice({first}, {characters + 1}))";
    }

    string AddMembers(ITypeSymbol type, string value)
    {
        var members = type.TypeKind == TypeKind.Struct ? StructMembers.Of(type) : [];
        // Reached by types that are no struct and by structs without usable members. The first one
        // found is kept.
        if (members.Count == 0) Unknown ??= type;
        // Select is lazy, so Add runs while Join enumerates the parts below. Enumerating them
        // twice would add every word twice.
        var parts = members.Select(member => $"{member.Name} = {Add(member.Type, $"{value}.{member.Name}", member.Symbol)}");
        return $"new {type.FullName()} {{ {string.Join(", ", parts)} }}";
    }

    string Put(int bits, string make, string read, bool isFloat = false)
    {
        words.Add(new(bits, isFloat, make));
        return read;
    }
}
