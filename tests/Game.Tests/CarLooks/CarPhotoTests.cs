using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Tests.CarLooks;

public sealed class CarPhotoTests : IDisposable
{
    public void Dispose() => GameLoop.Begin();

    [Fact]
    public void Of_a_long_row_of_cars_only_those_near_the_screen_are_photographed()
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        CarContent.RegisterContent();
        var row = Canvas.New("screen").Area.Row(0).Hang(At.Left, 0, 200);
        for (int i = 0; i < 50; i++) row.Car("hatch", width: 400, owned: $"hatch~{i:x12}");

        var photographers = new HashSet<SceneObject>();
        var found = new List<Component>();
        for (int frame = 0; frame < 10; frame++)
        {
            GameLoop.Step(1 / 60f);
            found.Clear();
            SceneLoader.FindAll(found);
            photographers.UnionWith(found.Select(static one => one.Object).Where(static one => one.Name == "Photographer"));
        }
        Assert.InRange(photographers.Count, 3, 6); // the screen is three of them wide
    }
}
