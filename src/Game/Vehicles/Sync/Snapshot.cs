using System.Numerics;
using Kestrava.Engine.Rooms;

namespace Kestrava.Game.Vehicles.Sync;

[Flags]
public enum RestFlags : byte { None, FLAG_AT_POS_REST = 1, FLAG_AT_ROT_REST = 2 }

/// <summary>Where a body was at one moment and how it moved, as its owner knew it.</summary>
public record struct Snapshot
{
    public int OwnerTick; // of the owner's physics
    public double OwnerTimeSec; // s, the same moment
    public Vector3 Position; // in the scene
    public Quaternion Rotation;
    public Vector3 Velocity, AngularVelocity; // m/s, rad/s
    public RestFlags Rest;
}

/// <summary>
/// A snapshot as it is sent, some 200 bits if everything has changed. Positions are offsets inside a cell of the world, so that they are as exact at the
/// world's border as in its middle.
/// </summary>
public struct NetSnapshot
{
    const float Millimetre = 0.001f;
    const float TurnStep = 0.7072f / 1023; // the three smaller parts of a rotation never exceed the root of one half
    const float SpeedStep = 1 / 32f;

    [Replicated(Bits = 12)] public int CellX;
    [Replicated(Bits = 12)] public int CellZ;
    [Replicated(Bits = 18, Step = Millimetre)] public float X; // from the middle of the cell
    [Replicated(Bits = 21, Step = Millimetre)] public float Y; // from the sea
    [Replicated(Bits = 18, Step = Millimetre)] public float Z;
    [Replicated(Bits = 2)] public uint LargestPart; // of the rotation; it follows from the other three
    [Replicated(Bits = 11, Step = TurnStep)] public float TurnA;
    [Replicated(Bits = 11, Step = TurnStep)] public float TurnB;
    [Replicated(Bits = 11, Step = TurnStep)] public float TurnC;
    [Replicated(Bits = 14, Step = SpeedStep)] public float VelocityX;
    [Replicated(Bits = 14, Step = SpeedStep)] public float VelocityY;
    [Replicated(Bits = 14, Step = SpeedStep)] public float VelocityZ;
    [Replicated(Bits = 10, Step = SpeedStep)] public float SpinX;
    [Replicated(Bits = 10, Step = SpeedStep)] public float SpinY;
    [Replicated(Bits = 10, Step = SpeedStep)] public float SpinZ;
    [Replicated(Bits = 16)] public uint OwnerTick; // its lower half
    [Replicated(Bits = 16)] public uint Ahead; // the room's tick minus the owner's at the same moment: both sides know the room's
    [Replicated(Bits = 2)] public uint Flags; // at rest or not
    public byte TeleportSeq; // when it changes, the body jumps there instead of gliding
    public bool HasInitialSnapshot;

    public static NetSnapshot Of(in Snapshot body, Vector3 worldPosition, float cellSize)
    {
        var (x, z) = ((int)MathF.Floor(worldPosition.X / cellSize), (int)MathF.Floor(worldPosition.Z / cellSize));
        var made = new NetSnapshot
        {
            CellX = x, CellZ = z, X = worldPosition.X - (x + 0.5f) * cellSize, Y = worldPosition.Y, Z = worldPosition.Z - (z + 0.5f) * cellSize,
            VelocityX = body.Velocity.X, VelocityY = body.Velocity.Y, VelocityZ = body.Velocity.Z,
            SpinX = body.AngularVelocity.X, SpinY = body.AngularVelocity.Y, SpinZ = body.AngularVelocity.Z,
            OwnerTick = (ushort)body.OwnerTick, Flags = (uint)body.Rest, HasInitialSnapshot = true,
        };
        made.SetRotation(body.Rotation);
        return made;
    }

    void SetRotation(Quaternion rotation)
    {
        ReadOnlySpan<float> parts = [rotation.X, rotation.Y, rotation.Z, rotation.W];
        int largest = 0;
        for (int i = 1; i < 4; i++)
            if (MathF.Abs(parts[i]) > MathF.Abs(parts[largest])) largest = i;
        float sign = parts[largest] < 0 ? -1 : 1; // a rotation and its negative are the same
        LargestPart = (uint)largest;
        (TurnA, TurnB, TurnC) = (parts[largest == 0 ? 1 : 0] * sign, parts[largest < 2 ? 2 : 1] * sign, parts[largest < 3 ? 3 : 2] * sign);
    }

    public readonly Quaternion Rotation
    {
        get
        {
            float last = MathF.Sqrt(MathF.Max(1 - TurnA * TurnA - TurnB * TurnB - TurnC * TurnC, 0));
            return LargestPart switch
            {
                0 => new(last, TurnA, TurnB, TurnC),
                1 => new(TurnA, last, TurnB, TurnC),
                2 => new(TurnA, TurnB, last, TurnC),
                _ => new(TurnA, TurnB, TurnC, last),
            };
        }
    }

    public readonly Vector3 ToWorldPosition(float cellSize) => new((CellX + 0.5f) * cellSize + X, Y, (CellZ + 0.5f) * cellSize + Z);
    public readonly Vector3 Velocity => new(VelocityX, VelocityY, VelocityZ);
    public readonly Vector3 AngularVelocity => new(SpinX, SpinY, SpinZ);
}
