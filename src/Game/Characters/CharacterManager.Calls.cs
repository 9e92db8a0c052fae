using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.World;
using Kestrava.Realtime;

namespace Kestrava.Game.Characters;

// A player's character is his address in the room: whoever has something to tell him calls it.
public sealed partial class CharacterManager
{
    // ---- what arrives for others of the game; they stand above the characters and listen

    public static event Action? OnFriendRequestNotification;
    public static event Action<string>? OnFriendRequestReceived, OnBecameFriendsWith, OnFriendRemovedBy; // the other player's id

    /// <summary>A picture rises: its number, where in the world, how far beside, its roll in degrees, its speed.</summary>
    public static event Action<int, Vector3, Vector3, float, Vector3>? OnEmojiSpawned;

    /// <summary>A car that somebody bought stands on its podium no more; the place in the world.</summary>
    public static event Action<Vector3>? OnPodiumPurchaseDelivery;

    static readonly RateLimit notices = new(10, seconds: 10), emojis = new(10, seconds: 1); // faster than anybody taps
    static readonly RateLimit purchases = new(1, seconds: 60); // or one player could keep a whole showroom empty

    const float EmojiReach = 5, MostDelay = 0.5f; // m, also in a second; s

    /// <summary>One more than the number of the emote that he is in the middle of; 0 for none. Who missed its beginning or its end sees it by this.</summary>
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

    /// <summary>Nobody speaks for somebody else.</summary>
    static void TellFrom(CallInfo call, string userId, Action<string>? listeners)
    {
        if (userId.Length > 0 && RoomRunner.UserIdOf(call.Sender) == userId && notices.Allows(call.Sender)) listeners?.Invoke(userId);
    }

    // ---- what he shows

    [RemoteCall(Senders.InputAuthority, Receivers.All, Key = 1655073248)]
    void SpawnEmoji(int spriteIndex, Vector3 worldOrigin, Vector3 offset, float roll, Vector3 velocity, CallInfo call)
    {
        if (emojis.Allows(call.Sender) && RisesFromHim(WorldOriginManager.LocalFromWorld(worldOrigin) + offset, velocity))
            OnEmojiSpawned?.Invoke(spriteIndex, worldOrigin, offset, roll, velocity);
    }

    /// <summary>Or he could paste them over everybody's eyes. Others see him where he was a moment ago.</summary>
    bool RisesFromHim(Vector3 start, Vector3 velocity)
    {
        float late = IsInVehicle ? currentVehicle!.vehicleRigidbody.Velocity.Length() * MostDelay : 0;
        return Vector3.Distance(start, Transform.Position) < EmojiReach + late && velocity.Length() < EmojiReach;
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
