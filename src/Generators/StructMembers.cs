using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>The fields and plain properties that make up a struct, in the order of their declaration.</summary>
static class StructMembers
{
    public readonly record struct Member(ISymbol Symbol, ITypeSymbol Type)
    {
        public string Name => Symbol.Name;
    }

    public static IReadOnlyList<Member> Of(ITypeSymbol type)
    {
        var fields = type.GetMembers().OfType<IFieldSymbol>().Where(field => !field.IsStatic).ToArray();
        var members = new List<Member>();
        foreach (var symbol in type.GetMembers())
        {
            if (symbol.IsStatic || symbol.DeclaredAccessibility is not (Accessibility.Public or Accessibility.Internal)) continue;
            if (symbol is IFieldSymbol { IsReadOnly: false } field) members.Add(new(field, field.Type));
            if (symbol is IPropertySymbol { IsIndexer: false, GetMethod: not null, SetMethod: not null } property && IsStored(property, fields))
                members.Add(new(property, property.Type));
        }
        return members;
    }

    /// <summary>
    /// Whether the struct stores the property's value. A property of another assembly does not show its field; then a struct without public fields is taken to
    /// consist of its properties.
    /// </summary>
    static bool IsStored(IPropertySymbol property, IFieldSymbol[] fields) => property.DeclaringSyntaxReferences.Length > 0
        ? fields.Any(field => SymbolEqualityComparer.Default.Equals(field.AssociatedSymbol, property))
        : !fields.Any(field => field.DeclaredAccessibility == Accessibility.Public);
}
