using System.Reflection;
using Kestrava.Realtime;

namespace Kestrava.Engine.Rooms;

/// <summary>What the engine needs to know about a networked type: its form on the network and the position of each property in its words.</summary>
public sealed class NetworkedKind
{
    public delegate void RoomCallRunner(uint key, ref CallReader arguments, CallInfo info);

    public readonly record struct Property(string Name, int First, int Count);

    static readonly Dictionary<Type, NetworkedKind> byType = [];
    static readonly Dictionary<uint, NetworkedKind> byNumber = [];

    public ComponentForm Form { get; }
    internal readonly Property[] Properties;
    internal readonly RoomCallRunner? RunRoomCall;
    internal readonly bool Ticks;

    NetworkedKind(Type type, ComponentForm form, Property[] properties, RoomCallRunner? runRoomCall)
    {
        Form = form;
        Properties = properties;
        RunRoomCall = runRoomCall;
        Ticks = typeof(NetworkedComponent).IsAssignableFrom(type) && Overrides(type, nameof(NetworkedComponent.NetworkTick));
    }

    /// <summary>Every networked type of the program.</summary>
    public static Vocabulary Vocabulary { get; } = new();

    /// <summary>Called by generated code when a library is loaded.</summary>
    public static void Register(Type type, ComponentForm form, Property[] properties, RoomCallRunner? runRoomCall = null)
    {
        Vocabulary.Add(form);
        byType[type] = byNumber[form.Number] = new(type, form, properties, runRoomCall);
    }

    internal static NetworkedKind Of(Type type) => byType[type];
    internal static NetworkedKind? Find(uint number) => byNumber.GetValueOrDefault(number);

    static bool Overrides(Type type, string hook) =>
        type.GetMethod(hook, BindingFlags.Instance | BindingFlags.NonPublic, [])!.DeclaringType != typeof(NetworkedComponent);
}
