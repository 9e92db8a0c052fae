using Kestrava.Engine.Rooms;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Characters;

/// <summary>Whose person it is, and how others find him.</summary>
public sealed partial class CharacterManager
{
    static readonly List<CharacterManager> live = []; // everybody in the room

    public static CharacterManager? LocalInstance { get; private set; }

    /// <summary>The local player's person is in the room.</summary>
    public static event Action<CharacterManager>? OnCharacterSpawned;

    /// <summary>Somebody's person is in the room: from now on his user id is known.</summary>
    public static event Action<PlayerRef, string>? UserIdRegistered;

    [Replicated, Characters(32)] public partial string Nickname { get; private set; }
    [Replicated] public partial int ProfilePictureId { get; private set; }

    /// <summary>The one that he proved when he entered the room.</summary>
    public string UserId => HasSpawned ? RoomRunner.UserIdOf(NetworkedObject.InputAuthority) : "";

    public static CharacterManager? FindByUserId(string userId) => userId.Length == 0 ? null : live.Find(person => person.UserId == userId);
    public static CharacterManager? FindByPlayerRef(PlayerRef player) => player.IsNone ? null : live.Find(person => person.NetworkedObject.InputAuthority == player);

    void WriteIdentity()
    {
        if (UserDetails.Instance is not { } details) return;
        (Nickname, ProfilePictureId) = (details.Account.Username ?? "Unknown", details.SelectedProfilePictureId);
    }
}
