using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks;

/// <summary>Plain white light from four sides, to judge paint at night. The lamps stand around the car, out of the camera's way.</summary>
public static class WorkLights
{
    /// <summary>Built switched off.</summary>
    public static SceneObject Build(SceneObject? parent = null)
    {
        var lights = new SceneObject("Work lights", parent);
        foreach (var place in (ReadOnlySpan<Vector3>)[new(-5, 4.5f, 4), new(5, 4.5f, 4), new(-5, 4.5f, -4), new(5, 4.5f, -4)])
        {
            var lamp = new SceneObject("Lamp", lights);
            lamp.Transform.LocalPosition = place;
            lamp.Add<Lamp>(static lamp => (lamp.Color, lamp.Strength, lamp.Range, lamp.OnlyAtNight) = (new(1, 0.93f, 0.84f), 3.4f, 14, true));
        }
        lights.SetActive(false);
        return lights;
    }
}
