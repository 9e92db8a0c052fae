using System.Reflection;
using System.Reflection.Metadata;
using System.Reflection.Metadata.Ecma335;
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

    public static Thread Begin()
    {
        var compiler = new Thread(CompileAll) { IsBackground = true, Name = "Compiler", Priority = ThreadPriority.Lowest };
        compiler.Start();
        return compiler;
    }

    static void CompileAll()
    {
        foreach (var assembly in (Assembly[])[typeof(CompileAhead).Assembly, typeof(Component).Assembly, PhysicsWorld.Library])
        {
            foreach (var type in assembly.GetTypes())
            {
                foreach (var method in type.GetMethods(Own)) Compile(method);
                foreach (var constructor in type.GetConstructors(Own & ~BindingFlags.Static)) Compile(constructor);
            }
            CompileGenerics(assembly);
        }
    }

    /// <summary>Lists of our own structs and the like are compiled for each of them. What is called on them stands in two tables of the assembly.</summary>
    static unsafe void CompileGenerics(Assembly assembly)
    {
        if (!assembly.TryGetRawMetadata(out byte* blob, out int length)) return;
        var tables = new MetadataReader(blob, length);
        foreach (var table in (TableIndex[])[TableIndex.MemberRef, TableIndex.MethodSpec])
            for (int row = 1; row <= tables.GetTableRowCount(table); row++)
                if (Resolve(assembly.ManifestModule, MetadataTokens.GetToken(MetadataTokens.Handle(table, row))) is { } method && IsCompiledForItself(method)) Compile(method);
    }

    static MethodBase? Resolve(Module module, int token)
    {
        try
        {
            return module.ResolveMember(token) as MethodBase;
        }
        catch (Exception problem) when (problem is ArgumentException or BadImageFormatException)
        {
            return null; // it stands in a generic method itself, and nobody knows yet with which types
        }
    }

    /// <summary>All classes share one version, which is there already.</summary>
    static bool IsCompiledForItself(MethodBase method) =>
        method.IsGenericMethod && method.GetGenericArguments().Any(static type => type.IsValueType)
        || method.DeclaringType is { IsGenericType: true } type && type.GenericTypeArguments.Any(static type => type.IsValueType);

    static void Compile(MethodBase method)
    {
        bool isCode = (method.MethodImplementationFlags & MethodImplAttributes.CodeTypeMask) == MethodImplAttributes.IL && !method.Attributes.HasFlag(MethodAttributes.PinvokeImpl);
        if (!isCode || method.IsAbstract || method.ContainsGenericParameters || method.DeclaringType!.ContainsGenericParameters) return;
        Type[] types = [.. method.DeclaringType.GenericTypeArguments, .. method.IsGenericMethod ? method.GetGenericArguments() : []];
        method.MethodHandle.GetFunctionPointer(); // what an interface asks for has no place for its code until then, and would be passed over
        RuntimeHelpers.PrepareMethod(method.MethodHandle, types.Length == 0 ? null : [.. types.Select(static type => type.TypeHandle)]);
    }
}
