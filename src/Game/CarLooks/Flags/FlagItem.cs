using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks.Flags;

/// <summary>The flag on a car's wing: it shows a picture and waves in the airflow of the moving car.</summary>
public sealed class FlagItem : Component
{
    const float Reach = 160; // metres; from further away it is only a dot

    public MeshRenderer? contentRenderer;
    public string texturePropertyName = "_BaseMap";

    public float minSpeedForDirection = 0.25f; // m/s

    readonly RuntimeMaterialOwner materials = new(); // each flag shows a picture of its own
    ProceduralFlag? proceduralFlag;
    CarManager? ownerCarManager;

    public void Initialize(CarManager carManager) => (ownerCarManager, proceduralFlag) = (carManager, Object.FindInChildren<ProceduralFlag>());

    public void ApplyFlagData(FlagData? flagData)
    {
        if (flagData?.flagTexture is { } texture) SetFlagTexture(CarContent.Picture("flags/" + texture));
        else GameLog.Warn("FlagItem: Invalid flag data or missing texture!");
    }

    /// <summary>The airflow of the moving car blows the flag backwards.</summary>
    protected override void Frame()
    {
        if (proceduralFlag == null || ownerCarManager == null) return;
        var telemetry = ownerCarManager.carInternalState;
        float speed = telemetry != null && telemetry.HasSpawned ? telemetry.Speed
            : ownerCarManager.carRigidbody is var body && body != null ? body.Velocity.Length() : 0;
        proceduralFlag.SetSpeedWind(speed);
        if (speed >= minSpeedForDirection) proceduralFlag.SetWindDirection(-ownerCarManager.Transform.Forward);
    }

    /// <summary>Only the cloth; the pole is a normal part.</summary>
    /// <param name="turn">degrees; 90 lets it stream backwards</param>
    public static FlagItem Build(SceneObject car, Vector3 foot, float turn = 90)
    {
        var flag = new SceneObject("flag", car);
        flag.Transform.SetLocalPose(foot, Maths.Euler(0, turn, 0));
        var cloth = CarContent.Shared("flag").Levels[0];
        var looks = flag.Add<MeshRenderer>(looks => (looks.Mesh, looks.Materials) = (cloth, [new(Shader.Lit, "flag")]));
        flag.Add<LevelsOfDetail>(all => all.Levels = [new(Reach, looks)]);
        flag.Add<ProceduralFlag>(waving => (waving.amplitude, waving.frequency, waving.enableLogs) = (0.055f, 11, false)); // waves of a hand's width
        return flag.Add<FlagItem>(item => item.contentRenderer = looks);
    }

    public void SetFlagTexture(Texture? texture)
    {
        if (contentRenderer == null) GameLog.Warn("FlagItem: contentRenderer is not assigned!");
        else if (texture == null) GameLog.Warn("FlagItem: texture is null!");
        else materials.AcquireSlot(contentRenderer, 0)!.SetTexture(texturePropertyName, texture);
    }

    protected override void Destroyed() => materials.ReleaseSlot(contentRenderer, 0);
}
