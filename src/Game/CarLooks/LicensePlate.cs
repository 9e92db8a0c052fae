using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks;

/// <summary>A number plate with a picture of its own.</summary>
public sealed class LicensePlate : Component
{
    static readonly PropertyId BaseMapId = "_BaseMap";

    public MeshRenderer? plateRenderer;

    Material? materialInstance;

    public static LicensePlate Build(SceneObject car, CarSocket socket, int model = 0)
    {
        var plate = new SceneObject("plate", car);
        plate.Transform.SetLocalPose(socket.Position, socket.Rotation);
        var looks = plate.Add<MeshRenderer>(looks =>
            (looks.Mesh, looks.Materials) = (CarContent.Shared($"licenseplate_{model}").Levels[0], [new(Shader.Lit, "plate")]));
        return plate.Add<LicensePlate>(own => own.plateRenderer = looks);
    }

    /// <summary>None shows the island's usual plate.</summary>
    public void SetBaseTexture(Texture? texture)
    {
        if (plateRenderer == null) return;
        if (materialInstance == null)
        {
            plateRenderer.Materials = [materialInstance = plateRenderer.Materials[0]!.Copy()];
            materialInstance.SetScaleOffset(BaseMapId, new(1, -1, 0, 1)); // a plate is read from its upper edge down
        }
        materialInstance.SetTexture(BaseMapId, texture);
    }

    protected override void Destroyed()
    {
        if (materialInstance != null) materialInstance.Destroy();
    }
}
