using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Screens;

// What a screen of the main menu can do beside being there. The menu finds these on the object of the screen's panel.

/// <summary>A screen with pages of its own. It calls <c>MenuTransitionManager.RefreshBackButtonState</c> whenever its page changes.</summary>
public interface IMenuInternalBackHandler
{
    /// <summary>The next step back stays inside the screen.</summary>
    bool HasInternalBack { get; }

    /// <summary>Where that step leads, for the back button.</summary>
    string InternalBackLabel { get; }

    /// <summary>The name of the page, where it has one of its own.</summary>
    string? PageTitle => null;

    /// <summary>Asked before the step, while it would throw away what the player has worked on.</summary>
    string? QuestionBeforeBack => null;

    /// <summary>Takes the step; false when there was none.</summary>
    bool HandleBackButton();

    /// <summary>The player is back from a screen that he went on to from here. Money and cars may have changed meanwhile.</summary>
    void ComeBack() { }
}

/// <summary>A screen that shows and hides itself. All others are switched on and off.</summary>
public interface IMenuStatePresenter
{
    void ShowMenuState(SceneObject? panelRoot);
    void HideMenuState(SceneObject? panelRoot);
}

/// <summary>A screen that counts what happens while the player is there, and tells it when the player leaves.</summary>
public interface IMenuVisit
{
    void EndVisitIfActive();
}
