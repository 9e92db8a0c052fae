using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Social;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>What is not yet shown in the game itself.</summary>
public static class SocialScreens
{
    public static void Register()
    {
        Backdrops.OnStage("emoji-room", EmojiRoom.Build, null);
    }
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
