using System.Globalization;
using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>How a value becomes 32-bit words and back: numbers take one or two, a text one for its length and one for each character, structs those of their members.</summary>
sealed class WordMap
{
    const int DefaultCharacters = 32;

    /// <summary>One word: its width on the wire and the expression that makes it of the value.</summary>
    public sealed record Word(int Bits, bool IsFloat, string Make);

    readonly List<Word> words = [];

    public IReadOnlyList<Word> Words => words;

    /// <summary>Makes the value of words in a span called <c>words</c>.</summary>
    public string Read { get; }

    /// <summary>The first type inside that cannot travel.</summary>
    public ITypeSymbol? Unknown { get; private set; }

    /// <summary><paramref name="declared"/> is the property or field whose attributes tell how wide it travels.</summary>
    public WordMap(ITypeSymbol type, ISymbol? declared = null, string value = "value") => Read = Add(type, value, declared);

    static int CharactersOf(ISymbol? declared) =>
        declared?.Attribute("Characters")?.ConstructorArguments[0].Value is int most ? most : DefaultCharacters;

    string Add(ITypeSymbol type, string value, ISymbol? declared)
    {
        var replicated = declared?.Attribute("Replicated");
        int bits = replicated?.Setting<int>("Bits") ?? 0;
        float step = replicated?.Setting<float>("Step") ?? 0;
        int at = words.Count;
        string word = $"words[{at}]";
        string name = type.FullName();
        if (type.TypeKind == TypeKind.Enum)
        {
            var underlying = ((INamedTypeSymbol)type).EnumUnderlyingType!;
            return $"({name}){Add(underlying, $"(({underlying.FullName()}){value})", declared)}";
        }
        switch (type.SpecialType)
        {
            case SpecialType.System_Boolean: return Put(1, $"{value} ? 1u : 0u", $"({word} != 0)");
            case SpecialType.System_Byte: return Put(8, $"(uint){value}", $"(byte){word}");
            case SpecialType.System_SByte: return Put(8, $"(uint){value}", $"(sbyte){word}");
            case SpecialType.System_Int16: return Put(16, $"(uint){value}", $"(short){word}");
            case SpecialType.System_UInt16: return Put(16, $"(uint){value}", $"(ushort){word}");
            case SpecialType.System_Char: return Put(16, $"(uint){value}", $"(char){word}");
            case SpecialType.System_Int32 when bits is > 0 and < 32:
                return Put(bits, $"(uint){value}", $"global::{Known.Rooms}.Steps.Signed({word}, {bits})");
            case SpecialType.System_Int32: return Put(32, $"(uint){value}", $"(int){word}");
            case SpecialType.System_UInt32: return Put(bits > 0 ? bits : 32, value, word);
            case SpecialType.System_Single when step > 0:
                string size = step.ToString("R", CultureInfo.InvariantCulture) + "f";
                int width = bits > 0 ? bits : 32;
                return Put(width, $"global::{Known.Rooms}.Steps.Count({value}, {size}, {width})", $"(global::{Known.Rooms}.Steps.Signed({word}, {width}) * {size})");
            case SpecialType.System_Single:
                words.Add(new(32, true, $"global::System.BitConverter.SingleToUInt32Bits({value})"));
                return $"global::System.BitConverter.UInt32BitsToSingle({word})";
            case SpecialType.System_Int64 or SpecialType.System_UInt64:
                words.Add(new(32, false, $"(uint){value}"));
                return Put(32, $"(uint)((ulong){value} >> 32)", $"({name})(words[{at}] | (ulong)words[{at + 1}] << 32)");
            case SpecialType.System_Double:
                words.Add(new(32, false, $"(uint)global::System.BitConverter.DoubleToUInt64Bits({value})"));
                return Put(32, $"(uint)(global::System.BitConverter.DoubleToUInt64Bits({value}) >> 32)",
                    $"global::System.BitConverter.UInt64BitsToDouble(words[{at}] | (ulong)words[{at + 1}] << 32)");
            case SpecialType.System_String:
                int characters = CharactersOf(declared);
                for (int i = 0; i <= characters; i++)
                    words.Add(new(i == 0 ? WidthOf(characters) : 21, false, $"global::{Known.Rooms}.ReplicatedText.WordAt({value}, {i}, {characters})"));
                return $"global::{Known.Rooms}.ReplicatedText.Read(words.Slice({at}, {characters + 1}))";
        }
        if (type.DerivesFrom(Known.NetworkedObject))
            return Put(32, $"global::{Known.Rooms}.RoomRunner.IdOf({value})", $"global::{Known.Rooms}.RoomRunner.Find({word})");
        if (type.TypeKind != TypeKind.Struct) return Refuse(type);

        var members = StructMembers.Of(type);
        if (members.Count == 0) return Refuse(type);
        var parts = members.Select(member => $"{member.Symbol.Name} = {Add(member.Type, $"{value}.{member.Symbol.Name}", member.Symbol)}");
        return $"new {name} {{ {string.Join(", ", parts)} }}";

        string Put(int width, string make, string read)
        {
            words.Add(new(width, false, make));
            return read;
        }
    }

    string Refuse(ITypeSymbol type)
    {
        Unknown ??= type;
        return "default";
    }

    static int WidthOf(int most)
    {
        int width = 0;
        for (; most > 0; most >>= 1) width++;
        return width;
    }
}
