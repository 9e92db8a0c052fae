using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Characters;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Social.Room;

/// <summary>Gives everybody else in the room, and the cars that they left somewhere, a name that one sees, unless the player wants none.</summary>
public sealed class NameTags : Component
{
    protected override void Enabled()
    {
        CharacterManager.UserIdRegistered += HandleArrival;
        GeneralSettingsRuntime.SettingsChanged += HandleSettings;
        ShowAll();
    }

    protected override void Disabled()
    {
        CharacterManager.UserIdRegistered -= HandleArrival;
        GeneralSettingsRuntime.SettingsChanged -= HandleSettings;
        Hide();
    }

    void HandleSettings(GeneralSettingsRuntime.SettingsChange change)
    {
        if (!change.PlayerTagsChanged) return;
        Hide();
        ShowAll();
    }

    static void HandleArrival(PlayerRef player, string userId) => Show(player);

    static void ShowAll()
    {
        foreach (var player in RoomRunner.Players) Show(player);
    }

    static void Show(PlayerRef player)
    {
        if (player == RoomRunner.LocalPlayer || !GeneralSettingsRuntime.GetIsShowPlayerTags()) return;
        var character = CharacterManager.FindByPlayerRef(player);
        if (character == null) return;
        Hide(character);
        TagController.New(character);
        TagController.New(character, marksParkedCar: true);
    }

    /// <param name="whose">null: everybody's</param>
    static void Hide(CharacterManager? whose = null)
    {
        var tags = new List<TagController>();
        SceneLoader.FindAll(tags);
        foreach (var tag in tags)
            if (whose == null || tag.character == whose) tag.Object.Destroy();
    }
}
