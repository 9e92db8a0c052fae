using System.Runtime.CompilerServices;
using Kestrava.Engine.Rooms;
using Kestrava.Game;

namespace Kestrava.Baker;

/// <summary>Writes the network format for the servers, which have no game code: the components that may appear in a room, and the size of each word.</summary>
static class RoomWords
{
    public static BakeStep Step { get; } = new("rooms", Make, typeof(GameStart).Assembly.Location, typeof(NetworkedKind).Assembly.Location);

    static void Make(BakeOutput output)
    {
        RuntimeHelpers.RunModuleConstructor(typeof(GameStart).Module.ModuleHandle);
        output.Write("words.json", writer => NetworkedKind.Vocabulary.Write(writer.BaseStream));
    }
}
