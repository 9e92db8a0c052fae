/*
 * Displays one character at a time from a list of functions that build them. Started restores the
 * saved index and connects the buttons. Browsing wraps around and goes through Show, which
 * replaces the displayed object. Only ConfirmSelection stores the index.
 */
using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Spare;

/// <summary>Shows the available characters one at a time, and saves which one the player has chosen.</summary>
[OnlyOne]
public sealed class MenuCharacterSelector : Component
{
    /// <summary>
    /// The saved value is a position in characterPrefabs, so reordering that list changes which
    /// character an existing save means.
    /// </summary>
    const string Choice = "CharacterPrefabID";

    public List<Func<SceneObject>?> characterPrefabs = [];
    [Needed] public Transform characterDisplayParent = null!;
    public Button? nextCharacterButton, prevCharacterButton, selectButton;
    public Text? characterNameText;

    public static MenuCharacterSelector? Instance => Only<MenuCharacterSelector>.Living;
    public SceneObject? currentCharacterInstance { get; private set; }
    public int currentCharacterIndex { get; private set; }

    protected override void Started()
    {
        // The buttons stay unconnected here, because browsing an empty list would take a remainder
        // by zero.
        if (characterPrefabs.Count == 0)
        {
            GameLog.Error("Character prefabs list is not set or empty!");
            foreach (var button in (ReadOnlySpan<Button?>)[nextCharacterButton, prevCharacterButton, selectButton])
                if (button != null) button.IsInteractable = false;
            return;
        }
        int saved = Preferences.GetInt(Choice, 0);
        // The cast turns a negative index into a huge one, so one comparison rules out both ends;
        // a saved −1 or a position past the end shows character 0.
        Show((uint)saved < characterPrefabs.Count ? saved : 0);
        if (nextCharacterButton != null) nextCharacterButton.Clicked += NextCharacter;
        if (prevCharacterButton != null) prevCharacterButton.Clicked += PreviousCharacter;
        if (selectButton != null) selectButton.Clicked += ConfirmSelection;
    }

    public void NextCharacter() => Show((currentCharacterIndex + 1) % characterPrefabs.Count);
    /// <summary>
    /// Adding the count first avoids a negative remainder: from 0 of 4, (0 + 4 − 1) % 4 gives 3.
    /// </summary>
    public void PreviousCharacter() => Show((currentCharacterIndex + characterPrefabs.Count - 1) % characterPrefabs.Count);

    public void ConfirmSelection()
    {
        Preferences.SetInt(Choice, currentCharacterIndex);
        Preferences.Flush();
        GameLog.Info($"Character {currentCharacterIndex} selected.");
    }

    void Show(int index)
    {
        currentCharacterIndex = index;
        SpawnCharacterForDisplay(index);
        if (characterNameText != null && currentCharacterInstance != null) characterNameText.Content = currentCharacterInstance.Name;
    }

    void SpawnCharacterForDisplay(int index)
    {
        if (currentCharacterInstance != null) currentCharacterInstance.Destroy();
        // Cleared so that a null entry leaves no reference to the destroyed object. The index has
        // already moved, so the player can browse on past such an entry.
        currentCharacterInstance = null;
        if (characterPrefabs[index] is not { } build)
        {
            GameLog.Error($"Character prefab at index {index} is null.");
            return;
        }
        currentCharacterInstance = Templates.Build(build);
        currentCharacterInstance.SetParent(characterDisplayParent.Object);
        // The pose is relative to the parent, so it is set after SetParent.
        currentCharacterInstance.Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
    }
}
