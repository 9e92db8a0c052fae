namespace Kestrava.Game.Catalogues;

/// <summary>A picture that a player can go by.</summary>
public sealed record ProfilePicture(string Name);

/// <summary>All profile pictures. Their ids are their places in the list; an id that this build does not have falls back to another picture.</summary>
public sealed class ProfilePictureDatabase
{
    public int defaultId;
    public List<ProfilePicture?> sprites = [];

    public int DefaultId => defaultId;
    public IReadOnlyList<ProfilePicture?> Sprites => sprites;

    public bool TryGetById(int id, out ProfilePicture? sprite)
    {
        sprite = Has(id) ? sprites[id] : null;
        return Has(id);
    }

    public int ResolveInitialSelection(int requestedId) => Has(requestedId) ? requestedId : Has(defaultId) ? defaultId : 0;

    public ProfilePicture? GetSpriteOrDefault(int id)
    {
        if (Has(id) && sprites[id] is { } wanted) return wanted;
        return Has(defaultId) ? sprites[defaultId] : sprites.Find(static picture => picture is not null);
    }

    bool Has(int id) => (uint)id < (uint)sprites.Count;
}
