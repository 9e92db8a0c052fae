/*
 * Reports null tests that can miss a destroyed engine object. Initialize registers Check for the
 * kinds of operation that can test for null, and Check works out the tested type and asks
 * Disguises about it. An engine object type gives one problem, a type that may hide an engine
 * object the other. All checks of a compilation share one Disguises.
 */
using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Kestrava.Generators;

/// <summary>
/// A destroyed engine object equals null, but only <c>==</c> and <c>!=</c> on its own type know that. Reports code that checks only the reference.
/// </summary>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class DestroyedObjects : DiagnosticAnalyzer
{
    /// <summary>
    /// Roslyn accepts reports only for descriptors listed here, so a new problem used in Check must
    /// be added too.
    /// </summary>
    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics => [Problems.DestroyedObject, Problems.HiddenObject];

    public override void Initialize(AnalysisContext context)
    {
        context.ConfigureGeneratedCodeAnalysis(GeneratedCodeAnalysisFlags.None);
        // Check may then run on several threads at once, so whatever it shares, here disguises,
        // has to bear that.
        context.EnableConcurrentExecution();
        context.RegisterCompilationStartAction(start =>
        {
            // Without the engine's base type in the compilation, no check is registered at all.
            if (start.Compilation.GetTypeByMetadataName(Known.EngineObject) is null) return;
            var disguises = new Disguises(start.Compilation);
            start.RegisterOperationAction(found => Check(found, disguises), OperationKind.ConditionalAccess, OperationKind.Coalesce,
                OperationKind.CoalesceAssignment, OperationKind.ConstantPattern, OperationKind.RecursivePattern, OperationKind.Binary);
        });
    }

    static void Check(OperationAnalysisContext context, Disguises disguises)
    {
        // The pattern in "is not null" is a constant null inside a negation, so it is caught as
        // well. A recursive pattern counts only if it does not narrow the type, because otherwise
        // it is a type test too. A comparison counts only without an operator method, which means
        // that it compares bare references.
        var (tested, what) = context.Operation switch
        {
            IConditionalAccessOperation access => (TypeOf(access.Operation), "?."),
            ICoalesceOperation coalesce => (TypeOf(coalesce.Value), "??"),
            ICoalesceAssignmentOperation assignment => (TypeOf(assignment.Target), "??="),
            IConstantPatternOperation { Value.ConstantValue: { HasValue: true, Value: null } } pattern => (pattern.InputType, "is null"),
            IRecursivePatternOperation pattern when SymbolEqualityComparer.Default.Equals(pattern.MatchedType, pattern.InputType) =>
                (pattern.InputType, "is { }"),
            IBinaryOperation { OperatorKind: BinaryOperatorKind.Equals or BinaryOperatorKind.NotEquals, OperatorMethod: null } comparison =>
                (ComparedWithNull(comparison), "=="),
            _ => (null, ""),
        };
        // A comparison in which neither side is null has no tested type and ends here.
        if (tested is null || IsTrulyNull(context.Operation)) return;
        if (disguises.IsEngineObject(tested))
        {
            // An engine object arrives with == only if the built-in operator was chosen, as in car
            // == (object)null, and that is not reported.
            if (what != "==") Report(Problems.DestroyedObject, what, tested.Name);
        }
        else if (disguises.MayHideOne(tested)) Report(Problems.HiddenObject, tested.Name);

        void Report(DiagnosticDescriptor problem, params object[] words) =>
            context.ReportDiagnostic(Diagnostic.Create(problem, context.Operation.Syntax.GetLocation(), words));
    }

    /// <summary>Whether the code checks the static Instance of a type that allows only one, which really is null once that one is destroyed.</summary>
    static bool IsTrulyNull(IOperation test) =>
        test switch
        {
            IConditionalAccessOperation access => access.Operation,
            ICoalesceOperation coalesce => coalesce.Value,
            IPatternOperation { Parent: IIsPatternOperation question } => question.Value,
            IPatternOperation { Parent: INegatedPatternOperation { Parent: IIsPatternOperation question } } => question.Value,
            _ => null,
        } is IPropertyReferenceOperation { Property: { IsStatic: true, Name: "Instance" } property }
        && property.ContainingType.GetAttributes().Any(static attribute => attribute.AttributeClass?.Name == "OnlyOneAttribute");

    /// <summary>
    /// Null may stand on either side, and the type of the other operand is returned.
    /// </summary>
    static ITypeSymbol? ComparedWithNull(IBinaryOperation comparison)
    {
        if (IsNull(comparison.RightOperand)) return TypeOf(comparison.LeftOperand);
        return IsNull(comparison.LeftOperand) ? TypeOf(comparison.RightOperand) : null;
    }

    static bool IsNull(IOperation operand) => operand.ConstantValue is { HasValue: true, Value: null };

    /// <summary>The type as written. With a cast to object, code can say that it means the reference itself.</summary>
    static ITypeSymbol? TypeOf(IOperation operand)
    {
        while (operand is IConversionOperation { IsImplicit: true } conversion) operand = conversion.Operand;
        // The loop stops at an explicit cast, so (object)car gives object. An interface operand
        // that == converts to object implicitly still gives the interface, which Disguises needs
        // to see.
        return operand.Type;
    }
}
