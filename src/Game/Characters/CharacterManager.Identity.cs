using System.Numerics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Characters;

/// <summary>Which player the character belongs to, and how others find it.</summary>
public sealed partial class CharacterManager
{
    const int MostOwnedCars = 4;

    static readonly List<CharacterManager> live = []; // of all players in the room

    public static CharacterManager? LocalInstance { get; private set; }

    /// <summary>The local player's character has spawned.</summary>
    public static event Action<CharacterManager>? OnCharacterSpawned;

    /// <summary>A player's character has spawned. Their user id is known from now on.</summary>
    public static event Action<PlayerRef, string>? UserIdRegistered;

    [Replicated, Characters(32)] public partial string OwnName { get; private set; }

    /// <summary>The player's name according to the server, else the one sent by the player's own game.</summary>
    public string Nickname => HasSpawned ? RoomRunner.NameOf(NetworkedObject.InputAuthority, OwnName) : "";

    [Replicated] public partial int ProfilePictureId { get; private set; }

    /// <summary>The player's own cars that are in the room.</summary>
    [Replicated, Capacity(MostOwnedCars), Characters(32)] public partial ReplicatedArray<string> SpawnedOwnedCarKeys { get; }

    /// <summary>The user id that was verified when the player entered the room.</summary>
    public string UserId => HasSpawned ? RoomRunner.UserIdOf(NetworkedObject.InputAuthority) : "";

    public static CharacterManager? FindByUserId(string userId) => userId.Length == 0 ? null : live.Find(person => person.UserId == userId);

    public static CharacterManager? FindByPlayerRef(PlayerRef player) =>
        player.IsNone ? null : live.Find(person => person.NetworkedObject.InputAuthority == player);

    /// <summary>Whether another player stands there on foot. Only the player's own character has a collider.</summary>
    public bool IsAnotherPlayerAt(Vector3 place, float within) =>
        live.Exists(other => other != this && !other.IsInVehicle && Vector3.Distance(other.Transform.Position, place) < within);

    // ---- The master client despawns characters of players who have left. Authority over anybody else's character is handed back to its player.

    protected override void AuthorityChanged() => GoIfAbandoned();

    void GoIfAbandoned()
    {
        var owner = NetworkedObject.InputAuthority;
        if (RoomRunner.IsHere(owner))
        {
            if (HasStateAuthority && owner != RoomRunner.LocalPlayer) NetworkedObject.HandAuthorityTo(owner);
        }
        else if (HasStateAuthority) RoomRunner.Despawn(NetworkedObject);
        else if (RoomRunner.IsMaster) NetworkedObject.RequestAuthority();
    }

    internal static void SweepAbandoned()
    {
        foreach (var person in live.ToArray()) person.GoIfAbandoned();
    }

    /// <summary>Sets the name before the character is sent to others, so that they can show it at once.</summary>
    protected override void Announcing()
    {
        if (UserDetails.Instance is not { } details) return;
        (OwnName, ProfilePictureId) = (details.Account.Username ?? "Unknown", details.SelectedProfilePictureId);
    }

    public void RegisterSpawnedOwnedCarKey(string ownedCarKey)
    {
        int free = -1;
        for (int i = MostOwnedCars - 1; i >= 0; i--)
        {
            if (SpawnedOwnedCarKeys[i] == ownedCarKey) return;
            if (SpawnedOwnedCarKeys[i].Length == 0) free = i;
        }
        if (free >= 0) SpawnedOwnedCarKeys[free] = ownedCarKey;
    }

    public void RemoveSpawnedOwnedCarKey(string ownedCarKey)
    {
        for (int i = 0; i < MostOwnedCars; i++)
            if (SpawnedOwnedCarKeys[i] == ownedCarKey) SpawnedOwnedCarKeys[i] = "";
    }
}
