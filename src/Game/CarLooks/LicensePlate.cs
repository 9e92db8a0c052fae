/*
 * Builds number plates and lets each show its own picture. Build places a plate at a car's socket
 * and leaves the rest to Fix, which can hang a plate on any transform and collects its renderers.
 * The first picture creates one material that all these renderers share; later pictures only
 * change its texture, and it is destroyed with the component.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Parts;

namespace Kestrava.Game.CarLooks;

/// <summary>A number plate with a picture of its own.</summary>
public sealed class LicensePlate : Component
{
    static readonly PropertyId BaseMapId = "_BaseMap";

    public MeshRenderer? plateRenderer; // the most detailed one; the others show the same picture

    readonly List<MeshRenderer> renderers = [];
    Material? materialInstance;

    public static LicensePlate Build(SceneObject car, CarSocket socket, int model = 0)
    {
        var place = new SceneObject("plate", car);
        place.Transform.SetLocalPose(socket.Position, socket.Rotation);
        return Fix(CarContent.Shared($"licenseplate_{model}"), place.Transform).Get<LicensePlate>()!;
    }

    public static SceneObject Fix(CarPart part, Transform on)
    {
        var plate = PartLooks.Build(part, on, CarPaintManager.Unpainted);
        plate.Add<LicensePlate>(own =>
        {
            plate.FindInChildren(own.renderers);
            own.plateRenderer = own.renderers.Count > 0 ? own.renderers[0] : null;
        });
        return plate;
    }

    /// <summary>Null shows the island's standard plate.</summary>
    public void SetBaseTexture(Texture? texture)
    {
        // Without a material of its own the plate still has its standard look, so there is nothing
        // to reset.
        if (texture == null && materialInstance == null) return;
        if (materialInstance == null)
        {
            materialInstance = new(Shader.Lit, "plate");
            // Turns the vertical coordinate v into 1 - v, so 0.25 reads the picture at 0.75.
            materialInstance.SetScaleOffset(BaseMapId, new(1, -1, 0, 1)); // the picture begins at the plate's upper edge
            // Every slot gets the same instance, so a single SetTexture reaches all levels of
            // detail.
            foreach (var looks in renderers) looks.Materials = [.. looks.Materials.Select(_ => materialInstance)];
        }
        materialInstance.SetTexture(BaseMapId, texture);
    }

    /// <summary>A point of the picture, 0 to 1, on the plate's face in the world.</summary>
    public bool TryGetWorldPointFromNormalizedUV(Vector2 uv, out Vector3 worldPoint)
    {
        worldPoint = default;
        if (plateRenderer == null || plateRenderer.Mesh is not { } mesh) return false;
        uv = Vector2.Clamp(uv, Vector2.Zero, Vector2.One);
        Vector3 low = mesh.Bounds.Min, size = mesh.Bounds.Max - low, middle = mesh.Bounds.Center;
        // The thinnest side of the bounds is taken as the direction through the plate, and the
        // point lies midway in it. If that is Z, u runs backwards: on a plate 0.5 wide, u = 0.25
        // lies 0.75 * 0.5 = 0.375 from the low end.
        var point = size.X <= size.Y && size.X <= size.Z ? new Vector3(middle.X, low.Y + uv.X * size.Y, low.Z + uv.Y * size.Z)
            : size.Y <= size.Z ? new(low.X + uv.X * size.X, middle.Y, low.Z + uv.Y * size.Z)
            : new(low.X + (1 - uv.X) * size.X, low.Y + uv.Y * size.Y, middle.Z); // read from outside
        worldPoint = plateRenderer.Transform.TransformPoint(point);
        return true;
    }

    protected override void Destroyed()
    {
        // The material was created here and belongs to this plate alone.
        if (materialInstance != null) materialInstance.Destroy();
    }
}
