/*
 * Tells whether a type is an engine object, or an interface or type parameter behind which one may
 * stand. IsEngineObject remembers its answer for each type asked about. MayHideOne looks
 * interfaces up in a set of names, which the first such question builds by walking the types of
 * the compilation and of its references whose names start with Kestrava.
 */
using System.Collections.Concurrent;
using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>Finds out whether a type may hide an engine object.</summary>
sealed class Disguises(Compilation compilation)
{
    /// <summary>
    /// The default comparer ignores nullability, so a reference type with and without its question
    /// mark shares one entry.
    /// </summary>
    readonly ConcurrentDictionary<ITypeSymbol, bool> engineObjects = new(SymbolEqualityComparer.Default);
    readonly Lazy<HashSet<string>> interfaces = new(() => FindInterfaces(compilation));

    public bool IsEngineObject(ITypeSymbol type) => engineObjects.GetOrAdd(type, static type =>
        type is ITypeParameterSymbol parameter
            ? parameter.ConstraintTypes.Any(constraint => constraint.DerivesFrom(Known.EngineObject))
            : type.DerivesFrom(Known.EngineObject));

    /// <summary>An interface that some engine object implements, or a type parameter that allows them.</summary>
    public bool MayHideOne(ITypeSymbol type) => type switch
    {
        ITypeParameterSymbol parameter => !parameter.HasValueTypeConstraint && !parameter.HasUnmanagedTypeConstraint
            && parameter.ConstraintTypes.All(constraint => constraint.TypeKind == TypeKind.Interface && MayHideOne(constraint)),
        { TypeKind: TypeKind.Interface } => interfaces.Value.Contains(type.PlainName()),
        _ => false,
    };

    static HashSet<string> FindInterfaces(Compilation compilation)
    {
        var found = new HashSet<string>();
        var own = compilation.SourceModule.ReferencedAssemblySymbols.Where(assembly => assembly.Name.StartsWith("Kestrava"));
        foreach (var assembly in own.Append(compilation.Assembly)) Search(assembly.GlobalNamespace, found);
        return found;
    }

    static void Search(INamespaceOrTypeSymbol place, HashSet<string> found)
    {
        foreach (var member in place.GetMembers())
        {
            if (member is not INamespaceOrTypeSymbol inner) continue;
            // AllInterfaces includes inherited ones, and PlainName drops type arguments, so one
            // implemented construction of a generic interface marks them all.
            if (inner is INamedTypeSymbol { TypeKind: TypeKind.Class } type && type.DerivesFrom(Known.EngineObject))
                foreach (var one in type.AllInterfaces) found.Add(one.PlainName());
            // Goes into types as well as namespaces, which finds nested classes.
            Search(inner, found);
        }
    }
}
