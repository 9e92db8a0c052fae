/*
 * Generates source text for the methods of a type that carry the RemoteCall attribute. The
 * constructor does the work: it passes each marked method to Add, which records its form and, if
 * the type itself declares it, writes a sending method and a case for arriving calls. The cases
 * gather in arrivals and end up in one dispatch method. Sender and case agree only through the key
 * and the order of the arguments, so both must change together.
 */
using System.Text;
using Kestrava.Realtime;
using Microsoft.CodeAnalysis;

namespace Kestrava.Generators;

/// <summary>The remote calls of a type: for each a method that sends it, and one switch that runs those that arrive.</summary>
sealed class RemoteCalls
{
    const int ToOnePlayer = 4; // the number of Receivers.OnePlayer

    readonly ProblemList problems;
    readonly StringBuilder source = new();
    readonly StringBuilder arrivals = new();

    /// <summary>Code that creates the <c>CallForm</c> of each call.</summary>
    public List<string> Forms { get; } = [];

    /// <summary>Whether these are calls of a plain class, which belong to no object.</summary>
    public bool BelongToRoom { get; }

    public string Source => source.ToString();

    public RemoteCalls(INamedTypeSymbol type, bool isComponent, ProblemList problems)
    {
        this.problems = problems;
        foreach (var level in isComponent ? type.Levels() : [type])
            foreach (var method in level.GetMembers().OfType<IMethodSymbol>())
                if (method.Attribute("RemoteCall") is { } call) Add(method, call, SymbolEqualityComparer.Default.Equals(level, type));
        // Must come after the loop, which fills Forms, and before AddArrivals, which picks the
        // dispatch method by it.
        BelongToRoom = !isComponent && Forms.Count > 0;
        if (arrivals.Length > 0) AddArrivals();
    }

    void Add(IMethodSymbol method, AttributeData call, bool isOwn)
    {
        string sender = (method.IsStatic ? "Rpc_" : "RPC_") + method.Name;
        uint key = call.Setting<uint>("Key");
        // Zero counts as no Key given. The hash takes the declaring class, so base and derived
        // types get the same key: Ping declared in Chat gives the hash of Chat.Ping, and renaming
        // either changes it.
        if (key == 0) key = StableHash.Of($"{method.ContainingType.Name}.{method.Name}");
        var (from, to) = (Convert.ToInt32(call.ConstructorArguments[0].Value), Convert.ToInt32(call.ConstructorArguments[1].Value));
        Forms.Add($"new({key}u, \"{sender}\", (global::Kestrava.Realtime.Senders){from}, (global::Kestrava.Realtime.Receivers){to})");
        // Sender and case belong in the class that declares the method; a derived type only lists
        // the form.
        if (!isOwn) return;
        AddSender(method, sender, key, to == ToOnePlayer);
        AddArrival(method, key);
    }

    void AddSender(IMethodSymbol method, string name, uint key, bool toOne)
    {
        // A CallInfo parameter does not travel: the sender leaves it out, and a local run gets one
        // made for the local player.
        var sent = method.Parameters.Where(parameter => !IsInfo(parameter)).ToArray();
        var parameters = sent.Select(parameter => $"{parameter.Type.Declared()} {parameter.Name}");
        if (toOne) parameters = parameters.Prepend($"global::{Known.PlayerRef} receiver");
        var arguments = method.Parameters.Select(parameter => IsInfo(parameter)
            ? $"new(global::{Known.Rooms}.RoomRunner.LocalPlayer, true)" : parameter.Name);
        string target = method.IsStatic
            ? $"global::{Known.Rooms}.RemoteCalls.Send({StableHash.Of(method.ContainingType.PlainName())}u, " : $"SendCall(\"{name}\", ";

        // The marked method runs on the spot only if the send call returns true.
        source.Append($$"""
                public {{(method.IsStatic ? "static " : "")}}void {{name}}({{string.Join(", ", parameters)}})
                {
                    var __call = global::{{Known.Rooms}}.CallWriter.Begin();
                    {{string.Concat(sent.Select(parameter => Write(parameter, method)))}}
                    if ({{target}}{{key}}u, __call{{(toOne ? ", receiver" : "")}})) {{method.Name}}({{string.Join(", ", arguments)}});
                }

            """);
    }

    string Write(IParameterSymbol parameter, ISymbol method)
    {
        string code = CallArguments.Write(parameter.Type, parameter.Name, out var unknown);
        if (unknown is not null) problems.Add(Problems.CannotTravel, method, unknown.ToDisplayString());
        return code;
    }

    void AddArrival(IMethodSymbol method, uint key)
    {
        var reads = method.Parameters.Where(parameter => !IsInfo(parameter))
            .Select(parameter => $"                var {parameter.Name} = {CallArguments.Read(parameter.Type)};\n");
        var arguments = method.Parameters.Select(parameter => IsInfo(parameter) ? "__info" : parameter.Name);
        // Braces keep the locals of one case apart from equally named ones in another. Failed is
        // checked after the last read, so a call whose arguments could not be read is skipped.
        arrivals.Append($$"""
                        case {{key}}u:
                        {
            {{string.Concat(reads)}}                if (!__arguments.Failed) {{method.Name}}({{string.Join(", ", arguments)}});
                            break;
                        }

            """);
    }

    void AddArrivals()
    {
        string method = BelongToRoom ? "internal static void RunRoomCall" : "protected override void RunCall";
        // A component hands unknown keys to its base class, while a room call with an unknown key
        // does nothing.
        string otherwise = BelongToRoom ? "" : "            default: base.RunCall(__key, ref __arguments, __info); break;\n";
        source.Append($$"""
                {{method}}(uint __key, ref global::{{Known.Rooms}}.CallReader __arguments, global::{{Known.Rooms}}.CallInfo __info)
                {
                    switch (__key)
                    {
            {{arrivals}}{{otherwise}}        }
                }

            """);
    }

    static bool IsInfo(IParameterSymbol parameter) => parameter.Type.PlainName() == Known.CallInfo;
}
