/*
 * Builds the C# text that writes a remote call's argument and the expression that reads it back.
 * Structs recurse through StructMembers.Of in both directions, and what is neither struct nor text
 * goes through WordMap. Write and Read must agree on member order, since no names are written.
 */
using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>Generates code that writes and reads the arguments of remote calls: words, and texts as they are. Structs are written member by member.</summary>
static class CallArguments
{
    public static string Write(ITypeSymbol type, string value, out ITypeSymbol? unknown)
    {
        unknown = null;
        if (type.SpecialType == SpecialType.System_String) return $"__call.Write({value}); ";
        if (!IsRecord(type))
        {
            var map = new WordMap(type, value: value);
            unknown = map.Unknown;
            return string.Concat(map.Words.Select(word => $"__call.Write({word.Make}); "));
        }
        string written = "";
        foreach (var member in StructMembers.Of(type))
        {
            written += Write(member.Type, $"{value}.{member.Name}", out var inside);
            // Only the first unknown type is kept, but the remaining members are still written.
            unknown ??= inside;
        }
        return written;
    }

    public static string Read(ITypeSymbol type)
    {
        if (type.SpecialType == SpecialType.System_String) return "__arguments.Text()";
        if (type.SpecialType == SpecialType.System_Single) return "__arguments.Float()";
        if (IsRecord(type))
        {
            var members = StructMembers.Of(type).Select(member => $"{member.Name} = {Read(member.Type)}");
            return $"new {type.FullName()} {{ {string.Join(", ", members)} }}";
        }
        // WordMap's expression names its input words[0] and words[1], so each is swapped for a
        // call that takes a word from the arguments.
        return new WordMap(type).Read.Replace("words[0]", "__arguments.Word()").Replace("words[1]", "__arguments.Word()");
    }

    /// <summary>
    /// Enums have their own TypeKind and int or bool a SpecialType, so they go to WordMap.
    /// </summary>
    static bool IsRecord(ITypeSymbol type) => type.TypeKind == TypeKind.Struct && type.SpecialType == SpecialType.None;
}
