/*
 * Lays the replicated properties of a type and its base classes out as one row of words, and
 * generates the code that reads and writes them. The constructor does it all: for each property it
 * appends forms to Words and a range to Places, and it keeps the generated body if the type itself
 * declares the property. A property's offset is the length of Words when its turn comes, and that
 * number is written into the generated code, so the order of additions is the layout.
 */
using System.Text;
using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>Generates the replicated properties of a type: the form of all their words, those of base classes first, and the bodies of its own.</summary>
sealed class ReplicatedProperties
{
    const string ChangeHandlers = "RunChangeHandler";

    readonly ProblemList problems;
    readonly StringBuilder source = new();
    readonly StringBuilder handlers = new();

    /// <summary>Code that creates the <c>WordForm</c> of each word.</summary>
    public List<string> Words { get; } = [];

    /// <summary>Code that lists the name and words of each property.</summary>
    public List<string> Places { get; } = [];

    public string Source => source.ToString();

    public ReplicatedProperties(INamedTypeSymbol type, bool isComponent, ProblemList problems)
    {
        this.problems = problems;
        // Base classes come first, so their properties keep the same word numbers in a derived
        // type: if the base takes words 0 to 2, the next level starts at 3.
        foreach (var level in type.Levels())
            foreach (var property in level.GetMembers().OfType<IPropertySymbol>())
            {
                if (property.Attribute("Replicated") is not { } replicated) continue;
                if (!isComponent) problems.Add(Problems.NotNetworked, property, property.Name);
                int first = Words.Count;
                // Runs for inherited properties too, because it appends their words; only the text
                // it returns is dropped below.
                string body = Add(property);
                Places.Add($"new(\"{property.Name}\", {first}, {Words.Count - first})");
                if (!SymbolEqualityComparer.Default.Equals(level, type)) continue; // the class that declares it contains the body
                source.AppendLine(body);
                if (replicated.Setting<string>("OnChanged") is { } handler)
                    handlers.AppendLine($"            case \"{property.Name}\": {handler}(); break;");
            }
        if (handlers.Length > 0) AddHandlers();
    }

    string Add(IPropertySymbol property)
    {
        bool isCollection = property.Type.PlainName().StartsWith(Known.Rooms + ".Replicated");
        if (isCollection) return AddCollection(property, (INamedTypeSymbol)property.Type);
        return property.Type.SpecialType == SpecialType.System_String ? AddText(property) : AddValue(property);
    }

    string AddValue(IPropertySymbol property)
    {
        var map = new WordMap(property.Type, property);
        int first = AddWords(map, property), count = map.Words.Count;
        var (before, after) = CarValues.AroundWrite(property);
        return Declare(property, $$"""
                    get
                    {
                        var words = ReadWords("{{property.Name}}", {{first}}, {{count}});
                        return {{map.Read}};
                    }
                    {{SetterAccess(property)}}set
                    {
                        {{before}}
                        System.Span<uint> words = stackalloc uint[{{count}}];
                        {{map.Write}}
                        WriteWords("{{property.Name}}", {{first}}, words);
                        {{after}}
                    }
            """);
    }

    string AddText(IPropertySymbol property)
    {
        var map = new WordMap(property.Type, property);
        int first = AddWords(map, property), count = map.Words.Count;
        var (before, after) = CarValues.AroundWrite(property);
        // ReadText gets one less than the number of words: with 17 words the getter passes 16, and
        // the setter still writes all 17. The field goes in by ref, so what ReadText puts there
        // lasts until the next read.
        return $"    string? last{property.Name};\n" + Declare(property, $$"""
                    get => ReadText("{{property.Name}}", {{first}}, {{count - 1}}, ref last{{property.Name}});
                    {{SetterAccess(property)}}set
                    {
                        {{before}}
                        System.Span<uint> words = stackalloc uint[{{count}}];
                        global::{{Known.Rooms}}.ReplicatedText.Write(words, value);
                        WriteWords("{{property.Name}}", {{first}}, words);
                        {{after}}
                    }
            """);
    }

    string AddCollection(IPropertySymbol property, INamedTypeSymbol collection)
    {
        // Without the attribute the capacity is 0: the problem is reported and generation goes on,
        // with no words for entries.
        int capacity = property.Attribute("Capacity")?.ConstructorArguments[0].Value as int? ?? 0;
        if (capacity < 1) problems.Add(Problems.NoCapacity, property, property.Name);
        // Taken before the count word is added, so that word lies at first and the entries follow,
        // each key beside its value. A dictionary with capacity 3, one word per key and two per
        // value takes 1 + 3 * (1 + 2) = 10 words.
        int first = Words.Count;
        if (collection.TypeArguments.Length == 2) Words.Add("new(32)"); // how many entries a dictionary has

        var entry = collection.TypeArguments.Select(argument => new WordMap(argument, property)).ToArray();
        for (int i = 0; i < capacity; i++)
            foreach (var map in entry) AddWords(map, property);

        string codecs = "", arguments = "";
        for (int i = 0; i < entry.Length; i++)
        {
            string name = $"{property.Name}Codec{i}";
            codecs += Codec(name, collection.TypeArguments[i].FullName(), entry[i]);
            arguments += $", new {name}()";
        }
        // The getter creates the collection on first use and returns the same one from then on.
        return $"{codecs}    {collection.FullName()}? its{property.Name};\n" + Declare(property,
            $"        get => its{property.Name} ??= new(this, \"{property.Name}\", {first}, {capacity}{arguments});");
    }

    static string Codec(string name, string type, WordMap map) => $$"""
            sealed class {{name}}() : global::{{Known.Rooms}}.WordCodec<{{type}}>({{map.Words.Count}})
            {
                public override {{type}} Read(System.ReadOnlySpan<uint> words) => {{map.Read}};
                public override void Write(System.Span<uint> words, {{type}} value)
                {
                    {{map.Write}}
                }
            }

        """;

    /// <summary>
    /// Both parts of a partial property must agree in accessibility and type, so these are taken
    /// from the declaration.
    /// </summary>
    static string Declare(IPropertySymbol property, string accessors) =>
        $"    {property.DeclaredAccessibility.Written()} partial {property.Type.Declared()} {property.Name}\n    {{\n{accessors}\n    }}\n";

    /// <summary>
    /// C# rejects an accessor modifier that repeats the property's own, so equal access gives an
    /// empty text; a public property with a private setter gives the word private and a space.
    /// </summary>
    static string SetterAccess(IPropertySymbol property)
    {
        var access = property.SetMethod?.DeclaredAccessibility ?? property.DeclaredAccessibility;
        return access == property.DeclaredAccessibility ? "" : access.Written() + " ";
    }

    /// <summary>
    /// Returns the index of the first word added, which the generated code uses as its offset.
    /// </summary>
    int AddWords(WordMap map, ISymbol declared)
    {
        if (map.Unknown is not null) problems.Add(Problems.CannotTravel, declared, map.Unknown.ToDisplayString());
        int first = Words.Count;
        foreach (var word in map.Words) Words.Add(word.IsFloat ? $"new({word.Bits}, true)" : $"new({word.Bits})");
        return first;
    }

    /// <summary>
    /// Only properties that the type itself declares have a case; the names of inherited ones go on
    /// to the base class.
    /// </summary>
    void AddHandlers() => source.Append($$"""
            protected override void {{ChangeHandlers}}(string property)
            {
                switch (property)
                {
        {{handlers}}            default: base.{{ChangeHandlers}}(property); break;
                }
            }

        """);
}
