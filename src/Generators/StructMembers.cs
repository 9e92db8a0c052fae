using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>The fields and plain properties that make up a struct, in the order of their declaration.</summary>
static class StructMembers
{
    public readonly record struct Member(ISymbol Symbol, ITypeSymbol Type);

    public static IReadOnlyList<Member> Of(ITypeSymbol type)
    {
        var members = new List<Member>();
        foreach (var symbol in type.GetMembers())
        {
            if (symbol.IsStatic || symbol.DeclaredAccessibility is not (Accessibility.Public or Accessibility.Internal)) continue;
            if (symbol is IFieldSymbol { IsReadOnly: false, AssociatedSymbol: null } field) members.Add(new(field, field.Type));
            if (symbol is IPropertySymbol { IsIndexer: false, GetMethod: not null, SetMethod: not null } property && IsStored(property, type)) members.Add(new(property, property.Type));
        }
        return members;
    }

    /// <summary>A property of another library shows no field; its struct then has no public ones either.</summary>
    static bool IsStored(IPropertySymbol property, ITypeSymbol type)
    {
        if (property.DeclaringSyntaxReferences.Length == 0) return !type.GetMembers().OfType<IFieldSymbol>().Any(field => !field.IsStatic && field.DeclaredAccessibility == Accessibility.Public);
        return type.GetMembers().OfType<IFieldSymbol>().Any(field => SymbolEqualityComparer.Default.Equals(field.AssociatedSymbol, property));
    }
}
