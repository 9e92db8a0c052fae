using Kestrava.Engine.Rooms;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Characters;

/// <summary>Whose person it is, and how others find him.</summary>
public sealed partial class CharacterManager
{
    const int MostOwnedCars = 4;

    static readonly List<CharacterManager> live = []; // everybody in the room

    public static CharacterManager? LocalInstance { get; private set; }

    /// <summary>The local player's person is in the room.</summary>
    public static event Action<CharacterManager>? OnCharacterSpawned;

    /// <summary>Somebody's person is in the room: from now on his user id is known.</summary>
    public static event Action<PlayerRef, string>? UserIdRegistered;

    [Replicated, Characters(32)] public partial string OwnName { get; private set; }

    /// <summary>As the server knows him.</summary>
    public string Nickname => HasSpawned ? RoomRunner.NameOf(NetworkedObject.InputAuthority, OwnName) : "";

    [Replicated] public partial int ProfilePictureId { get; private set; }

    /// <summary>Which of his own cars he has in the room.</summary>
    [Replicated, Capacity(MostOwnedCars), Characters(32)] public partial ReplicatedArray<string> SpawnedOwnedCarKeys { get; }

    /// <summary>The one that he proved when he entered the room.</summary>
    public string UserId => HasSpawned ? RoomRunner.UserIdOf(NetworkedObject.InputAuthority) : "";

    public static CharacterManager? FindByUserId(string userId) => userId.Length == 0 ? null : live.Find(person => person.UserId == userId);

    public static CharacterManager? FindByPlayerRef(PlayerRef player) =>
        player.IsNone ? null : live.Find(person => person.NetworkedObject.InputAuthority == player);

    // ---- whoever leaves the room takes his person along; the master sees to it. Nobody walks for somebody who is here, even if he is handed to him.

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

    /// <summary>Others read the name as soon as they see him.</summary>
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
