using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.CarLooks;

/// <summary>The glow of neon on the ground under a car; it follows kerbs, slopes and bumps. The car's shadow is a <see cref="ContactShadow"/>.</summary>
public sealed class CarProjector : Component
{
    const int Across = 8, Along = 14; // cells of the mesh
    const float Margin = 1.2f;        // metres that the glow reaches beyond the car
    const float Reach = 55;           // metres; not drawn from further away

    public float minOffsetY = 0.025f, maxOffsetY = 0.175f; // metres above flat and above rough ground
    public float maxDistance = 1.5f;                       // metres above and below the car; what lies higher is a bridge or a roof
    public float nonPlanarityDivider = 0.32f;              // metres off a plane
    public float smoothSpeed = 5;                          // per second
    public float neonAlpha = 0.6f;

    [Needed] public MeshRenderer glow = null!;

    CarShadowItem item = null!;

    public static CarProjector Add(SceneObject car, CarModel model)
    {
        var lying = new SceneObject("neon on the ground", car);
        var looks = lying.Add<MeshRenderer>(looks =>
        {
            looks.Mesh = Pool(model);
            looks.Materials = [new(Shader.Unlit, "neon on the ground")];
            looks.Materials[0]!.SetFloat("_Additive", 1);
            looks.Materials[0]!.SetTexture("_BaseMap", soft.Value);
            looks.CastsShadows = false;
        });
        lying.Add<LevelsOfDetail>(all => all.Levels = [new(Reach, looks)]);
        return lying.Add<CarProjector>(projector => projector.glow = looks);
    }

    static readonly Lazy<Texture> soft = new(PaintPool);

    /// <summary>Brightest under the sills, fading outwards like light does, with round ends.</summary>
    static Texture PaintPool()
    {
        const int wide = 64, high = 128;
        var half = new Vector2(0.9f, 2.2f); // metres, of a usual car
        byte[] pixels = new byte[wide * high * 4];
        for (int i = 0; i < wide * high; i++)
        {
            var place = new Vector2((i % wide + 0.5f) / wide * 2 - 1, (i / wide + 0.5f) / high * 2 - 1) * (half + new Vector2(Margin));
            float away = Vector2.Max(Vector2.Abs(place) - half + new Vector2(0.35f), Vector2.Zero).Length() / (Margin + 0.35f);
            float fades = Maths.Clamp01(1 - away);
            pixels.AsSpan(i * 4, 4).Fill((byte)(255 * fades * fades * fades / (1 + 3 * away * away)));
        }
        return new(wide, high, pixels, "neon on the ground") { Repeats = false };
    }

    static Mesh Pool(CarModel model)
    {
        var half = new Vector2(model.High.X, (model.High.Z - model.Low.Z) / 2);
        float middle = (model.High.Z + model.Low.Z) / 2;
        var mesh = new Mesh { Name = "neon on the ground", Vertices = new Vertex[(Across + 1) * (Along + 1)], Indices = new uint[Across * Along * 6] };
        for (int i = 0, corner = 0; i <= Along; i++)
            for (int j = 0; j <= Across; j++, corner++)
            {
                var place = new Vector2(2f * j / Across - 1, 2f * i / Along - 1) * (half + new Vector2(Margin));
                mesh.Vertices[corner] = new()
                {
                    Position = new(place.X, 0, place.Y + middle), Normal = Vector3.UnitY, Uv = new((float)j / Across, (float)i / Along), Tint = uint.MaxValue,
                };
                if (i == Along || j == Across) continue;
                uint first = (uint)corner, next = first + Across + 1;
                new[] { first, next, first + 1, first + 1, next, next + 1 }.CopyTo(mesh.Indices, (i * Across + j) * 6);
            }
        mesh.MeasureBounds();
        return mesh;
    }

    protected override void Created() => item = new(glow, minOffsetY);

    protected override void Destroyed() => glow.Materials[0]!.Destroy();

    /// <param name="strength">1 at night; less where other light is stronger</param>
    public void ApplyColor(Vector3 color, float strength) => glow.Materials[0]!.SetColor("_BaseColor", new(color, neonAlpha * strength));

    protected override void LateFrame()
    {
        if (glow.Share == 0) return;
        var car = Object.Parent!.Transform;
        var foot = car.Position;
        bool hasGround = PhysicsWorld.Raycast(
            foot + Vector3.UnitY * maxDistance, -Vector3.UnitY, maxDistance * 2, out var hit, GroundedPlacementUtility.GroundMask);
        var yaw = Maths.Euler(0, Maths.ToEuler(car.Rotation).Y, 0);
        if (GameState.IsInMenu)
        {
            item.LieFlat(Cast(yaw), (hasGround ? hit.Point.Y : foot.Y) + minOffsetY);
            return;
        }
        item.Update(Cast(hasGround ? LyingOn(hit.Normal, yaw) : yaw), minOffsetY, maxOffsetY,
            GroundedPlacementUtility.GroundMask, maxDistance, nonPlanarityDivider, Maths.Clamp01(smoothSpeed * Clock.FrameTime));

        Matrix4x4 Cast(Quaternion rotation) => Matrix4x4.CreateFromQuaternion(rotation) * Matrix4x4.CreateTranslation(foot);
    }

    /// <summary>Aligned with the ground, because the car's body may roll.</summary>
    static Quaternion LyingOn(Vector3 normal, Quaternion yaw)
    {
        var ahead = Vector3.Transform(Vector3.UnitZ, yaw);
        ahead -= normal * Vector3.Dot(ahead, normal);
        return ahead.LengthSquared() < 0.0001f ? yaw : Maths.LookRotation(Vector3.Normalize(ahead), normal);
    }
}
