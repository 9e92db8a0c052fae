using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;

namespace Kestrava.Generators;

/// <summary>The names that the generators look for, and questions about symbols.</summary>
static class Known
{
    public const string Rooms = "Kestrava.Engine.Rooms";
    public const string CarValues = "Kestrava.Game.CarValues";
    public const string EngineObject = "Kestrava.Engine.Objects.EngineObject";
    public const string NetworkedComponent = Rooms + ".NetworkedComponent";
    public const string NetworkedObject = Rooms + ".NetworkedObject";
    public const string CallInfo = Rooms + ".CallInfo";
    public const string PlayerRef = Rooms + ".PlayerRef";

    static readonly SymbolDisplayFormat plain = new(
        typeQualificationStyle: SymbolDisplayTypeQualificationStyle.NameAndContainingTypesAndNamespaces,
        genericsOptions: SymbolDisplayGenericsOptions.None);

    static readonly SymbolDisplayFormat withNull = SymbolDisplayFormat.FullyQualifiedFormat
        .AddMiscellaneousOptions(SymbolDisplayMiscellaneousOptions.IncludeNullableReferenceTypeModifier);

    /// <summary>Namespace, containing types and name, without type arguments.</summary>
    public static string PlainName(this ITypeSymbol type) => type.ToDisplayString(plain);

    /// <summary>As generated code writes it where null is not possible.</summary>
    public static string FullName(this ITypeSymbol type) => type.ToDisplayString(SymbolDisplayFormat.FullyQualifiedFormat);

    /// <summary>As generated code declares it.</summary>
    public static string Declared(this ITypeSymbol type) => type.ToDisplayString(withNull);

    public static string Written(this Accessibility accessibility) => SyntaxFacts.GetText(accessibility);

    public static bool DerivesFrom(this ITypeSymbol? type, string name)
    {
        string last = name.Substring(name.LastIndexOf('.') + 1);
        for (; type is not null; type = type.BaseType)
            if (type.Name == last && type.PlainName() == name) return true;
        return false;
    }

    /// <summary>The type and its base types up to the engine's, the most basic one first.</summary>
    public static IReadOnlyCollection<INamedTypeSymbol> Levels(this INamedTypeSymbol type)
    {
        var levels = new Stack<INamedTypeSymbol>();
        for (var level = type; level is not null && level.PlainName() != NetworkedComponent; level = level.BaseType) levels.Push(level);
        return levels;
    }

    /// <summary>One of the attributes of rooms or of the car's values, by its short name.</summary>
    public static AttributeData? Attribute(this ISymbol symbol, string name)
    {
        foreach (var attribute in symbol.GetAttributes())
            if (attribute.AttributeClass is { } type && type.Name == name + "Attribute"
                && (type.PlainName().StartsWith(Rooms) || type.PlainName().StartsWith(CarValues)))
                return attribute;
        return null;
    }

    public static T? Setting<T>(this AttributeData attribute, string name)
    {
        foreach (var pair in attribute.NamedArguments)
            if (pair.Key == name && pair.Value.Value is T value) return value;
        return default;
    }
}
