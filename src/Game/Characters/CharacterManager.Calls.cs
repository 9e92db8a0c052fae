using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.World;
using Kestrava.Realtime;

namespace Kestrava.Game.Characters;

// Remote calls between players. They are addressed to the receiving player's character.
public sealed partial class CharacterManager
{
    // ---- events for other parts of the game, which the characters do not know

    public static event Action? OnFriendRequestNotification;
    public static event Action<string>? OnFriendRequestReceived, OnBecameFriendsWith, OnFriendRemovedBy; // the other player's id

    /// <summary>An emoji was sent: by whom, its index, the sender's position in the world, offset, roll in degrees, and velocity.</summary>
    public static event Action<CharacterManager, int, Vector3, Vector3, float, Vector3>? OnEmojiSpawned;

    /// <summary>Another player has bought the car on a podium, which is empty now. The argument is its position in the world.</summary>
    public static event Action<Vector3>? OnPodiumPurchaseDelivery;

    static readonly RateLimit notices = new(10, seconds: 10), emojis = new(10, seconds: 1); // faster than anybody taps
    static readonly RateLimit purchases = new(1, seconds: 60); // otherwise one player could keep a whole showroom empty

    const float EmojiReach = 5; // m, and m/s

    /// <summary>The id of the current emote plus one; 0 for none. Lets peers catch up that missed its start or end.</summary>
    [Replicated(OnChanged = nameof(JoinEmoteUnderway))] public partial int EmoteUnderway { get; private set; }

    public bool CanPlayEmoteNow => !IsInVehicle && characterAnimator.IsEnabled && characterAnimator.animator != null;

    // ---- friends

    [RemoteCall(Senders.Anyone, Receivers.InputAuthority, Key = 2769247599)]
    void ReceiveFriendRequestNotification(CallInfo call)
    {
        if (notices.Allows(call.Sender)) OnFriendRequestNotification?.Invoke();
    }

    [RemoteCall(Senders.Anyone, Receivers.InputAuthority, Key = 3012392443)]
    void FriendRequestSent(string senderUserId, CallInfo call) => TellFrom(call, senderUserId, OnFriendRequestReceived);

    [RemoteCall(Senders.Anyone, Receivers.InputAuthority, Key = 1687583646)]
    void BecameFriends(string friendUserId, CallInfo call) => TellFrom(call, friendUserId, OnBecameFriendsWith);

    [RemoteCall(Senders.Anyone, Receivers.InputAuthority, Key = 3441919910)]
    void FriendRemoved(string friendUserId, CallInfo call) => TellFrom(call, friendUserId, OnFriendRemovedBy);

    /// <summary>Ignores senders who claim another player's user id.</summary>
    static void TellFrom(CallInfo call, string userId, Action<string>? listeners)
    {
        if (userId.Length > 0 && RoomRunner.UserIdOf(call.Sender) == userId && notices.Allows(call.Sender)) listeners?.Invoke(userId);
    }

    // ---- emoji, emotes and purchases

    /// <summary>Only accepts emoji close to their sender, who could otherwise put them in front of anybody's camera.</summary>
    [RemoteCall(Senders.InputAuthority, Receivers.All, Key = 1655073248)]
    void SpawnEmoji(int spriteIndex, Vector3 worldOrigin, Vector3 offset, float roll, Vector3 velocity, CallInfo call)
    {
        if (emojis.Allows(call.Sender) && offset.Length() < EmojiReach && velocity.Length() < EmojiReach)
            OnEmojiSpawned?.Invoke(this, spriteIndex, worldOrigin, offset, roll, velocity);
    }

    [RemoteCall(Senders.InputAuthority, Receivers.All, Key = 691733013)]
    void PlayEmote(int emoteId)
    {
        if (CanPlayEmoteNow) characterAnimator.PlayEmote(emoteId);
    }

    [RemoteCall(Senders.InputAuthority, Receivers.All, Key = 639982052)]
    void StopEmote() => characterAnimator.StopEmote();

    void KeepEmoteUnderway()
    {
        if (HasStateAuthority) EmoteUnderway = characterAnimator.currentEmoteIndex + 1;
    }

    void JoinEmoteUnderway()
    {
        if (HasStateAuthority || characterAnimator.currentEmoteIndex == EmoteUnderway - 1) return;
        if (EmoteUnderway == 0) characterAnimator.StopEmote();
        else if (CanPlayEmoteNow) characterAnimator.PlayEmote(EmoteUnderway - 1);
    }

    [RemoteCall(Senders.InputAuthority, Receivers.Others, Key = 1651463373)]
    void NotifyPodiumPurchaseDelivery(Vector3 worldPosition, CallInfo call)
    {
        if (purchases.Allows(call.Sender)) OnPodiumPurchaseDelivery?.Invoke(worldPosition);
    }

    static CharacterManager() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        live.Clear();
        (LocalInstance, OnCharacterSpawned, UserIdRegistered) = (null, null, null);
        (OnFriendRequestNotification, OnEmojiSpawned, OnPodiumPurchaseDelivery) = (null, null, null);
        OnFriendRequestReceived = OnBecameFriendsWith = OnFriendRemovedBy = null;
    }
}
