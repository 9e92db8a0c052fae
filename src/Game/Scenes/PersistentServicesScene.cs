/*
 * Sets up the services that outlive the scene they are built in. Prepare does slow work on worker
 * threads: it creates the game content and runs the save code once. Build then adds one object for
 * each service through Keep, hands the content to those that need it, and registers the templates
 * from which cars, characters and race sessions are spawned. Prepare must have finished before
 * Build starts, because they share the content field.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Adverts;
using Kestrava.Game.Backend;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Economy.Packs;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface;
using Kestrava.Game.Progression;
using Kestrava.Game.Roadside.Challenge;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Settings;
using Kestrava.Game.Social;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Clans;
using Kestrava.Game.Social.Friends;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Scenes;

/// <summary>Services that the whole game relies on and that have no screen: the player's account, the catalogues, the input.</summary>
public static class PersistentServicesScene
{
    public const string Name = "PersistentServices";

    /// <summary>
    /// Written on a worker thread by Prepare and read by Build; it is null until that task is done.
    /// </summary>
    static GameContent content = null!;

    /// <summary>
    /// Both jobs run side by side and share no data, so the wait lasts only as long as the slower
    /// one. An exception in either reaches whoever awaits the task.
    /// </summary>
    public static Task Prepare() => Task.WhenAll(Worker.Run(() => content = new()), Worker.Run(PractiseSaving));

    /// <summary>The first save of a run is slow; without this it would be noticed on the road.</summary>
    static void PractiseSaving()
    {
        // The results are dropped; what counts is that each type has gone through the serializer
        // once.
        LocalSaveJsonSerializer.Serialize(new UserDetails());
        LocalSaveJsonSerializer.Serialize(new ProgressionSaveData());
        LocalSaveJsonSerializer.Serialize(new GameSettingsData());
        // An empty wrapper makes the whole round trip, so that reading is practised as well as
        // writing. Its text then serves as input for the encryption, whose result is dropped too.
        string car = CarJsonHandler.SerializeWrapper(new());
        CarJsonHandler.DeserializeWrapper(car);
        LocalSaveCrypto.EncryptUtf8Json(car, "", new byte[InstallKeyStore.InstallKeyBytes]);
    }

    public static void Build()
    {
        // Storage is claimed and the saves are made readable before the first service is added.
        Storage.Claim();
        LocalSaveMaintenance.EnsureReadable();
        Keep<APIManager>("Account");
        Keep<NetworkConnectionManager>("Sessions");
        Keep<LanguageRegionManager>("Regions and languages");
        Keep<AdsManager>("Adverts");
        Keep<CarRegistryHolder>("Car models", holder => holder.carRegistry = content.Cars);
        Keep<ProgressionManager>("Progress", manager => manager.database = content.Progress.Tasks);
        Keep<DailyTasksManager>("Tasks of the day", manager => manager.enableQuickTasks = true);
        Keep<DailyRewardsManager>("Daily rewards", manager => manager.database = content.Progress.Daily);
        Keep<WatchRewardsManager>("Rewards for adverts", manager => manager.database = content.Progress.Watch);
        Keep<IapManager>("Shop");
        Keep<FriendManager>("Friends");
        Keep<ClanManager>("Clans");
        Keep<ChatService>("Chat");
        Keep<NotificationManager>("News");
        Keep<RoomFlashReporter>("Challenge reporter");
        Keep<CharacterRegistryHolder>("People", holder => holder.characterRegistry = CharacterContent.Register());
        Keep<GlobalReferencesInstaller>("Catalogues", installer => installer.content = content);
        Keep<LanguageManager>("Language");
        Keep<InputManager>("Driver's hands");
        // Takes the same catalogue as the holder above, so both know the same cars.
        CarTemplate.Register(content.Cars);
        GraphicsSettingsRuntime.ApplySavedSettings();
        CharacterTemplate.Register();
        RoomRunner.AddTemplate(RaceSessionInstance.Template, RaceSessionInstance.Build);
    }

    /// <summary>Keeps a service when the menu replaces this scene.</summary>
    static void Keep<T>(string name, Action<T>? prepare = null) where T : Component, new()
    {
        var service = new SceneObject(name);
        // The callback fills in the service's fields as part of adding it; services without any
        // pass null.
        service.Add(prepare);
        SceneLoader.KeepAlive(service);
    }
}
