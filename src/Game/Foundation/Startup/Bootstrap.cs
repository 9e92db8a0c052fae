/*
 * Runs the start as one routine that loads three scenes in order and moves the loading bar along.
 * The services and interface scenes are added, then the first scene is loaded without add. Between
 * the steps it waits for the persistent references and for the menu to be ready. The object
 * destroys itself at the end, or as soon as a scene fails to load, which also stops the routine.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Foundation.Startup;

/// <summary>Starts the game behind the loading screen: services, the persistent interface, then the main menu.</summary>
public sealed class Bootstrap : Component
{
    public string persistentServicesSceneName = "PersistentServices";
    public string persistentUiSceneName = "PersistentUI";
    public string firstSceneName = "MainMenu";

    protected override void Created() => LanguageManager.GoOnSpeaking();

    protected override void Started()
    {
        // The routine ends with its object, which therefore has to outlive the scene changes it
        // makes.
        SceneLoader.KeepAlive(Object);
        StartRoutine(StartGame());
    }

    IEnumerator<Wait> StartGame()
    {
        LoadingScreenSingleton.Instance!.Show();
        yield return Wait.NextFrame;

        // LoadScene is an iterator and does nothing until it is enumerated, so its waits are
        // handed on one by one. The three loads share the bar as 0 to 0.2, 0.2 to 0.45 and 0.45 to
        // 0.9.
        foreach (var wait in LoadScene(persistentServicesSceneName, add: true, from: 0, to: 0.2f)) yield return wait;
        yield return Wait.NextFrame;
        foreach (var wait in LoadScene(persistentUiSceneName, add: true, from: 0.2f, to: 0.45f)) yield return wait;
        yield return Wait.Until(static () => PersistentReferenceHolder.Instance != null);

        MainMenuStartupGate.BeginWait();
        foreach (var wait in LoadScene(firstSceneName, add: false, from: 0.45f, to: 0.9f)) yield return wait;
        // There is no time limit: the loading screen stays until the gate reports ready.
        yield return Wait.Until(static () => MainMenuStartupGate.IsReady);

        LoadingScreenSingleton.Instance!.Complete();
        LocalSaveMaintenance.TellOfLoss();
        Object.Destroy();
    }

    /// <summary>If a scene fails to load, the start is aborted, because the game needs all of them.</summary>
    IEnumerable<Wait> LoadScene(string sceneName, bool add, float from, float to)
    {
        var load = SceneLoader.Load(sceneName, add);
        while (!load.IsDone)
        {
            // Maps the progress of this load to its share of the bar. Halfway to ReadyToActivate,
            // the second scene shows 0.2 + 0.5 * 0.25 = 0.325.
            LoadingScreenSingleton.Instance!.SetProgress(Maths.Lerp(from, to, load.Progress / SceneLoad.ReadyToActivate));
            yield return Wait.NextFrame;
        }
        LoadingScreenSingleton.Instance!.SetProgress(to);
        // On success the enumeration ends here and StartGame goes on with its next step.
        if (load.Failure is not { } failure) yield break;
        LoadingScreenSingleton.Instance!.GiveUp();
        StartFailure.Show(failure);
        // Must be followed by a wait; if the method simply returned, StartGame would carry on
        // without the scene.
        Object.Destroy();
        yield return Wait.NextFrame; // the routine ends together with its object
    }
}
