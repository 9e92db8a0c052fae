using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using SkiaSharp;

namespace Kestrava.Game.Liveries;

/// <summary>A decal of the catalogue: a shape, or text that the player writes.</summary>
public sealed class VinylInfo
{
    public int netId;
    public string shape = ""; // see VinylShape
    public bool isText;
    public StoreItem? store;
    public float defaultScale = 0.4f; // metres on the car; for text, the height of capitals
    public NetworkColor defaultColor = NetworkColor.White;

    SKPath? path;
    public SKPath Path => path ??= VinylShape.Read(shape);
}

/// <summary>The decals in their shop order.</summary>
public sealed class VinylDatabase
{
    public List<VinylInfo> vinyls = [];

    public VinylInfo? GetVinylByNetId(int id) => vinyls.Find(vinyl => vinyl.netId == id);
    public List<VinylInfo> GetAllVinyls() => [.. vinyls];
    public VinylInfo? GetFirstTextVinyl() => vinyls.Find(static vinyl => vinyl.isText);
}
