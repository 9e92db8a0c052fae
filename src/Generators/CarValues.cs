using System.Text;
using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>
/// Generates what a car's values need besides replication: each new value is reported to its group of listeners, and <c>ReadFrom</c> and <c>CopyTo</c> copy all
/// values between the component and the records of its save file, to and from the fields with the same names.
/// </summary>
static class CarValues
{
    /// <summary>Statements for the beginning and the end of the property's setter; empty for any other property.</summary>
    public static (string Before, string After) AroundWrite(IPropertySymbol property)
    {
        if (property.Attribute("CarValue") is not { } value) return ("", "");
        string type = property.Type.FullName();
        return ($"if (System.Collections.Generic.EqualityComparer<{type}>.Default.Equals({property.Name}, value)) return;",
            $"HandleWrite({value.ConstructorArguments[0].Value});");
    }

    public static string CopiesOf(INamedTypeSymbol type)
    {
        if (type.Attribute("SavedIn") is not { } saved) return "";
        var values = type.GetMembers().OfType<IPropertySymbol>().Where(property => property.Attribute("CarValue") is not null).ToArray();
        return string.Concat(saved.ConstructorArguments[0].Values.Select(record => CopiesOf((INamedTypeSymbol)record.Value!, values)));
    }

    static string CopiesOf(INamedTypeSymbol record, IPropertySymbol[] values)
    {
        StringBuilder read = new(), copy = new();
        foreach (var field in record.GetMembers().OfType<IFieldSymbol>())
        {
            var value = values.FirstOrDefault(value => field.Name.Equals(NameInFile(value), StringComparison.OrdinalIgnoreCase));
            if (value is null) continue;
            read.AppendLine($"        {value.Name} = record.{field.Name};");
            copy.AppendLine($"        record.{field.Name} = {value.Name};");
        }
        return $$"""
                void ReadFrom({{record.FullName()}} record)
                {
            {{read}}    }

                void CopyTo({{record.FullName()}} record)
                {
            {{copy}}    }

            """;
    }

    static string NameInFile(IPropertySymbol value) => value.Attribute("CarValue")!.Setting<string>("SavedAs") ?? value.Name;
}
