/*
 * Swaps the play menu's content for the connecting message and back. Once enabled, it waits in a
 * routine until NetworkConnectionManager exists, subscribes to its two events and refreshes; after
 * that, either event leads to Refresh, which activates exactly one of the two panels.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus.Play;

/// <summary>Replaces the views of the play menu with a message while the game connects.</summary>
public sealed class PlayPanelController : Component
{
    [Needed] public SceneObject contentPanel = null!, connectingPanel = null!;

    NetworkConnectionManager? _subscribedManager;

    protected override void Enabled() => StartRoutine(Subscribe());

    IEnumerator<Wait> Subscribe()
    {
        connectingPanel.SetActive(false);
        yield return Wait.Until(static () => NetworkConnectionManager.Instance != null);
        _subscribedManager = NetworkConnectionManager.Instance!;
        _subscribedManager.OnConnectionStateChanged += Refresh;
        _subscribedManager.OnConnectionVisualStateChanged += Refresh;
        Refresh();
    }

    protected override void Disabled()
    {
        // Comes first, so that a routine still waiting for the manager cannot subscribe after this
        // component is disabled.
        StopRoutines();
        if (_subscribedManager == null) return;
        // Uses the remembered manager and not Instance, so the handlers leave the object they were
        // added to.
        _subscribedManager.OnConnectionStateChanged -= Refresh;
        _subscribedManager.OnConnectionVisualStateChanged -= Refresh;
        _subscribedManager = null;
    }

    void Refresh(NetworkConnectionManager.ConnectionState state) => Refresh();

    void Refresh()
    {
        bool isConnecting = _subscribedManager != null && _subscribedManager.ShouldShowPlayPanelConnecting;
        connectingPanel.SetActive(isConnecting);
        contentPanel.SetActive(!isConnecting);
    }
}
