using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Social;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>Friends, chat, the people in the room, and what every day brings.</summary>
public static class SocialScreens
{
    public static void Register()
    {
        OverCards("level-up", LevelUpScreen.Build);
        Backdrops.OnStage("emoji-room", EmojiRoom.Build, null);
        Backdrops.OnStage("daily-claim-1", DailyRewardScreen.BuildLights, null);
        Backdrops.OnStage("daily-claim-2", DailyRewardScreen.BuildLanding, null);
        Backdrops.OnStage("daily-claim-3", DailyRewardScreen.BuildYours, null);
    }

    /// <summary>The camera looks lower, so that the car stands above what lies along the lower edge.</summary>
    static void OverCards(string name, Action<Area> build) => Backdrops.OnStage(name, screen =>
    {
        screen.Object.Add<AtStart>(start => start.Do = () => Camera.Main!.Transform.LocalRotation *= Maths.Euler(4.2f, 0, 0));
        build(screen);
    }, "trackcoupe", 0.6f, 9.4f);
}

/// <summary>Does something once the scene stands, or a little later.</summary>
sealed class AtStart : Component
{
    [Needed] public Action Do = null!;
    public float After; // seconds

    protected override void Started()
    {
        if (After == 0) Do();
        else StartRoutine(Wait());
    }

    IEnumerator<Wait> Wait()
    {
        for (float left = After; left > 0; left -= MathF.Min(0.1f, Clock.UnscaledFrameTime)) yield return Engine.Time.Wait.EndOfFrame;
        Do();
    }
}
