using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>The names that the generators look for, and questions about symbols.</summary>
static class Known
{
    public const string Rooms = "Kestrava.Engine.Rooms";
    public const string EngineObject = "Kestrava.Engine.Objects.EngineObject";
    public const string NetworkedComponent = Rooms + ".NetworkedComponent";
    public const string NetworkedObject = Rooms + ".NetworkedObject";
    public const string CallInfo = Rooms + ".CallInfo";
    public const string PlayerRef = Rooms + ".PlayerRef";

    static readonly SymbolDisplayFormat plain = new(
        typeQualificationStyle: SymbolDisplayTypeQualificationStyle.NameAndContainingTypesAndNamespaces,
        genericsOptions: SymbolDisplayGenericsOptions.None);

    /// <summary>Namespace, containing types and name, without type arguments.</summary>
    public static string PlainName(this ITypeSymbol type) => type.ToDisplayString(plain);

    /// <summary>As generated code writes it.</summary>
    public static string FullName(this ITypeSymbol type) => type.ToDisplayString(SymbolDisplayFormat.FullyQualifiedFormat);

    public static bool DerivesFrom(this ITypeSymbol? type, string name)
    {
        for (; type is not null; type = type.BaseType)
            if (type.Name == name.Substring(name.LastIndexOf('.') + 1) && type.PlainName() == name) return true;
        return false;
    }

    public static AttributeData? Attribute(this ISymbol symbol, string name)
    {
        foreach (var attribute in symbol.GetAttributes())
            if (attribute.AttributeClass?.Name == name + "Attribute" && attribute.AttributeClass.PlainName() == $"{Rooms}.{name}Attribute") return attribute;
        return null;
    }

    public static T? Setting<T>(this AttributeData attribute, string name)
    {
        foreach (var pair in attribute.NamedArguments)
            if (pair.Key == name && pair.Value.Value is T value) return value;
        return default;
    }
}
