/*
 * Ties flames to a car's events from Initialize until destruction: pops play the particles, nitro
 * switches its objects on and off.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;

namespace Kestrava.Game.Sounds;

/// <summary>Flames at one exhaust part: a pop now and then, and a steady one while nitro burns.</summary>
public sealed class ExhaustScript : Component
{
    public ParticleSystem[] popParticles = [];
    public SceneObject[] nosObjects = [];

    public CarManager? carManager { get; private set; }

    public void Initialize(CarManager manager)
    {
        carManager = manager;
        manager.OnExhaustPop += PlayPop;
        manager.nitroSystem.OnNitroActiveChanged += OnNitroChanged;
        // Applies the present state without waiting for an event, so nosObjects must be filled
        // before Initialize; a flame added later keeps its own state until the next event.
        OnNitroChanged(manager.nitroSystem.IsActive);
    }

    protected override void Destroyed()
    {
        // Null here means Initialize never ran, so there is nothing to unsubscribe.
        if (carManager == null) return;
        carManager.OnExhaustPop -= PlayPop;
        carManager.nitroSystem.OnNitroActiveChanged -= OnNitroChanged;
    }

    public void PlayPop()
    {
        foreach (var particles in popParticles) particles.Play();
    }

    public void OnNitroChanged(bool isActive)
    {
        foreach (var flame in nosObjects) flame.SetActive(isActive);
    }
}
