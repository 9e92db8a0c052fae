using System.Runtime.CompilerServices;
using Kestrava.Engine.Time;

namespace Kestrava.Tests;

/// <summary>Tests run much faster than real time. Files don't load faster, so each frame waits for them.</summary>
static class FasterThanTime
{
    [ModuleInitializer]
    internal static void Begin() => Worker.IsAwaited = true;
}
