/*
 * Puts one confetti graphic on a canvas of its own, at order 800, and switches it on and off.
 * Build makes the objects and hands the graphic to the controller; PlayConfetti and StopConfetti
 * then work through that field, and do nothing while it is null.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>Confetti over everything, whatever camera is in use.</summary>
[OnlyOne]
public sealed class ConfettiOverlayController : Component
{
    const int OverScreens = 800;

    public static ConfettiOverlayController? Instance => Only<ConfettiOverlayController>.Living;

    public Confetti? confettiParticles;

    /// <summary>Builds the overlay on a canvas of its own, with the confetti switched off.</summary>
    public static SceneObject Build(SceneObject? parent = null)
    {
        var top = new SceneObject("Confetti", parent);
        var confetti = Canvas.New("Canvas", OverScreens, top).Area.Child<Confetti>();
        confetti.Area.Fill();
        confetti.Object.SetActive(false);
        top.Add<ConfettiOverlayController>(overlay => overlay.confettiParticles = confetti);
        return top;
    }

    public void PlayConfetti()
    {
        if (confettiParticles == null) return;
        // Build leaves the object inactive. A burst that runs out by itself only stops drawing;
        // the object stays active until StopConfetti.
        confettiParticles.Object.SetActive(true);
        confettiParticles.Play();
    }

    public void StopConfetti()
    {
        if (confettiParticles == null) return;
        confettiParticles.Stop();
        confettiParticles.Object.SetActive(false);
    }
}
