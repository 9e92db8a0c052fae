/*
 * Requests a photo of a rim that cannot be read, then one of a readable rim, and steps the game
 * until no Photographer object is left.
 */
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Tests.CarLooks;

public sealed class ItemPhotoTests : IDisposable
{
    public void Dispose() => GameLoop.Begin();

    [Fact]
    public void An_unreadable_item_does_not_block_the_photos_of_other_items()
    {
        GameLoop.Begin();
        CarContent.RegisterContent();
        ItemPhoto.Of(Rim("rim_of_nobody"));
        ItemPhoto.Of(Rim("rim_3"));
        var found = new List<Component>();
        // Real time limits the wait, so a photographer that stays forever fails the assertion
        // below instead of hanging the test run.
        var end = DateTime.UtcNow.AddSeconds(30);
        do
        {
            GameLoop.Step(1 / 60f);
            found.Clear();
            SceneLoader.FindAll(found);
        }
        while (found.Exists(static one => one.Object.Name == "Photographer") && DateTime.UtcNow < end);

        Assert.DoesNotContain(found, static one => one.Object.Name == "Photographer"); // all photos are taken
    }

    static StoreItem Rim(string icon) => new() { category = StoreCategory.Rim, icon = icon };
}
