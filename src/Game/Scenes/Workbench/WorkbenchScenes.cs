using Kestrava.Engine.Scenes;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>Places and things alone, to look at, to try out and to measure: <c>./play --scene NAME</c>.</summary>
static class WorkbenchScenes
{
    public static void Register()
    {
        SceneLoader.Register(YardScene.Name, YardScene.Build);
        SceneLoader.Register(TestTrackScene.Name, TestTrackScene.Build);
        GalleryScene.Register();
        SceneLoader.Register(IslandScene.Name, IslandScene.Build, BakedWorld.Load);
        LightScene.Register();
        FleetScene.Register();
        QualityScene.Register();
        PeopleScene.Register();
        StreetScene.Register();
        PartsScene.Register();
        WornCarScene.Register();
        PaintShopScene.Register();
        CostScene.Register();
    }
}
