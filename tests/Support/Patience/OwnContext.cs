using System.Diagnostics.Tracing;
using System.Runtime.CompilerServices;
using Xunit.Sdk;

namespace Kestrava.Tests;

/// <summary>
/// xunit runs each test in a context of its own, and afterwards waits for what was awaited there. Only another frame of the game could finish that, so the run
/// would hang. This takes the test back to the context in which its class was constructed.
/// </summary>
sealed class OwnContext : EventListener
{
    [ModuleInitializer]
    internal static void Begin() => _ = new OwnContext();

    protected override void OnEventSourceCreated(EventSource source)
    {
        if (source.Name == "xUnit.TestEventSource") EnableEvents(source, EventLevel.Informational);
    }

    /// <summary>Called on the thread of the test, just before it begins and after it has ended.</summary>
    protected override void OnEventWritten(EventWrittenEventArgs change)
    {
        if (SynchronizationContext.Current is AsyncTestSyncContext added) SynchronizationContext.SetSynchronizationContext(ContextBefore(added));
    }

    [UnsafeAccessor(UnsafeAccessorKind.Field, Name = "innerContext")]
    static extern ref SynchronizationContext? ContextBefore(AsyncTestSyncContext added);
}
