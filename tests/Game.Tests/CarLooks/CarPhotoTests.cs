/*
 * Checks that a long list makes pictures only of the cars in or near view. It lays out 50 cars,
 * steps ten frames and counts the objects named Photographer that appear.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Tests.CarLooks;

public sealed class CarPhotoTests : IDisposable
{
    public void Dispose() => GameLoop.Begin();

    [Theory]
    [InlineData(false)]
    [InlineData(true)] // a list, which does not lay out what lies far beyond its edge
    public void Only_cars_near_the_visible_part_of_a_list_are_photographed(bool isList)
    {
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        CarContent.RegisterContent();
        var screen = Canvas.New("screen").Area;
        var list = screen.List(0);
        list.Window.Fill();
        var row = isList ? list.Content : screen.Row(0).Hang(At.Left, 0, 200);
        // The key contains the case and the index, so no two cars share one, even between the two
        // cases.
        for (int i = 0; i < 50; i++) row.Column().Car("hatch", width: 400, owned: $"hatch~{isList}{i:x10}");

        // Collects over all frames, since a photographer may be there in only some of them; the
        // set counts one that stays only once.
        var photographers = new HashSet<SceneObject>();
        var found = new List<Component>();
        for (int frame = 0; frame < 10; frame++)
        {
            GameLoop.Step(1 / 60f);
            found.Clear();
            SceneLoader.FindAll(found);
            photographers.UnionWith(found.Select(static one => one.Object).Where(static one => one.Name == "Photographer"));
        }
        Assert.InRange(photographers.Count, 3, 6); // the screen is three of them wide, and four high
    }
}
