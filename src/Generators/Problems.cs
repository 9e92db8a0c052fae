/*
 * Defines the errors that the generators report, and gathers those found for one type until they
 * are handed over as a list that compares by content.
 */
using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

static class Problems
{
    /// <summary>
    /// ProblemList.Add fills only {0}; DestroyedObject also has {1} and needs a second argument
    /// when its diagnostic is created.
    /// </summary>
    public static readonly DiagnosticDescriptor
        DestroyedObject = Make("KES001", "'{0}' looks past the destruction of a {1}: compare with == null or != null"),
        HiddenObject = Make("KES002", "An engine object may stand behind '{0}', and == compares references there: use Alive.IsAlive"),
        NotPartial = Make("KES010", "'{0}' and the types around it must be partial, since code is added to it"),
        CannotTravel = Make("KES011", "A value of type '{0}' cannot travel to other players"),
        NoCapacity = Make("KES012", "'{0}' needs [Capacity(n)]"),
        NotNetworked = Make("KES013", "'{0}' is replicated, so its class must derive from NetworkedComponent"),
        Hidden = Make("KES014", "'{0}' takes part in rooms, so it cannot be private");

    static DiagnosticDescriptor Make(string id, string message) =>
        new(id, message, message, "Kestrava", DiagnosticSeverity.Error, isEnabledByDefault: true);
}

/// <summary>Collects what is wrong with one type.</summary>
sealed class ProblemList
{
    readonly List<Diagnostic> found = [];

    public void Add(DiagnosticDescriptor problem, ISymbol where, string what) =>
        found.Add(Diagnostic.Create(problem, where.Locations.FirstOrDefault(), what));

    /// <summary>
    /// Wraps found without copying it, so a later Add would still change the returned list.
    /// </summary>
    public EquatableList<Diagnostic> ToList() => new(found);
}
