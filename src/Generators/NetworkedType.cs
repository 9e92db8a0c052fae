using System.Text;
using Kestrava.Realtime;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.CSharp.Syntax;

namespace Kestrava.Generators;

/// <summary>Everything generated for one type with replicated properties or remote calls.</summary>
sealed class NetworkedType
{
    readonly INamedTypeSymbol type;
    readonly bool isComponent;
    readonly StringBuilder members = new();
    readonly List<string> words = [], properties = [], calls = [], runs = [], handlers = [];
    readonly List<Diagnostic> problems = [];
    int wordCount;

    /// <summary>Compares by content, so that nothing is generated again while it stays the same.</summary>
    public sealed record Output(string Name, string Source, string Registration, EquatableList<Diagnostic> Problems);

    NetworkedType(INamedTypeSymbol type)
    {
        this.type = type;
        isComponent = type.DerivesFrom(Known.NetworkedComponent);
    }

    /// <summary>Null for a type that has nothing to do with rooms.</summary>
    public static Output? Read(INamedTypeSymbol type)
    {
        var networked = new NetworkedType(type);
        if (!networked.isComponent && !type.GetMembers().Any(member => member.Attribute("RemoteCall") is not null || member.Attribute("Replicated") is not null)) return null;
        if (type.PlainName() == Known.NetworkedComponent) return null;
        networked.AddProperties();
        networked.AddCalls();
        return networked.Write();
    }

    // ---- replicated properties

    void AddProperties()
    {
        foreach (var level in BaseFirst())
            foreach (var property in level.GetMembers().OfType<IPropertySymbol>())
                if (property.Attribute("Replicated") is { } replicated) AddProperty(property, replicated, isOwn: SymbolEqualityComparer.Default.Equals(level, type));
    }

    Stack<INamedTypeSymbol> BaseFirst()
    {
        var levels = new Stack<INamedTypeSymbol>();
        for (var level = type; level is not null && level.PlainName() != Known.NetworkedComponent; level = level.BaseType) levels.Push(level);
        return levels;
    }

    void AddProperty(IPropertySymbol property, AttributeData replicated, bool isOwn)
    {
        int first = wordCount;
        string name = property.Name;
        if (!isComponent) Report(Problems.NotNetworked, property, name);
        if (property.Type is INamedTypeSymbol { TypeArguments.Length: > 0 } generic && generic.PlainName() is { } kind && kind.StartsWith(Known.Rooms + ".Replicated"))
            AddCollection(property, generic, isOwn);
        else if (property.Type.SpecialType == SpecialType.System_String) AddText(property, isOwn);
        else AddValue(property, isOwn);

        properties.Add($"new(\"{name}\", {first}, {wordCount - first})");
        if (isOwn && replicated.Setting<string>("OnChanged") is { } handler) handlers.Add($"case \"{name}\": {handler}(); break;");
    }

    void AddValue(IPropertySymbol property, bool isOwn)
    {
        var map = new WordMap(property.Type, property);
        int first = AddWords(map, property);
        if (!isOwn) return;
        int count = map.Words.Count;
        string get = count == 1
            ? $"get {{ uint word = ReadWord(\"{property.Name}\", {first}); return {map.Read.Replace("words[0]", "word")}; }}"
            : $"get {{ var words = ReadWords(\"{property.Name}\", {first}, {count}); return {map.Read}; }}";
        string set = count == 1
            ? $"set => WriteWord(\"{property.Name}\", {first}, {map.Words[0].Make});"
            : $"set {{ System.Span<uint> words = stackalloc uint[{count}]; {Fill(map)} WriteWords(\"{property.Name}\", {first}, words); }}";
        Declare(property, $"{get} {Access(property.SetMethod, property)}{set}");
    }

    void AddText(IPropertySymbol property, bool isOwn)
    {
        var map = new WordMap(property.Type, property);
        int first = AddWords(map, property), characters = map.Words.Count - 1;
        if (!isOwn) return;
        members.AppendLine($"    string? last{property.Name};");
        Declare(property, $"get => ReadText(\"{property.Name}\", {first}, {characters}, ref last{property.Name}); {Access(property.SetMethod, property)}"
            + $"set {{ System.Span<uint> words = stackalloc uint[{characters + 1}]; "
            + $"global::{Known.Rooms}.ReplicatedText.Write(words, value); WriteWords(\"{property.Name}\", {first}, words); }}");
    }

    void AddCollection(IPropertySymbol property, INamedTypeSymbol collection, bool isOwn)
    {
        int capacity = property.Attribute("Capacity")?.ConstructorArguments[0].Value as int? ?? 0;
        if (capacity < 1) Report(Problems.NoCapacity, property, property.Name);
        var entry = collection.TypeArguments.Select(argument => new WordMap(argument, property)).ToArray();
        int first = wordCount;
        if (entry.Length == 2) AddWord(32, false); // how many entries a dictionary has
        for (int i = 0; i < capacity; i++)
            foreach (var map in entry) AddWords(map, property);
        if (!isOwn) return;
        var codecs = new List<string>();
        for (int i = 0; i < entry.Length; i++) codecs.Add($"new {AddCodec($"{property.Name}Codec{i}", collection.TypeArguments[i], entry[i])}()");
        members.AppendLine($"    {collection.FullName()}? its{property.Name};");
        Declare(property, $"get => its{property.Name} ??= new(this, \"{property.Name}\", {first}, {capacity}, {string.Join(", ", codecs)});");
    }

    string AddCodec(string name, ITypeSymbol entry, WordMap map)
    {
        members.AppendLine($$"""
                sealed class {{name}}() : global::{{Known.Rooms}}.WordCodec<{{entry.FullName()}}>({{map.Words.Count}})
                {
                    public override {{entry.FullName()}} Read(System.ReadOnlySpan<uint> words) => {{map.Read}};
                    public override void Write(System.Span<uint> words, {{entry.FullName()}} value) { {{Fill(map)}} }
                }
            """);
        return name;
    }

    static string Fill(WordMap map) => string.Join(" ", map.Words.Select((word, i) => $"words[{i}] = {word.Make};"));

    int AddWords(WordMap map, ISymbol declared)
    {
        if (map.Unknown is not null) Report(Problems.CannotTravel, declared, map.Unknown.ToDisplayString());
        int first = wordCount;
        foreach (var word in map.Words) AddWord(word.Bits, word.IsFloat);
        return first;
    }

    void AddWord(int bits, bool isFloat)
    {
        words.Add(isFloat ? $"new({bits}, true)" : $"new({bits})");
        wordCount++;
    }

    void Declare(IPropertySymbol property, string body) =>
        members.AppendLine($"    {Accessibility(property)} partial {property.Type.ToDisplayString(withNull)} {property.Name} {{ {body} }}");

    static readonly SymbolDisplayFormat withNull =
        SymbolDisplayFormat.FullyQualifiedFormat.AddMiscellaneousOptions(SymbolDisplayMiscellaneousOptions.IncludeNullableReferenceTypeModifier);

    static string Accessibility(ISymbol symbol) => Microsoft.CodeAnalysis.CSharp.SyntaxFacts.GetText(symbol.DeclaredAccessibility);

    static string Access(IMethodSymbol? accessor, IPropertySymbol property) =>
        accessor is null || accessor.DeclaredAccessibility == property.DeclaredAccessibility ? "" : Accessibility(accessor) + " ";

    // ---- remote calls

    void AddCalls()
    {
        foreach (var level in isComponent ? BaseFirst() : new([type]))
            foreach (var method in level.GetMembers().OfType<IMethodSymbol>())
                if (method.Attribute("RemoteCall") is { } call) AddCall(method, call, isOwn: SymbolEqualityComparer.Default.Equals(level, type));
    }

    void AddCall(IMethodSymbol method, AttributeData call, bool isOwn)
    {
        var (from, to) = (Convert.ToInt32(call.ConstructorArguments[0].Value), Convert.ToInt32(call.ConstructorArguments[1].Value));
        uint key = call.Setting<uint>("Key") is var given and not 0 ? given : StableHash.Of($"{method.ContainingType.Name}.{method.Name}");
        string sender = (method.IsStatic ? "Rpc_" : "RPC_") + method.Name;
        calls.Add($"new({key}u, \"{sender}\", (global::Kestrava.Realtime.Senders){from}, (global::Kestrava.Realtime.Receivers){to})");
        if (!isOwn) return;

        const int OnePlayer = 4;
        var (parameters, arguments, writes, reads, taken) = (new List<string>(), new List<string>(), new StringBuilder(), new StringBuilder(), new List<string>());
        if (to == OnePlayer) parameters.Add($"global::{Known.PlayerRef} receiver");
        foreach (var parameter in method.Parameters)
        {
            if (parameter.Type.PlainName() == Known.CallInfo)
            {
                arguments.Add($"new(global::{Known.Rooms}.RoomRunner.LocalPlayer, true)");
                taken.Add("__info");
                continue;
            }
            parameters.Add($"{parameter.Type.ToDisplayString(withNull)} {parameter.Name}");
            arguments.Add(parameter.Name);
            writes.Append(CallArguments.Write(parameter.Type, parameter.Name, out var unknown));
            reads.Append($"var {parameter.Name} = {CallArguments.Read(parameter.Type)}; ");
            taken.Add(parameter.Name);
            if (unknown is not null) Report(Problems.CannotTravel, method, unknown.ToDisplayString());
        }
        string receiver = to == OnePlayer ? ", receiver" : "";
        string send = method.IsStatic
            ? $"global::{Known.Rooms}.RemoteCalls.Send({Number}u, {key}u, __call{receiver})"
            : $"SendCall(\"{sender}\", {key}u, __call{receiver})";
        members.AppendLine($$"""
                public {{(method.IsStatic ? "static " : "")}}void {{sender}}({{string.Join(", ", parameters)}})
                {
                    var __call = global::{{Known.Rooms}}.CallWriter.Begin();
                    {{writes}}
                    if ({{send}}) {{method.Name}}({{string.Join(", ", arguments)}});
                }
            """);
        runs.Add($"case {key}u: {{ {reads}if (!__arguments.Failed) {method.Name}({string.Join(", ", taken)}); break; }}");
    }

    // ---- the whole

    uint Number => StableHash.Of(type.PlainName());

    Output Write()
    {
        AddDispatchers();
        string name = type.PlainName();
        string form = $"new({Number}u, \"{name}\", [{string.Join(", ", words)}], [{string.Join(", ", calls)}])"
            + $" {{ GivesWay = {Flag("GivesWay")}, IsDetail = {Flag("Detail")} }}";
        bool runsRoomCalls = !isComponent && runs.Count > 0;
        if (!IsVisible(type)) Report(Problems.Hidden, type, type.Name);
        string registration = type.IsAbstract && !type.IsStatic && !runsRoomCalls || type.IsGenericType ? ""
            : $"global::{Known.Rooms}.NetworkedKind.Register(typeof({type.FullName()}), {form}, [{string.Join(", ", properties)}]{(runsRoomCalls ? $", {type.FullName()}.RunRoomCall" : "")});";
        return new(name, members.Length == 0 ? "" : Wrap(), registration, new(problems));
    }

    static bool IsVisible(ITypeSymbol? level)
    {
        for (; level is not null; level = level.ContainingType)
            if (level.DeclaredAccessibility is Microsoft.CodeAnalysis.Accessibility.Private or Microsoft.CodeAnalysis.Accessibility.Protected) return false;
        return true;
    }

    string Flag(string attribute)
    {
        for (var level = type; level is not null; level = level.BaseType)
            if (level.Attribute(attribute) is not null) return "true";
        return "false";
    }

    void AddDispatchers()
    {
        string reader = $"ref global::{Known.Rooms}.CallReader __arguments, global::{Known.Rooms}.CallInfo __info";
        if (handlers.Count > 0)
            members.AppendLine($"    protected override void RunChangeHandler(string property) {{ switch (property) {{ {string.Join(" ", handlers)} default: base.RunChangeHandler(property); break; }} }}");
        if (runs.Count == 0) return;
        string otherwise = isComponent ? "default: base.RunCall(__key, ref __arguments, __info); break; " : "";
        members.AppendLine($"    {(isComponent ? "protected override void RunCall" : "internal static void RunRoomCall")}(uint __key, {reader}) {{ switch (__key) {{ {string.Join(" ", runs)} {otherwise}}} }}");
    }

    /// <summary>Inside the same namespace and containing types.</summary>
    string Wrap()
    {
        var source = new StringBuilder("// <auto-generated/>\n#nullable enable\n#pragma warning disable\n");
        if (!type.ContainingNamespace.IsGlobalNamespace) source.AppendLine($"namespace {type.ContainingNamespace.ToDisplayString()};");
        var around = new Stack<INamedTypeSymbol>();
        for (var level = type; level is not null; level = level.ContainingType) around.Push(level);
        foreach (var level in around)
        {
            if (!IsPartial(level)) Report(Problems.NotPartial, type, level.Name);
            source.AppendLine($"partial {(level.IsRecord ? "record " : "")}{(level.IsValueType ? "struct" : "class")} {level.ToDisplayString(SymbolDisplayFormat.MinimallyQualifiedFormat)}\n{{");
        }
        source.Append(members);
        foreach (var _ in around) source.AppendLine("}");
        return source.ToString();
    }

    static bool IsPartial(INamedTypeSymbol level) => level.DeclaringSyntaxReferences
        .Any(reference => reference.GetSyntax() is TypeDeclarationSyntax declaration && declaration.Modifiers.Any(modifier => modifier.Text == "partial"));

    void Report(DiagnosticDescriptor problem, ISymbol where, string what) => problems.Add(Diagnostic.Create(problem, where.Locations.FirstOrDefault(), what));
}
