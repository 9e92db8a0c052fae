using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>Code that writes and reads the arguments of remote calls.</summary>
static class CallArguments
{
    public static string Write(ITypeSymbol type, string value, out ITypeSymbol? unknown)
    {
        unknown = null;
        if (type.SpecialType == SpecialType.System_String) return $"__call.Write({value}); ";
        if (!HasText(type))
        {
            var map = new WordMap(type, value: value);
            unknown = map.Unknown;
            return string.Concat(map.Words.Select(word => $"__call.Write({word.Make}); "));
        }
        string written = "";
        foreach (var member in StructMembers.Of(type))
        {
            written += Write(member.Type, $"{value}.{member.Symbol.Name}", out var inside);
            unknown ??= inside;
        }
        return written;
    }

    /// <summary>Members are read in the order in which they were written.</summary>
    public static string Read(ITypeSymbol type)
    {
        if (type.SpecialType == SpecialType.System_String) return "__arguments.Text()";
        if (type.SpecialType == SpecialType.System_Single) return "__arguments.Float()";
        if (type.TypeKind == TypeKind.Struct && type.SpecialType == SpecialType.None)
            return $"new {type.FullName()} {{ {string.Join(", ", StructMembers.Of(type).Select(member => $"{member.Symbol.Name} = {Read(member.Type)}"))} }}";
        string read = new WordMap(type).Read;
        return read.Contains("words[1]")
            ? read.Replace("words[0]", "__arguments.Word()").Replace("words[1]", "__arguments.Word()")
            : read.Replace("words[0]", "__arguments.Word()");
    }

    static bool HasText(ITypeSymbol type) =>
        type.TypeKind == TypeKind.Struct && type.SpecialType == SpecialType.None
        && StructMembers.Of(type).Any(member => member.Type.SpecialType == SpecialType.System_String || HasText(member.Type));
}
