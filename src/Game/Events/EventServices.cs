/*
 * Sets up what events need at run time: a networked object that tracks races, and one "Events"
 * object that carries the registry, the managers of the modes and the controllers of the screens.
 * The managers come first, then the controllers, each of which receives its panels and the HUD's
 * time and score displays as it is added. Finally the entrance cards are made known to the HUD,
 * chat and emoji picker. Nothing checks for an earlier run, so a second call would create a second
 * set.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Emoji;

namespace Kestrava.Game.Events;

/// <summary>Creates the managers and screens of events, which are the same on every map.</summary>
public static class EventServices
{
    /// <summary>
    /// Canvas orders: the two entrance cards use 12, the lobby, results and ladder 15.
    /// </summary>
    const int OverInstruments = 12, OverEntrances = 15;

    /// <param name="road">the HUD, on which time and points appear</param>
    public static void Add(CanvasElementsManager road)
    {
        var races = new SceneObject("Races of the room");
        races.Add<NetworkedObject>().SceneKey = RaceSessionTracker.SceneKey;
        races.Add<RaceSessionTracker>();
        var events = new SceneObject("Events"); // in this order: each listens to the one before
        events.Add<EventSceneRegistry>();
        events.Add<EventStateController>();
        events.Add<TimeTrialEventManager>();
        events.Add<DriftChallengeEventManager>();
        events.Add<OnlineSpeedRaceEventManager>();
        events.Add<OnlineDragRaceEventManager>();
        events.Add<OnlineDriftRaceEventManager>();
        AddScreens(events, road);
    }

    static void AddScreens(SceneObject events, CanvasElementsManager road)
    {
        AddRaceScreens(events, road.eventInfoHud, road.eventScoreHud);
        AddOfflineScreens(events, road.eventInfoHud, road.eventScoreHud);
        // Reads both controllers back from the object, so the two calls above must come first and
        // must have set entranceView.
        SceneObject[] cards = [events.Get<OnlineEventUIController>()!.entranceView.Object, events.Get<OfflineEventUIController>()!.entranceView.Object];
        road.entranceCards = cards;
        // Appends to the list, so that what the HUD already hides for the drone stays in it.
        road.gameObjectsToHideForDroneUI = [.. road.gameObjectsToHideForDroneUI, .. cards];
        if (road.Object.FindInChildren<ChatUIController>() is ChatUIController chat)
            chat.hideOnChatRestore.AddRange(cards); // while the player writes, Enter must not pay for a race
        if (road.genericUI is SceneObject company && company.FindInChildren<EmojiPickerUI>() is EmojiPickerUI emoji) emoji.cards = cards;
        // Signs on the map wait for an instance of this controller and of the registry before they
        // show a level.
        events.Add<OfflineLevelSelectController>(ladder => ladder.view = NewPanel<OfflineLevelSelectView>(OverEntrances, takesKeys: true));
    }

    internal static void AddRaceScreens(SceneObject events, EventInfoHud? time, EventScoreHud? points) => events.Add<OnlineEventUIController>(screens =>
    {
        (screens.infoHud, screens.scoreHud) = (time, points);
        // Takes no keys, because one may drive on past an open card.
        screens.entranceView = NewPanel<OnlineEventEntranceView>(OverInstruments, takesKeys: false);
        screens.lobbyView = NewPanel<OnlineEventLobbyView>(OverEntrances, takesKeys: true);
        screens.resultView = NewPanel<OnlineEventResultView>(OverEntrances, takesKeys: true, isOpen: true);
    });

    internal static void AddOfflineScreens(SceneObject events, EventInfoHud? time, EventScoreHud? points) => events.Add<OfflineEventUIController>(screens =>
    {
        (screens.infoHud, screens.scoreHud) = (time, points);
        screens.entranceView = NewPanel<OfflineEventEntranceView>(OverInstruments, takesKeys: false);
        screens.completionView = NewPanel<OfflineEventCompletionView>(OverEntrances, takesKeys: true, isOpen: true);
        screens.failureView = NewPanel<OfflineEventFailureView>(OverEntrances, takesKeys: true, isOpen: true);
    });

    /// <param name="isOpen">notifications beside the panel can still be answered</param>
    static T NewPanel<T>(int order, bool takesKeys, bool isOpen = false) where T : EventUIPanel, new()
    {
        var canvas = Canvas.New(typeof(T).Name, order);
        var root = canvas.Area.Child("Panel").Fill();
        // Without takesKeys there is no FocusPanel, and isOpen has no effect.
        if (takesKeys) root.Object.Add<FocusPanel>(panel => panel.IsOpen = isOpen);
        return canvas.Object.Add<T>(panel => panel.root = root.Object);
    }
}
