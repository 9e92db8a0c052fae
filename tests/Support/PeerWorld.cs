using System.Reflection;
using System.Runtime.CompilerServices;
using System.Runtime.Loader;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Rooms;
using Kestrava.Realtime;

namespace Kestrava.Tests;

/// <summary>
/// Several whole games in one room and one process. Each has static fields of its own, so tests speak to a game through static lambdas,
/// which run inside it:
/// <code>
/// using var town = new PeerTown(RoadQuality.Everyday);
/// var (ann, bob) = (town.Enter("ann"), town.Enter("bob"));
/// ann.Do(static () => RoomRunner.Spawn("car"));
/// town.Run(seconds: 1);
/// Assert.Equal(1, bob.Ask(static () => CountCars()));
/// </code>
/// </summary>
public sealed class PeerTown(RoadQuality quality = default) : IDisposable
{
    /// <summary>Seconds until a room notices that a game has died.</summary>
    public const double SeatStaysWarm = 15;

    readonly List<PeerWorld> worlds = [];
    readonly List<string> folders = [];
    readonly List<(int Player, double Until)> warmSeats = [];

    /// <summary>The room; there is none before the first player.</summary>
    public LocalRoom Room { get; private set; } = null!;

    /// <summary>Starts a game with a data folder of its own, prepares it, such as by adding templates, and lets it join.</summary>
    /// <param name="name">under which the server knows the player; empty without a server</param>
    public PeerWorld Enter(string userId, Action? prepare = null, string name = "")
    {
        var world = new PeerWorld();
        folders.Add(Directory.CreateTempSubdirectory("kestrava-town").FullName);
        world.Do(static folder => Storage.DataFolder = folder, folders[^1]);
        if (prepare is not null) world.Do(prepare);
        Room ??= new(world.Ask(static () => NetworkedKind.Vocabulary), quality);
        world.Connection = Room.Join(userId, name: name);
        world.Do(static (Connection connection) => RoomRunner.Join(connection), world.Connection);
        worlds.Add(world);
        return world;
    }

    /// <summary>The player leaves, and the room knows it.</summary>
    public void Vanish(PeerWorld world)
    {
        worlds.Remove(world);
        world.Connection.Leave();
        world.Dispose();
    }

    /// <summary>The game ends without a message, as when its process is killed: the others still believe that the player is here.</summary>
    public void Kill(PeerWorld world)
    {
        worlds.Remove(world);
        warmSeats.Add((world.Connection.Die(), Room.Now + SeatStaysWarm));
        world.Dispose();
    }

    /// <summary>Nothing reaches the player or comes from them for a while, but they keep their place in the room.</summary>
    public static void Interrupt(PeerWorld world, double seconds) => world.Connection.Interrupt(seconds);

    /// <summary>The player's connection is lost, and the room has noticed. The game waits for <see cref="Return"/>.</summary>
    public static void Lose(PeerWorld world)
    {
        world.Do(static () => RoomRunner.ConnectionLost += static () => { });
        world.Connection.Cut();
    }

    /// <summary>The server restarts. The first player to return finds an empty room.</summary>
    public void Restart()
    {
        foreach (var world in worlds) Lose(world);
        Room = new(worlds[0].Ask(static () => NetworkedKind.Vocabulary), quality);
    }

    /// <summary>The player is back in the same seat, and keeps authority over everything that they had.</summary>
    public void Return(PeerWorld world)
    {
        var player = world.Connection.Peer.FindPlayer(world.Connection.Peer.Number)!;
        world.Connection = Room.Join(player.UserId, world.Connection.Peer, player.Name);
        world.Do(static (Connection connection) => RoomRunner.GoOn(connection), world.Connection);
    }

    /// <summary>Runs frames of one tick each, in all games in turn.</summary>
    /// <param name="without">a game that is frozen meanwhile</param>
    public void Run(double seconds, PeerWorld? without = null)
    {
        for (int frame = 0; frame < Math.Round(seconds * 60); frame++)
        {
            foreach (var world in worlds)
                if (world != without) world.Do(static () => GameLoop.Step(1 / 60f));
            Room.Step();
            foreach (var seat in warmSeats)
                if (Room.Now >= seat.Until) Room.Room.Leave(seat.Player);
            warmSeats.RemoveAll(seat => Room.Now >= seat.Until);
        }
    }

    /// <summary>Runs until the condition holds; false when it takes longer than the given time.</summary>
    public bool RunUntil(Func<bool> isSo, double mostSeconds = 5)
    {
        for (int frame = 0; frame < mostSeconds * 60; frame++)
        {
            if (isSo()) return true;
            Run(1 / 60.0);
        }
        return isSo();
    }

    public void Dispose()
    {
        foreach (var world in worlds) world.Dispose();
        worlds.Clear();
        foreach (string folder in folders) Folders.Remove(folder);
    }
}

/// <summary>
/// One whole game with static fields of its own. What goes in and out must be plain data or belong to the room's protocol.
/// </summary>
public sealed class PeerWorld : IDisposable
{
    static readonly Stack<Copies> free = []; // loading a copy of the game takes longer than most tests, so copies are reused

    readonly Copies copies = free.TryPop(out var used) ? used : new();
    SynchronizationContext? mainThread;

    public PeerWorld() => Begin();

    /// <summary>Starts the game. Called again, it is as if the program had been killed, with everything that it was about to do.</summary>
    public void Begin()
    {
        mainThread = null;
        mainThread = Ask(static () =>
        {
            GameLoop.Begin(); // each call starts in the context that is known here: none yet
            return SynchronizationContext.Current;
        });
    }

    public LocalConnection Connection { get; internal set; } = null!;

    public void Do(Action action) => Call(action);
    public void Do<T>(Action<T> action, T argument) => Call(action, argument);
    public TResult Ask<TResult>(Func<TResult> question) => (TResult)Call(question)!;
    public TResult Ask<T, TResult>(Func<T, TResult> question, T argument) => (TResult)Call(question, argument)!;

    public void Dispose()
    {
        Begin(); // releases the objects of the last game
        free.Push(copies);
    }

    object? Call(Delegate code, params object?[] arguments)
    {
        var before = SynchronizationContext.Current;
        SynchronizationContext.SetSynchronizationContext(mainThread);
        try
        {
            var twin = copies.TwinOf(code.Method);
            var owner = twin.IsStatic ? null : Activator.CreateInstance(twin.DeclaringType!, nonPublic: true); // a lambda's empty class
            return twin.Invoke(owner, BindingFlags.DoNotWrapExceptions, null, arguments, null);
        }
        finally
        {
            SynchronizationContext.SetSynchronizationContext(before);
        }
    }

    /// <summary>A copy of the game's libraries; everything below them is shared.</summary>
    sealed class Copies : AssemblyLoadContext
    {
        static readonly string protocol = typeof(Room).Assembly.GetName().Name!;

        public Copies() : base("peer") => LoadWithReferences(typeof(PeerWorld).Assembly.GetName());

        static bool IsCopied(AssemblyName name) => name.Name!.StartsWith("Kestrava") && name.Name != protocol;

        protected override Assembly? Load(AssemblyName name) =>
            IsCopied(name) ? LoadFromAssemblyPath(Path.Combine(AppContext.BaseDirectory, $"{name.Name}.dll")) : null;

        /// <summary>All at once, so that every networked type is known before the first message.</summary>
        void LoadWithReferences(AssemblyName name)
        {
            if (!IsCopied(name) || Assemblies.Any(copy => copy.GetName().Name == name.Name)) return;
            var copy = LoadFromAssemblyName(name);
            foreach (var reference in copy.GetReferencedAssemblies()) LoadWithReferences(reference);
            RuntimeHelpers.RunModuleConstructor(copy.ManifestModule.ModuleHandle);
        }

        /// <summary>The same method in this copy of the code.</summary>
        public MethodBase TwinOf(MethodInfo method)
        {
            const BindingFlags variables = BindingFlags.Instance | BindingFlags.NonPublic | BindingFlags.Public;
            if (!method.IsStatic && method.DeclaringType!.GetFields(variables).Length > 0)
                throw new ArgumentException("The lambda uses variables from outside: make it static and hand them over as an argument");
            return LoadFromAssemblyName(method.Module.Assembly.GetName()).ManifestModule.ResolveMethod(method.MetadataToken)!;
        }
    }
}
