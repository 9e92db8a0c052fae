using System.Reflection;
using System.Runtime.CompilerServices;

namespace Kestrava.Game.Tests;

/// <summary>
/// Tests drop their games without ending them. Cars and screens would stay subscribed to static events, and everything that they hold would stay in memory.
/// </summary>
static class PastGames
{
    const BindingFlags Static = BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    static readonly FieldInfo[] events = [.. new[] { typeof(GameLoop), typeof(GameStart) }
        .SelectMany(static one => one.Assembly.GetTypes()).SelectMany(static type => type.GetEvents(Static))
        .Select(static raised => raised.DeclaringType!.GetField(raised.Name, Static)).OfType<FieldInfo>()];

    [ModuleInitializer]
    internal static void Begin() => Statics.ResetWith(Forget);

    static void Forget()
    {
        foreach (var raised in events)
            if (raised.GetValue(null) is Delegate heard)
                raised.SetValue(null, Delegate.Combine([.. heard.GetInvocationList().Where(static one => one.Target is null || Alive.IsAlive(one.Target))]));
    }
}
