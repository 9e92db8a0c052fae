/*
 * Builds the yard scene twice from the start, moves it on by 600 fixed steps of 1/60 s (ten
 * seconds) each time, and compares where its 300 bodies came to rest.
 */
using Kestrava.Engine.Physics;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Scenes.Workbench;

namespace Kestrava.Game.Tests.Scenes;

public class SceneTests
{
    [Fact]
    public void Bodies_in_the_yard_settle_identically_on_every_run()
    {
        Assert.Equal(Rest(), Rest());

        static string Rest()
        {
            GameLoop.Begin();
            SceneLoader.Register(YardScene.Name, YardScene.Build);
            SceneLoader.Load(YardScene.Name);
            for (int i = 0; i < 600; i++) GameLoop.Step(1f / 60);
            var bodies = new List<Rigidbody>();
            SceneLoader.FindAll(bodies);
            Assert.Equal(300, bodies.Count);
            Assert.True(bodies.Count(body => body.IsSleeping || body.Velocity.Length() < 0.1f) > 290);
            // "R" writes a float so that it reads back exactly, so a difference in the last bit
            // fails too, as does another order from FindAll.
            return string.Join(" ", bodies.Select(body => body.Position.ToString("R")));
        }
    }
}
