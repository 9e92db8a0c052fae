using Kestrava.Engine.Content;
using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Saves;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.Saves;

/// <summary>A player's data folder, and the game that starts and ends on it.</summary>
public abstract class SaveFolder : IDisposable
{
    protected readonly string Folder = Directory.CreateTempSubdirectory("kestrava").FullName;

    protected SaveFolder() => Start();

    /// <summary>A new start of the game, which knows only what is on the disk.</summary>
    protected void Start()
    {
        Storage.DataFolder = Folder;
        GameLoop.Begin();
    }

    /// <summary>A new start with the account, which loads the player's document. The volumes are read before it, for the first screen's music.</summary>
    protected void StartWithAccount()
    {
        Start();
        GameSettingsJsonHandler.GetData();
        new SceneObject("Account").Add<APIManager>();
    }

    protected string PathOf(string name) => Path.Combine(Folder, name);
    protected string[] BackupsOf(string path) => Directory.GetFiles(Path.GetDirectoryName(path)!, Path.GetFileName(path) + ".*.bak");

    protected static CarValuesData NewCar() => new() { iceSystem = new() { gearRatios = [3, 2, 1] } };

    /// <summary>Writes the save of a new car of a model and lists it as the player's.</summary>
    protected static string Mint(string model = "hatch")
    {
        string key = CarJsonHandler.BuildOwnedCarKey(model, CarJsonHandler.CreateInstanceId());
        Assert.True(CarJsonHandler.TryPatchDocument(key, document => document.carValues = NewCar(), createIfMissing: true));
        CarJsonHandler.RegisterOwnedCarKey(key, setSelected: true);
        return key;
    }

    public void Dispose()
    {
        GameLoop.Quit();
        Leave.AllScenes();
        Folders.Remove(Folder);
        GC.SuppressFinalize(this);
    }
}
