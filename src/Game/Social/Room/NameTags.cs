/*
 * Keeps two tags for each tagged character, one for the character and one for the parked car. Tags
 * are created when the component is enabled, when a character registers its user id and when the
 * tag setting changes. LateFrame drops tags whose character is gone and then positions the rest.
 */
using System.Runtime.InteropServices;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Social.Room;

/// <summary>Shows name tags over the other players in the room and over their parked cars, unless switched off in the settings.</summary>
public sealed class NameTags : Component
{
    readonly List<TagController> tags = [];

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
        // Show asks for the setting itself, so after a switch to off this only removes the tags.
        Hide();
        ShowAll();
    }

    protected override void LateFrame()
    {
        // Runs backwards because Remove shifts the later entries down.
        for (int i = tags.Count - 1; i >= 0; i--)
            if (tags[i].character == null) Remove(i);
        var camera = Camera.Main;
        foreach (var tag in tags) tag.Follow(camera);
        tags.Sort(TagController.Compare);
        // The span looks straight into the list's storage, so nothing may add or remove tags until
        // the loop is done.
        var all = CollectionsMarshal.AsSpan(tags);
        // Each tag receives those sorted before it: with three tags, the calls get none, one and
        // two.
        for (int i = 0; i < all.Length; i++) all[i].Hang(all[..i]);
    }

    void HandleArrival(PlayerRef player, string userId) => Show(player);

    void ShowAll()
    {
        foreach (var player in RoomRunner.Players) Show(player);
    }

    void Show(PlayerRef player)
    {
        if (player == RoomRunner.LocalPlayer || !GeneralSettingsRuntime.GetIsShowPlayerTags()) return;
        var character = CharacterManager.FindByPlayerRef(player);
        if (character == null) return;
        // A character can arrive here through both ShowAll and HandleArrival; removing its old
        // tags first prevents duplicates.
        Hide(character);
        tags.Add(TagController.New(character));
        tags.Add(TagController.New(character, marksParkedCar: true));
    }

    /// <param name="whose">null: everybody's</param>
    void Hide(CharacterManager? whose = null)
    {
        for (int i = tags.Count - 1; i >= 0; i--)
            if (whose == null || tags[i].character == whose) Remove(i);
    }

    void Remove(int index)
    {
        tags[index].Object.Destroy();
        tags.RemoveAt(index);
    }
}
