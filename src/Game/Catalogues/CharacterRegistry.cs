/*
 * Keeps the characters and finds them by position or id; the holder offers the same through static
 * methods. The id dictionary is built at the first TryGetCharacterById and stays until
 * RebuildLookups, so later changes to the list need a call of it. Without a living holder or its
 * registry, the static methods answer with an empty list, 0, null, −1 or false.
 */
using System.Diagnostics.CodeAnalysis;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Catalogues;

/// <summary>Every character that a player can choose.</summary>
public sealed class CharacterRegistry
{
    public List<CharacterModelData?> characters = [];
    Dictionary<int, CharacterModelData>? byId;

    public int Count => characters.Count;
    public IReadOnlyList<CharacterModelData?> Characters => characters;

    public CharacterModelData? GetCharacterData(int index) => (uint)index < (uint)characters.Count ? characters[index] : null;
    /// <summary>
    /// An empty entry compares as null and matches no id. Unlike TryGetCharacterById, this can also
    /// find ids of 0 and below.
    /// </summary>
    public int FindCharacterIndexById(int characterId) => characters.FindIndex(character => character?.characterId == characterId);

    public bool TryGetCharacterById(int characterId, [NotNullWhen(true)] out CharacterModelData? modelData)
    {
        if (byId is null) RebuildLookups();
        return byId!.TryGetValue(characterId, out modelData);
    }

    public void RebuildLookups()
    {
        byId = [];
        // Only ids from 1 on get in, and of two equal ids the first stays.
        foreach (var character in characters)
            if (character is { characterId: > 0 }) byId.TryAdd(character.characterId, character);
    }
}

/// <summary>Gives access to the list of all characters, as long as this component is in a scene.</summary>
[OnlyOne(Second.Rests)]
public sealed class CharacterRegistryHolder : Component
{
    public CharacterRegistry? characterRegistry;

    public static CharacterRegistryHolder? Instance => Only<CharacterRegistryHolder>.Living;
    public static CharacterRegistry? Registry => Instance?.characterRegistry;

    /// <summary>
    /// A new list, so callers may sort or empty it without touching the registry; the characters in
    /// it are shared.
    /// </summary>
    public static List<CharacterModelData?> GetCharacterList() => [.. Registry?.Characters ?? []];
    public static int GetCharacterCount() => Registry?.Count ?? 0;
    public static CharacterModelData? GetCharacterData(int index) => Registry?.GetCharacterData(index);
    public static int FindCharacterIndexById(int characterId) => Registry?.FindCharacterIndexById(characterId) ?? -1;

    public static bool TryGetCharacterById(int characterId, [NotNullWhen(true)] out CharacterModelData? modelData)
    {
        modelData = null;
        return Registry?.TryGetCharacterById(characterId, out modelData) == true;
    }

    protected override void Created()
    {
        // This is only logged: the holder stays and answers as if there were no characters.
        if (characterRegistry is null) GameLog.Error("[CharacterRegistryHolder] CharacterRegistry reference is not assigned!");
    }
}
