using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using SkiaSharp;

namespace Kestrava.Game.Garage.Store;

/// <summary>
/// The animation of a crate that opens: it lands in front of the player's car, shakes, its lid flies up, and the rewards appear one after the other. They have
/// all been granted before. A tap skips to the open crate.
/// </summary>
public sealed class CrateOpening : Component
{
    const int OverMenu = 640;
    const float FallTime = 0.36f, Knocking = 0.75f, LidTime = 0.5f; // seconds
    const float FallHeight = 4, KnockHeight = 0.07f;                // metres
    const float WideOpen = 108;                                     // degrees
    static readonly Vector3 place = new(-0.9f, 0, 4.9f);            // before the car

    UnlockItemPanelHandler.RewardEntry[] won = [];
    Vector4 paint;
    SKColor color;
    SceneObject stage = null!, crate = null!, lid = null!;
    readonly List<(Lamp Lamp, float Strength)> light = [];

    /// <summary>False where no car stands on the menu's stage, as in a shop on the road.</summary>
    public static bool TryPlay(Vector4 paint, SKColor light, UnlockItemPanelHandler.RewardEntry[] won)
    {
        if (!GameState.IsInMenu || MenuTransitionManager.Instance == null) return false;
        var canvas = Canvas.New("Crate", OverMenu);
        canvas.Object.Add<FocusPanel>();
        canvas.Object.Add<CrateOpening>(opening => (opening.paint, opening.color, opening.won) = (paint, light, won));
        return true;
    }

    protected override void Started()
    {
        ShowMenu(false);
        PrepareStage();
        StartRoutine(Play());
    }

    /// <summary>Ignores the second click of a double click on the price.</summary>
    static bool IsSkipped(float time) => time >= Button.SecondPress && Tap.WasMade;

    IEnumerator<Wait> Play()
    {
        float end = FallTime + Knocking + LidTime;
        for (float time = 0, before = 0; time < end && !IsSkipped(time); before = time, time += Clock.UnscaledFrameTime)
        {
            if (before < FallTime && time >= FallTime) ButtonTapSound.Play(ButtonTapSound.Tap);
            Show(time);
            yield return Wait.NextFrame;
        }
        Show(end);
        ButtonTapSound.Play(ButtonTapSound.Confirm);
        UnlockItemPanelHandler.ShowBeside(won);
        yield return Wait.Until(static () => UnlockItemPanelHandler.Instance == null || !UnlockItemPanelHandler.Instance.contentPanel.IsActive);
        Object.Destroy();
    }

    void PrepareStage()
    {
        stage = new SceneObject("Crate opens");
        var eye = new SceneObject("Eye", stage).Add<Camera>(static camera => camera.Order = 10);
        CameraViews.LookPast(eye, 32, new(-4.8f, 2.4f, 12.6f), place + new Vector3(0, 1.1f, 0), 0.30f);
        var key = new SceneObject("Lamp", stage);
        key.Transform.SetPose(new(-5.5f, 3.4f, 9), Maths.LookRotation(new(4.6f, -2.9f, -4.1f)));
        key.Add<Lamp>(static beam => (beam.Color, beam.Strength, beam.Range, beam.Angle) = (new(1, 0.93f, 0.84f), 12, 16, 50));
        crate = CrateModel.Build(paint, WideOpen, color);
        crate.SetParent(stage);
        lid = crate.Children.First(static part => part.Name == "Lid");
        foreach (var part in crate.Children)
            if (part.Get<Lamp>() is var lamp && lamp != null) light.Add((lamp, lamp.Strength));
        Show(0);
    }

    void Show(float time)
    {
        float fallen = Maths.Clamp01(time / FallTime), knock = (time - FallTime) / Knocking, open = Maths.Clamp01((time - FallTime - Knocking) / LidTime);
        float wants = knock is > 0 and < 1 ? MathF.Abs(MathF.Sin(knock * 3 * MathF.PI)) * knock : 0; // three knocks, each harder
        open = 1 - (1 - open) * (1 - open) * (1 - open);
        crate.Transform.SetPose(place + new Vector3(0, FallHeight * (1 - fallen * fallen) + KnockHeight * wants, 0), Maths.Euler(0, -24, 1.6f * wants));
        lid.Transform.LocalRotation = Maths.Euler(-MathF.Max(WideOpen * open, 5 * wants), 0, 0);
        foreach (var (lamp, strength) in light) lamp.Strength = strength * MathF.Max(open, 0.25f * wants);
    }

    /// <summary>
    /// Hides or shows the menu. Store and back button outlast it, and must be shown again even if the player leaves during the animation, to visit a friend.
    /// </summary>
    static void ShowMenu(bool isShown)
    {
        if (PersistentReferenceHolder.Instance is { } screens)
            foreach (var panel in (SceneObject?[])[screens.storePanel, screens.customizePanel]) // the workshop may be open under the store
                if (panel != null) (panel.Get<Group>() is Group known ? known : panel.Add<Group>()).Alpha = isShown ? 1 : 0;
        PersistentMenuBackButton.Instance?.Object.SetActive(isShown);
        if (MenuTransitionManager.Instance is { } menu)
            menu.SetMenuPersistentPanelVisible(isShown && !menu.ShouldHideMenuPersistentPanelForState(menu.CurrentState));
    }

    protected override void Destroyed()
    {
        if (stage != null) stage.Destroy();
        ShowMenu(true);
    }
}
