using SkiaSharp;

namespace Kestrava.Game.Catalogues;

/// <summary>What is painted on a helmet.</summary>
public enum HelmetDesign { Stripe, TwinStripes, Band, Half, Sash, Star, Flash, Dots, Chequers, Plain }

/// <summary>A profile picture: a helmet in colours of its own.</summary>
public sealed record ProfilePicture(string Name, SKColor Shell, SKColor Paint, SKColor Ground, HelmetDesign Design);

/// <summary>All profile pictures. Their ids are their places in the list; an id that this build does not have falls back to another picture.</summary>
public sealed class ProfilePictureDatabase
{
    public int defaultId;
    public List<ProfilePicture?> sprites = [];

    static readonly (string Name, uint Shell, uint Paint, uint Ground)[] liveries =
    [
        ("Azure", 0xFF5BB8FF, 0xFFF2F4F8, 0xFF164A78), ("Coral", 0xFFF0546A, 0xFFFFD9C2, 0xFF5A1F43), ("Lime", 0xFFB8E34B, 0xFF20242F, 0xFF3E5A1C),
        ("Night", 0xFF20242F, 0xFF8F7BFF, 0xFF2B5CE9), ("Amber", 0xFFFFB02E, 0xFF23407F, 0xFF8A5A2B), ("Violet", 0xFF8F7BFF, 0xFFB8E34B, 0xFF33267A),
        ("Pearl", 0xFFF2F4F8, 0xFFF0546A, 0xFF23407F), ("Jade", 0xFF33C6A4, 0xFFF2F4F8, 0xFF0E5A55), ("Copper", 0xFFC9733F, 0xFF20242F, 0xFF4A2A1C),
        ("Slate", 0xFF6F7B94, 0xFFFFB02E, 0xFF2A3147),
    ];

    public int DefaultId => defaultId;
    public IReadOnlyList<ProfilePicture?> Sprites => sprites;

    /// <summary>Each livery with each design; neighbours differ in both.</summary>
    public static ProfilePictureDatabase Create()
    {
        var designs = Enum.GetValues<HelmetDesign>();
        var database = new ProfilePictureDatabase();
        for (int id = 0; id < liveries.Length * designs.Length; id++)
        {
            var (name, shell, paint, ground) = liveries[id % liveries.Length];
            var design = designs[(id + id / liveries.Length) % designs.Length];
            database.sprites.Add(new($"{name} {design}", new(shell), new(paint), new(ground), design));
        }
        return database;
    }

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
