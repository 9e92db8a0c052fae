using System.Runtime.CompilerServices;
using Kestrava.Engine.Time;

namespace Kestrava.Tests;

/// <summary>Tests live through seconds in milliseconds. Files don't, so each frame waits for them.</summary>
static class FasterThanTime
{
    [ModuleInitializer]
    internal static void Begin() => Worker.IsAwaited = true;
}
