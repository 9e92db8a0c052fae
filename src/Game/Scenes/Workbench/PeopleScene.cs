/*
 * Lines the characters up on flat ground before a camera, under one of two names whose scenes
 * differ in just the numbers that Register hands to Build.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Characters;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>All people side by side, for looking at faces and clothes.</summary>
public static class PeopleScene
{
    const float Apart = 0.78f; // metres

    public static void Register()
    {
        SceneLoader.Register("People", () => Build(hour: 16.5f));
        SceneLoader.Register("Faces", () => Build(hour: 16.5f, height: 1.62f, distance: 2.2f, view: 28, apart: 0.42f));
    }

    static void Build(float hour, float height = 0.95f, float distance = 9.5f, float view = 32, float apart = Apart)
    {
        new SceneObject("sky").Add<Sky>().TimeOfDay = hour;
        var ground = new SceneObject("ground");
        // The box is 1 high and placed by its middle, so its top lies at y = 0, where the people
        // stand.
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.Add<MeshRenderer>().Mesh = Solids.Box(new(400, 1, 400), Surface.Pavement);
        for (int i = 0; i < CharacterContent.Count; i++)
        {
            var person = CharacterTemplate.Build(i + 1);
            // Centres the row on x = 0: four people 0.78 apart stand at -1.17, -0.39, 0.39 and
            // 1.17. The half turn faces them towards the camera at negative z.
            person.Transform.SetPose(new((i - (CharacterContent.Count - 1) / 2f) * apart, 0, 0), Maths.Euler(0, 180, 0));
        }
        var eye = new SceneObject("camera");
        eye.Add<Camera>().FieldOfView = view;
        eye.Transform.SetPose(new(0, height, -distance), Quaternion.Identity);
    }
}
