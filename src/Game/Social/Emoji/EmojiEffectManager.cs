using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Sessions;
using Kestrava.Game.World;

namespace Kestrava.Game.Social.Emoji;

/// <summary>Shows an emoji rising from a player's head to everybody in the room.</summary>
public sealed class EmojiEffectManager : Component
{
    const float MostRoll = 20, SpeedSpread = 0.15f; // degrees; share of the upward speed

    public float spawnHeightOffset = 1.8f, spawnRadius = 0.15f;  // m
    public float particleLifetime = 1.5f;                        // s
    public float initialUpwardSpeed = 1.25f;                     // m/s
    public Vector2 lateralSpeedRange = new(-0.5f, 0.5f);         // m/s
    public Vector2 scaleOverLife = new(0.85f, 1.2f);
    public float createdEmojiBaseSize = 0.5f;                    // m

    protected override void Enabled() => CharacterManager.OnEmojiSpawned += SpawnFromRPC;
    protected override void Disabled() => CharacterManager.OnEmojiSpawned -= SpawnFromRPC;

    /// <summary>Sends an emoji to the whole room. The sender also sees it only when the call comes back.</summary>
    public void TriggerEmojiByIndex(int spriteIndex)
    {
        var character = CharacterManager.LocalInstance;
        if (character == null || !NetworkConnectionManager.IsHeard()) return;
        var offset = PointInSphere() * spawnRadius;
        float roll = Between(-MostRoll, MostRoll);
        var velocity = new Vector3(Between(lateralSpeedRange.X, lateralSpeedRange.Y),
            initialUpwardSpeed * Between(1 - SpeedSpread, 1 + SpeedSpread), Between(lateralSpeedRange.X, lateralSpeedRange.Y));
        character.RPC_SpawnEmoji(spriteIndex, WorldOriginManager.WorldFromLocal(StartAbove(character)), offset, roll, velocity);
    }

    Vector3 StartAbove(CharacterManager character) => character.Transform.Position + Vector3.UnitY * spawnHeightOffset;

    static float Between(float low, float high) => float.Lerp(low, high, Random.Shared.NextSingle());

    static Vector3 PointInSphere()
    {
        while (true)
        {
            var point = new Vector3(Between(-1, 1), Between(-1, 1), Between(-1, 1));
            if (point.LengthSquared() <= 1) return point;
        }
    }

    /// <summary>
    /// Starts above the sender as shown in this game, where moving players are a moment behind their own position. Ignores invalid indices, which another
    /// peer may have sent.
    /// </summary>
    public void SpawnFromRPC(CharacterManager sender, int spriteIndex, Vector3 worldOrigin, Vector3 offset, float zRoll, Vector3 velocity)
    {
        if ((uint)spriteIndex >= EmojiSign.Count) return;
        EmojiBillboardParticle.New(spriteIndex, StartAbove(sender) + offset, sender)
            .Initialize(particleLifetime, velocity, createdEmojiBaseSize * scaleOverLife.X, createdEmojiBaseSize * scaleOverLife.Y);
    }
}
