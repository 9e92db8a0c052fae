/*
 * Puts one statement at a time into a small program, compiles it in memory and compares what the
 * DestroyedObjects analyzer reports with the expected ids. The program declares components,
 * interfaces and type parameters, so that a statement can test each kind of variable for null. It
 * must compile without errors before the analyzer's answer counts.
 */
using Kestrava.Generators;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Kestrava.Engine.Tests.Objects;

/// <summary>The compiler rejects code that would take a destroyed object for a living one.</summary>
public class DestroyedObjectsRuleTests
{
    /// <summary>
    /// The runtime's own list of the assemblies this process may load. It covers .NET and the
    /// engine, which the compiled program uses. Static, because xUnit makes a new instance for each
    /// case.
    /// </summary>
    static readonly MetadataReference[] references =
        [.. ((string)AppContext.GetData("TRUSTED_PLATFORM_ASSEMBLIES")!).Split(Path.PathSeparator).Select(path => MetadataReference.CreateFromFile(path))];

    /// <summary>
    /// A destroyed object is still a reference, and only the engine's == takes it for null. The
    /// operators ?., ??, ??= and the null patterns look at the reference itself, hence KES001 for
    /// components. KES002 is for types that may hide a component, where even == compares
    /// references: IHorn, which Car implements, or an open type parameter. IPlain has no such
    /// class. A cast to object is accepted, and so is King.Instance, because
    /// Only&lt;King&gt;.Living is already null for a destroyed object.
    /// </summary>
    [Theory]
    [InlineData("car?.Destroy();", "KES001")]
    [InlineData("use(car ?? spare);", "KES001")]
    [InlineData("car ??= spare;", "KES001")]
    [InlineData("use(car is null);", "KES001")]
    [InlineData("use(car is not null);", "KES001")]
    [InlineData("use(car is { } found);", "KES001")]
    [InlineData("use(car == null || car != spare);", "")]
    [InlineData("use((object?)car ?? spare);", "")]
    [InlineData("use(car is Truck);", "")]
    [InlineData("use(horn == null);", "KES002")]
    [InlineData("horn?.Blow();", "KES002")]
    [InlineData("use(Alive.IsAlive(horn));", "")]
    [InlineData("use(plain == null);", "")]
    [InlineData("use(anything != null);", "KES002")]
    [InlineData("use(component is null);", "KES001")]
    [InlineData("King.Instance?.Destroy();", "")]
    [InlineData("use(King.Instance ?? spare);", "")]
    [InlineData("use(King.Instance is { } found);", "")]
    [InlineData("use(King.Instance is not { } found);", "")]
    [InlineData("use(text ?? number?.ToString());", "")]
    public async Task The_analyzer_reports_null_checks_that_miss_destroyed_objects(string line, string expected)
    {
        // With two dollar signs single braces are plain text, and only the doubled ones insert the
        // statement.
        string source = $$"""
            #nullable enable
            using System;
            using Kestrava.Engine.Objects;
            interface IHorn { void Blow(); }
            interface IPlain { }
            class Car : Component, IHorn { public void Blow() { } }
            class Truck : Car { }
            [OnlyOne] class King : Car { public static King? Instance => Only<King>.Living; }
            class Test<TAnything, TComponent> where TAnything : class where TComponent : Component
            {
                void Run(Car? car, Car spare, IHorn? horn, IPlain? plain, TAnything? anything, TComponent? component,
                    string? text, int? number, Action<object?> use)
                {
                    {{line}}
                }
            }
            """;
        var compilation = CSharpCompilation.Create("Test", [CSharpSyntaxTree.ParseText(source)], references, new(OutputKind.DynamicallyLinkedLibrary));
        // A mistyped statement would otherwise look like one without reports. Warnings are let
        // through.
        Assert.Empty(compilation.GetDiagnostics().Where(found => found.Severity == DiagnosticSeverity.Error));

        var found = await compilation.WithAnalyzers([new DestroyedObjects()]).GetAnalyzerDiagnosticsAsync();
        // The ids are joined, so a statement reported twice fails too: "KES001 KES001" is not
        // "KES001".
        Assert.Equal(expected, string.Join(" ", found.Select(one => one.Id)));
    }
}
