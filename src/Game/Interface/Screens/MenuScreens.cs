using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Screens;

// Interfaces that a screen of the main menu can implement. The menu looks for them on the object of the screen's panel.

/// <summary>A screen with pages of its own. It must call <c>MenuTransitionManager.RefreshBackButtonState</c> whenever its page changes.</summary>
public interface IMenuInternalBackHandler
{
    /// <summary>True if the next step back stays inside the screen.</summary>
    bool HasInternalBack { get; }

    /// <summary>The back button's label for that step.</summary>
    string InternalBackLabel { get; }

    /// <summary>The title of the current page, if it has one of its own.</summary>
    string? PageTitle => null;

    /// <summary>A question to ask before a step back that would discard the player's work.</summary>
    string? QuestionBeforeBack => null;

    /// <summary>Takes the step; false if there was none.</summary>
    bool HandleBackButton();

    /// <summary>Called when the player returns from a screen that was opened from this one. Money and cars may have changed meanwhile.</summary>
    void ComeBack() { }
}

/// <summary>A screen that shows and hides itself. All others are simply activated and deactivated.</summary>
public interface IMenuStatePresenter
{
    void ShowMenuState(SceneObject? panelRoot);
    void HideMenuState(SceneObject? panelRoot);
}

/// <summary>A screen that records what the player does there, and reports it when they leave.</summary>
public interface IMenuVisit
{
    void EndVisitIfActive();
}
