using System.Reflection;
using System.Reflection.Emit;
using System.Runtime.CompilerServices;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.Foundation.Startup;

/// <summary>
/// Compiles the game on a thread of its own, while the player sees the loading screen and the menu: whoever opens a screen or crashes for the first time
/// would otherwise wait for it.
/// </summary>
public static class CompileAhead
{
    const BindingFlags Own = BindingFlags.Instance | BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    static readonly Dictionary<short, OpCode> instructions = typeof(OpCodes).GetFields().Select(static field => (OpCode)field.GetValue(null)!).ToDictionary(static code => code.Value);

    public static Thread Begin()
    {
        var compiler = new Thread(CompileAll) { IsBackground = true, Name = "Compiler", Priority = ThreadPriority.Lowest };
        compiler.Start();
        return compiler;
    }

    static void CompileAll()
    {
        var callers = new Queue<MethodBase>();
        foreach (var assembly in (Assembly[])[typeof(CompileAhead).Assembly, typeof(Component).Assembly, PhysicsWorld.Library])
            foreach (var type in assembly.GetTypes())
                foreach (var method in MethodsOf(type))
                    if (Compile(method)) callers.Enqueue(method);

        // Lists of our own structs and the like are compiled for each kind of them, here and in the libraries.
        var seen = new HashSet<int>();
        while (callers.TryDequeue(out var caller))
            foreach (var (instruction, method) in CallsIn(caller))
            {
                if (!IsGeneric(method)) continue;
                // whoever makes one may call it through an interface
                foreach (var called in instruction == OpCodes.Newobj ? MethodsOf(method.DeclaringType!).Where(static method => method.IsVirtual).Append(method) : [method])
                    if (seen.Add(KindOf(called)) && Compile(called)) callers.Enqueue(called);
            }
    }

    static IEnumerable<MethodBase> MethodsOf(Type type) => type.GetMethods(Own).Concat<MethodBase>(type.GetConstructors(Own));

    static bool IsGeneric(MethodBase method) => method.IsGenericMethod || method.DeclaringType is { IsGenericType: true };

    static Type[] ArgumentsOf(MethodBase method) =>
        [.. method.DeclaringType?.GenericTypeArguments ?? [], .. method.IsGenericMethod ? method.GetGenericArguments() : []];

    /// <summary>The same for all classes, because they share one version.</summary>
    static int KindOf(MethodBase method)
    {
        var kind = new HashCode();
        kind.Add(method.Module);
        kind.Add(method.MetadataToken);
        foreach (var type in ArgumentsOf(method)) kind.Add(type.IsValueType ? type : null);
        return kind.ToHashCode();
    }

    static IEnumerable<(OpCode Instruction, MethodBase Method)> CallsIn(MethodBase caller)
    {
        byte[] code = caller.GetMethodBody()?.GetILAsByteArray() ?? [];
        for (int at = 0; at < code.Length;)
        {
            var instruction = instructions[code[at] == 0xFE ? (short)(0xFE00 | code[++at]) : code[at]];
            at++;
            if (instruction.OperandType == OperandType.InlineMethod && Resolve(caller, BitConverter.ToInt32(code, at)) is { } method) yield return (instruction, method);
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

    static MethodBase? Resolve(MethodBase caller, int token)
    {
        try
        {
            return caller.Module.ResolveMethod(token, caller.DeclaringType?.GenericTypeArguments, caller.IsGenericMethod ? caller.GetGenericArguments() : null);
        }
        catch (Exception problem) when (problem is ArgumentException or BadImageFormatException or TypeLoadException or FileNotFoundException)
        {
            return null; // it belongs to another system
        }
    }

    /// <summary>False for what has no code of its own.</summary>
    static bool Compile(MethodBase method)
    {
        bool isCode = (method.MethodImplementationFlags & MethodImplAttributes.CodeTypeMask) == MethodImplAttributes.IL && !method.Attributes.HasFlag(MethodAttributes.PinvokeImpl);
        if (!isCode || method.IsAbstract || method.ContainsGenericParameters || method.DeclaringType is not { ContainsGenericParameters: false }) return false;
        method.MethodHandle.GetFunctionPointer(); // what an interface asks for has no place for its code until then, and would be passed over
        RuntimeHelpers.PrepareMethod(method.MethodHandle, ArgumentsOf(method) is { Length: > 0 } types ? [.. types.Select(static type => type.TypeHandle)] : null);
        return true;
    }
}
