using System.Collections;
using System.Reflection;
using System.Reflection.Emit;
using System.Reflection.Metadata;
using System.Reflection.Metadata.Ecma335;
using System.Runtime.CompilerServices;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.Foundation.Startup;

/// <summary>
/// Most of the game is compiled when it is built, but not code for the processor's newest instructions, nor generic types with our own structs, such as
/// lists. Both are compiled on a background thread while the player sees the menu. Otherwise a car's first collision, for example, would cause a hitch.
/// Types that Linq chooses only at run time, such as for a Select of structs after a Where, are not found here, and are compiled on first use.
/// </summary>
public static class CompileAhead
{
    const BindingFlags Own = BindingFlags.Instance | BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    static readonly Dictionary<short, OpCode> instructions = typeof(OpCodes).GetFields()
        .Select(static field => (OpCode)field.GetValue(null)!).ToDictionary(static code => code.Value);

    public static Thread Begin()
    {
        var compiler = new Thread(CompileAll) { IsBackground = true, Name = "Compiler", Priority = ThreadPriority.Lowest };
        compiler.Start();
        return compiler;
    }

    static void CompileAll()
    {
        foreach (var type in PhysicsWorld.Library.GetTypes())
            foreach (var method in type.GetMethods(Own).Concat<MethodBase>(type.GetConstructors(Own))) Compile(method);

        var callers = new Queue<MethodBase>();
        var seen = new HashSet<int>();
        foreach (var assembly in (Assembly[])[typeof(CompileAhead).Assembly, typeof(Component).Assembly, PhysicsWorld.Library])
            foreach (int token in GenericsIn(assembly))
                if (Resolve(assembly.ManifestModule, token, null, null) is { } method) Meet(method);
        while (callers.TryDequeue(out var caller))
            foreach (var method in CallsIn(caller)) Meet(method);

        void Meet(MethodBase method)
        {
            if (!ArgumentsOf(method).Any(static type => type.IsValueType) || !seen.Add(KindOf(method)) || !Compile(method)) return;
            callers.Enqueue(method);
            if (method is ConstructorInfo { DeclaringType: { } made } && (made.IsAssignableTo(typeof(IEnumerator)) || made.IsAssignableTo(typeof(IDictionary))))
                foreach (var step in made.GetMethods(Own).Where(IsCalledUnnamed)) Meet(step);
        }
    }

    /// <summary>Methods that loops and GetValueOrDefault call through an interface.</summary>
    static bool IsCalledUnnamed(MethodInfo method) =>
        method.Name is "MoveNext" or "get_Current" or "Dispose" or "TryGetValue" || method.Name.EndsWith(".GetEnumerator", StringComparison.Ordinal);

    /// <summary>The tokens of all methods of generic types, and of all generic methods, that an assembly refers to.</summary>
    static unsafe IEnumerable<int> GenericsIn(Assembly assembly)
    {
        if (!assembly.TryGetRawMetadata(out byte* start, out int length)) return [];
        var metadata = new MetadataReader(start, length);
        return [
            .. metadata.MemberReferences.Where(one => metadata.GetMemberReference(one) is var member && member.GetKind() == MemberReferenceKind.Method
                && member.Parent.Kind == HandleKind.TypeSpecification).Select(static one => MetadataTokens.GetToken(one)),
            .. Enumerable.Range(1, metadata.GetTableRowCount(TableIndex.MethodSpec))
                .Select(static row => MetadataTokens.GetToken(MetadataTokens.MethodSpecificationHandle(row))),
        ];
    }

    static Type[] ArgumentsOf(MethodBase method) =>
        [.. method.DeclaringType?.GenericTypeArguments ?? [], .. method.IsGenericMethod ? method.GetGenericArguments() : []];

    /// <summary>The same for all reference types, because they share one compiled version.</summary>
    static int KindOf(MethodBase method)
    {
        var kind = new HashCode();
        kind.Add(method.Module);
        kind.Add(method.MetadataToken);
        foreach (var type in ArgumentsOf(method)) kind.Add(type.IsValueType ? type : null);
        return kind.ToHashCode();
    }

    static IEnumerable<MethodBase> CallsIn(MethodBase caller)
    {
        byte[] code = caller.GetMethodBody()?.GetILAsByteArray() ?? [];
        for (int at = 0; at < code.Length;)
        {
            var instruction = instructions[code[at] == 0xFE ? (short)(0xFE00 | code[++at]) : code[at]];
            at++;
            if (instruction.OperandType == OperandType.InlineMethod && Resolve(caller.Module, BitConverter.ToInt32(code, at),
                caller.DeclaringType?.GenericTypeArguments, caller.IsGenericMethod ? caller.GetGenericArguments() : null) is { } method) yield return method;
            at += instruction.OperandType switch
            {
                OperandType.InlineNone => 0,
                OperandType.ShortInlineBrTarget or OperandType.ShortInlineI or OperandType.ShortInlineVar => 1,
                OperandType.InlineVar => 2,
                OperandType.InlineI8 or OperandType.InlineR => 8,
                OperandType.InlineSwitch => 4 + 4 * BitConverter.ToInt32(code, at),
                _ => 4,
            };
        }
    }

    static MethodBase? Resolve(Module module, int token, Type[]? typeArguments, Type[]? methodArguments)
    {
        try
        {
            return module.ResolveMethod(token, typeArguments, methodArguments);
        }
        catch (Exception problem) when (problem is ArgumentException or BadImageFormatException or TypeLoadException or FileNotFoundException)
        {
            return null; // it exists only on another operating system
        }
    }

    /// <summary>Returns false for methods that have no code of their own.</summary>
    static bool Compile(MethodBase method)
    {
        bool isCode = (method.MethodImplementationFlags & MethodImplAttributes.CodeTypeMask) == MethodImplAttributes.IL
            && !method.Attributes.HasFlag(MethodAttributes.PinvokeImpl);
        if (!isCode || method.IsAbstract || method.ContainsGenericParameters || method.DeclaringType is not { ContainsGenericParameters: false }) return false;
        method.MethodHandle.GetFunctionPointer(); // creates the entry point, without which methods called through an interface would be skipped
        RuntimeHelpers.PrepareMethod(method.MethodHandle,
            ArgumentsOf(method) is { Length: > 0 } types ? [.. types.Select(static type => type.TypeHandle)] : null);
        return true;
    }
}
