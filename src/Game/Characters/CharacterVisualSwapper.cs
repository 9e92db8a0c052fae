/*
 * Keeps one model under visualRoot and connects its animator, full-body IK and renderers to the
 * character. SwapToAddress lets go of the present model at once and starts an asynchronous load,
 * so until that ends the root is hidden and the animator and IK hold null. OnSpawned receives the
 * result, drops it if loadVersionVisual has moved on, and otherwise passes it to Wear, which makes
 * the connections. ReleaseCurrentVisual undoes them for a swap, a rejected model and destruction
 * alike.
 */
using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Characters;

/// <summary>
/// Loads a character's model and replaces it by another one. If another one is requested before the first is loaded, only the last one is used.
/// </summary>
public sealed class CharacterVisualSwapper : Component
{
    public SceneObject? visualRoot; // holds the model
    public CharacterAnimator? characterAnimator;
    public CharacterIKManager? characterIKManager;

    public SceneObject? currentVisual { get; private set; }
    public CharacterPaintManager? characterPaintManager { get; private set; }

    public event Action<CharacterVisualSwapper>? OnContentLoaded, OnContentUnloaded;

    /// <summary>A swap has ended, with a new model or without one.</summary>
    public event Action? VisualSwapped;

    AssetHandle<SceneObject>? spawnHandle;
    int loadVersionVisual; // grows with every swap, so that outdated results are recognised
    bool desiredVisible = true;

    public bool IsSwapInProgress { get; private set; }
    public bool IsContentLoaded => currentVisual != null;

    protected override void Created() => SetVisualRootActive(false);

    protected override void Destroyed()
    {
        ReleaseCurrentVisual();
        // Reaches a load that is still under way, which ReleaseCurrentVisual passes over because
        // currentVisual is null until the model arrives.
        Assets.Release(spawnHandle);
    }

    public void SwapToAddress(string? addressKey)
    {
        // Cleared before ReleaseCurrentVisual, whose test on this field then fails: a swap does
        // not raise OnContentUnloaded, but destruction with a model in place does.
        characterPaintManager = null; // the old model cleans up by itself
        ReleaseCurrentVisual();
        if (characterAnimator != null) characterAnimator.SetAnimationEnabled(false);
        if (visualRoot == null)
        {
            GameLog.Error($"[CharacterVisualSwapper] Missing visualRoot (expected child named 'VisualObject') on {Name}.");
            return;
        }
        // The old model is gone by now, so an empty address leaves the character without one, and
        // VisualSwapped is not raised.
        if (string.IsNullOrEmpty(addressKey))
        {
            GameLog.Warn($"[CharacterVisualSwapper] SwapToAddress called with empty addressKey on {Name}.");
            return;
        }
        IsSwapInProgress = true;
        SetVisualRootActive(false);
        // The handler below captures this number. If A starts as 1 and B as 2 before A has ended,
        // A's result arrives with 1 against 2 and is released, while B's is used.
        int version = ++loadVersionVisual;
        spawnHandle = Assets.Instantiate(addressKey, visualRoot);
        spawnHandle.Completed += handle => OnSpawned(handle, version);
    }

    void OnSpawned(AssetHandle<SceneObject> handle, int version)
    {
        // An outdated load releases the handle it was given, because spawnHandle already refers to
        // the newer one. IsSwapInProgress is left alone, since it now belongs to that newer load.
        if (this == null || version != loadVersionVisual)
        {
            Assets.Release(handle);
            return;
        }
        var visual = handle.Result;
        if (visual == null)
            GameLog.Error($"[CharacterVisualSwapper] Failed to instantiate visual for {Name} (addressKey).");
        else Wear(visual);
        // Cleared before the event, so that a listener who requests the next swap sets it again
        // without having it overwritten here.
        IsSwapInProgress = false;
        VisualSwapped?.Invoke();
    }

    void Wear(SceneObject visual)
    {
        visual.Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
        visual.Transform.LocalScale = Vector3.One;
        // Set before the check below, because ReleaseCurrentVisual frees the handle only while
        // this is not null.
        currentVisual = visual;
        characterPaintManager = visual.Get<CharacterPaintManager>();
        if (characterPaintManager == null)
        {
            GameLog.Error($"[CharacterVisualSwapper] Spawned visual '{visual.Name}' is missing CharacterPaintManager on the root.");
            ReleaseCurrentVisual();
            return;
        }
        var paint = characterPaintManager;
        if (paint.fullBodyIK != null) paint.fullBodyIK.IsEnabled = false;
        SetVisualRootActive(true);
        if (characterAnimator != null) characterAnimator.SetAnimatorReference(paint.characterAnimator);
        if (characterIKManager != null) characterIKManager.SetFullBodyIK(paint.fullBodyIK);
        paint.HandleContentLoaded(this);
        // Applies a SetVisible call made while no model was there. OnContentLoaded follows last,
        // when listeners find animator, IK and visibility in place.
        ApplyRendererVisibility(desiredVisible);
        OnContentLoaded?.Invoke(this);
    }

    void ReleaseCurrentVisual()
    {
        if (currentVisual != null)
        {
            if (characterPaintManager != null) OnContentUnloaded?.Invoke(this);
            Assets.Release(spawnHandle);
            SetVisualRootActive(false);
        }
        currentVisual = null;
        characterPaintManager = null;
        if (characterAnimator != null) characterAnimator.SetAnimatorReference(null);
        if (characterIKManager != null) characterIKManager.SetFullBodyIK(null);
    }

    /// <summary>Also applies to a model that is loaded later.</summary>
    public void SetVisible(bool visible)
    {
        desiredVisible = visible;
        ApplyRendererVisibility(visible);
    }

    void ApplyRendererVisibility(bool visible)
    {
        if (characterPaintManager == null) return;
        foreach (var renderer in characterPaintManager.VisibilityRenderers) (renderer.IsEnabled, renderer.ForceOff) = (visible, !visible);
    }

    /// <summary>Shows only this share of the model's pixels.</summary>
    public void Dissolve(float share)
    {
        // Unlike SetVisible, the share is not remembered: without a model the call does nothing,
        // and a model loaded later does not receive it.
        if (characterPaintManager == null) return;
        foreach (var renderer in characterPaintManager.VisibilityRenderers) renderer.Share = share;
    }

    void SetVisualRootActive(bool active)
    {
        if (visualRoot != null) visualRoot.SetActive(active);
    }
}
