using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Realtime;

namespace Kestrava.Engine.Rooms;

/// <summary>The objects of the room: how they are spawned, change authority and are removed.</summary>
public static partial class RoomRunner
{
    const int LargeObject = 150; // words of state; a car has more, and building two of them in one frame would be noticeable

    readonly record struct Template(Func<SceneObject> Build, Action? Fetch);

    static readonly Dictionary<uint, Template> templates = [];
    static readonly Dictionary<uint, NetworkedObject> objects = [];
    static readonly List<NetworkedObject> inOrder = []; // in the order in which they arrived
    static readonly List<NetworkedObject> sceneObjects = [];

    /// <summary>An object that has arrived, but whose data is still being loaded. The room's next messages wait for it.</summary>
    static (SpawnedGroup Group, Task Reading)? arriving;

    /// <summary>Registers a template by its name, which must be the same on every peer.</summary>
    /// <param name="fetch">loads the data that the template needs, on a worker thread, before an object from another player is built</param>
    public static void AddTemplate(string name, Func<SceneObject> build, Action? fetch = null) => templates[StableHash.Of(name)] = new(build, fetch);

    /// <summary>
    /// Builds a template on every peer. <paramref name="prepare"/> may write its replicated state before anybody sees it, and set its pose on this peer. The
    /// local player gets state authority; the object belongs to <paramref name="inputAuthority"/>.
    /// </summary>
    public static NetworkedObject Spawn(string template, Action<NetworkedObject>? prepare = null, PlayerRef inputAuthority = default)
    {
        if (!IsRunning) throw new InvalidOperationException($"\"{template}\" cannot be spawned outside a room");
        uint number = StableHash.Of(template);
        var parts = Build(number, template);
        var group = Peer!.Prepare(number, [.. parts.Select(LayoutOf)], inputAuthority.Number);
        Attach(parts, group);
        try
        {
            prepare?.Invoke(parts[0]);
        }
        catch
        {
            Detach(parts);
            parts[0].Object.Destroy();
            throw;
        }
        CallInOrder(parts.SelectMany(part => part.Components), static component => component.Announcing());
        Peer.Announce(group);
        Greet(parts);
        return parts[0];
    }

    /// <summary>Takes an object out of the room and destroys it everywhere. Only its state authority can.</summary>
    public static void Despawn(NetworkedObject networked)
    {
        if (networked.Replica is { } replica && networked.HasStateAuthority) Peer!.Despawn(replica.Group);
    }

    /// <summary>The object with this number, or null.</summary>
    public static NetworkedObject? Find(uint networkId) => objects.GetValueOrDefault(networkId);

    /// <summary>Its number in the room; 0 for null.</summary>
    public static uint IdOf(NetworkedObject? networked) => networked == null ? 0 : networked.NetworkId;

    /// <summary>Asks for authority over an object by its number, even if it does not exist here (yet).</summary>
    public static void RequestAuthority(uint networkId) => Peer?.RequestAuthority(new(networkId));

    // ---- spawning

    /// <summary>Builds a template and returns its networked objects, the main one first.</summary>
    static List<NetworkedObject> Build(uint number, string name)
    {
        if (!templates.TryGetValue(number, out var template))
            throw new InvalidOperationException($"There is no template \"{name}\" for the room");
        var built = Templates.Build(template.Build);
        if (built.Get<NetworkedObject>() == null) built.Add<NetworkedObject>();
        var parts = new List<NetworkedObject>();
        built.FindInChildren(parts);
        return parts;
    }

    static Layout LayoutOf(NetworkedObject networked) =>
        new([.. ComponentsOf(networked).Select(component => NetworkedKind.Of(component.GetType()).Form)]);

    /// <summary>All on the object and below, except those that belong to a networked object further down.</summary>
    static NetworkedComponent[] ComponentsOf(NetworkedObject networked)
    {
        var found = new List<NetworkedComponent>();
        Collect(networked.Object);
        return [.. found];

        void Collect(SceneObject at)
        {
            foreach (var component in at.AllComponents)
                if (component is NetworkedComponent one) found.Add(one);
            foreach (var child in at.Children)
                if (child.Get<NetworkedObject>() == null) Collect(child);
        }
    }

    static void Receive(SpawnedGroup group)
    {
        if (group.InScene) return; // the scene itself creates it
        if (templates.GetValueOrDefault(group.Template).Fetch is not { } fetch)
        {
            BuildArrived(group);
            return;
        }
        arriving = (group, Worker.Run(fetch)); // an error in there occurs again in the build, which reports it
        Peer!.Rest();
    }

    /// <summary>Continues with the room's messages, unless an object is still being loaded.</summary>
    static void Resume()
    {
        if (arriving is not { } one) Peer!.Resume();
        else if (one.Reading.IsCompleted)
        {
            arriving = null;
            BuildArrived(one.Group);
        }
    }

    static void BuildArrived(SpawnedGroup group)
    {
        try
        {
            var parts = Build(group.Template, $"number {group.Template}");
            if (Matches(parts, group))
            {
                Attach(parts, group);
                Greet(parts);
                if (group.Parts.Sum(static part => part.Words.Length) > LargeObject) Peer!.Rest();
            }
            else parts[0].Object.Destroy();
        }
        catch (Exception fault)
        {
            Log.Fault(null, fault);
        }
    }

    static bool Matches(List<NetworkedObject> parts, SpawnedGroup group)
    {
        bool matches = parts.Count == group.Parts.Length;
        for (int i = 0; matches && i < parts.Count; i++) matches = LayoutOf(parts[i]).IsSameAs(group.Parts[i].Layout);
        if (!matches) Log.Error($"\"{parts[0].Object.Name}\" has other components here than at its spawner and is left out");
        return matches;
    }

    static void Attach(List<NetworkedObject> parts, SpawnedGroup group)
    {
        for (int i = 0; i < parts.Count; i++)
        {
            parts[i].Attach(Peer!, group.Parts[i], ComponentsOf(parts[i]));
            objects[parts[i].NetworkId] = parts[i];
            inOrder.Add(parts[i]);
        }
    }

    /// <summary>The objects are in the room: from now on they tick, and their changes are reported.</summary>
    static void Greet(List<NetworkedObject> parts)
    {
        var components = new List<NetworkedComponent>();
        foreach (var part in parts)
        {
            part.TakeStateAsSeen();
            components.AddRange(part.Components);
        }
        foreach (var component in components)
        {
            component.HasSpawned = true;
            if (component.State!.Kind.Ticks) tickHooks.Add(component);
        }
        CallInOrder(components, static component => component.Spawned());
    }

    static void CallInOrder(IEnumerable<NetworkedComponent> components, Action<NetworkedComponent> hook)
    {
        foreach (var component in components.OrderBy(component => component.Kind.Order).ToArray())
            if (component.State is not null) Activation.Call(component, any => hook((NetworkedComponent)any));
    }

    // ---- objects of scenes

    internal static void AddSceneObject(NetworkedObject networked) => sceneObjects.Add(networked);

    /// <summary>The master client adds them to the room; those of all other peers are connected to the ones that are there.</summary>
    static void JoinSceneObjects()
    {
        if (!IsRunning || IsHeld) return;
        for (int i = 0; i < sceneObjects.Count; i++)
        {
            var networked = sceneObjects[i];
            if (networked.Replica is not null) continue;
            var id = ObjectId.InSceneCalled(networked.SceneKey!);
            var group = Peer!.Find(id)?.Group;
            if (group is null && !IsMaster) continue;
            bool isInherited = group?.Root.Holder == LocalPlayer.Number; // the previous holder left while this player's scenes were loading
            if (group is not null && group == networked.Misfit)
            {
                if (isInherited) Peer.Despawn(group); // so that the master can add its own
                continue;
            }
            var parts = new List<NetworkedObject>();
            networked.Object.FindInChildren(parts);
            if (group is null)
            {
                group = Peer.Prepare(template: 0, [.. parts.Select(LayoutOf)], inScene: id);
                Attach(parts, group);
                Peer.Announce(group);
            }
            else if (Matches(parts, group)) Attach(parts, group);
            else
            {
                networked.Misfit = group;
                continue;
            }
            Greet(parts);
            if (isInherited) group.Parts.ToList().ForEach(TellAuthorityChanged);
        }
    }

    // ---- authority and removal

    static void TellAuthorityChanged(Replica replica)
    {
        var networked = Find(replica.Id.Value);
        if (networked != null) CallInOrder(networked.Components, static component => component.AuthorityChanged());
    }

    /// <summary>Calls the last hooks while everything still works, then disconnects the objects from the room.</summary>
    static void SayGoodbye(SpawnedGroup group, bool destroy)
    {
        var parts = group.Parts.Select(part => Find(part.Id.Value)).OfType<NetworkedObject>().ToArray();
        CallInOrder(parts.SelectMany(part => part.Components), static component => component.Despawned());
        Detach(parts);
        if (destroy && !group.InScene && parts.Length > 0) parts[0].Object.Destroy();
    }

    static void Detach(IEnumerable<NetworkedObject> parts)
    {
        foreach (var part in parts)
        {
            foreach (var component in part.Components) tickHooks.Remove(component);
            objects.Remove(part.NetworkId);
            inOrder.Remove(part);
            part.Detach();
        }
    }

    /// <summary>Objects that were never active get no Destroyed hook, so they are found here.</summary>
    static void ForgetUnnoticed()
    {
        for (int i = inOrder.Count - 1; i >= 0; i--)
            if (i < inOrder.Count && inOrder[i].IsGone) ForgetDestroyed(inOrder[i]);
    }

    /// <summary>
    /// Called when the object was destroyed on this peer. If this peer has authority, it is also removed from the room. Objects of scenes stay in the room for
    /// the other players.
    /// </summary>
    internal static void ForgetDestroyed(NetworkedObject networked)
    {
        sceneObjects.Remove(networked);
        if (networked.Replica is not { } replica || replica != replica.Group.Root) return;
        if (networked.HasStateAuthority && !replica.Group.InScene) Peer!.Despawn(replica.Group);
        else SayGoodbye(replica.Group, destroy: false);
    }
}

readonly struct NetworkTickHook : IHook
{
    public static void Call(Component component)
    {
        if (component.IsStarted && component.IsActiveAndEnabled) ((NetworkedComponent)component).NetworkTick();
    }

    public static ref int Slot(Component component) => ref ((NetworkedComponent)component).TickSlot;
}
