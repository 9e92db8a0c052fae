using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Characters;

/// <summary>
/// Loads the body that a person wears and replaces it by another one. Whoever asks again before it is there gets the last one he asked for.
/// </summary>
public sealed class CharacterVisualSwapper : Component
{
    public SceneObject? visualRoot; // holds the model
    public CharacterAnimator? characterAnimator;
    public CharacterIKManager? characterIKManager;

    public SceneObject? currentVisual { get; private set; }
    public CharacterPaintManager? characterPaintManager { get; private set; }

    public event Action<CharacterVisualSwapper>? OnContentLoaded, OnContentUnloaded;

    /// <summary>A swap is over, with a new body or without one.</summary>
    public event Action? VisualSwapped;

    AssetHandle<SceneObject>? spawnHandle;
    int loadVersionVisual; // grows with every swap, so that a late body knows that it is late
    bool desiredVisible = true;

    public bool IsSwapInProgress { get; private set; }
    public bool IsContentLoaded => currentVisual != null;

    protected override void Created() => SetVisualRootActive(false);

    protected override void Destroyed()
    {
        ReleaseCurrentVisual();
        Assets.Release(spawnHandle);
    }

    public void SwapToAddress(string? addressKey)
    {
        characterPaintManager = null; // the old body cleans up by itself
        ReleaseCurrentVisual();
        if (characterAnimator != null) characterAnimator.SetAnimationEnabled(false);
        if (visualRoot == null)
        {
            GameLog.Error($"[CharacterVisualSwapper] Missing visualRoot (expected child named 'VisualObject') on {Name}.");
            return;
        }
        if (string.IsNullOrEmpty(addressKey))
        {
            GameLog.Warn($"[CharacterVisualSwapper] SwapToAddress called with empty addressKey on {Name}.");
            return;
        }
        IsSwapInProgress = true;
        SetVisualRootActive(false);
        int version = ++loadVersionVisual;
        spawnHandle = Assets.Instantiate(addressKey, visualRoot);
        spawnHandle.Completed += handle => OnSpawned(handle, version);
    }

    void OnSpawned(AssetHandle<SceneObject> handle, int version)
    {
        if (this == null || version != loadVersionVisual)
        {
            Assets.Release(handle);
            return;
        }
        var visual = handle.Result;
        if (visual == null)
            GameLog.Error($"[CharacterVisualSwapper] Failed to instantiate visual for {Name} (addressKey).");
        else Wear(visual);
        IsSwapInProgress = false;
        VisualSwapped?.Invoke();
    }

    void Wear(SceneObject visual)
    {
        visual.Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
        visual.Transform.LocalScale = Vector3.One;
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

    /// <summary>Also holds for a body that comes later.</summary>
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

    /// <summary>The part of its pixels that shows.</summary>
    public void Dissolve(float share)
    {
        if (characterPaintManager == null) return;
        foreach (var renderer in characterPaintManager.VisibilityRenderers) renderer.Share = share;
    }

    void SetVisualRootActive(bool active)
    {
        if (visualRoot != null) visualRoot.SetActive(active);
    }
}
