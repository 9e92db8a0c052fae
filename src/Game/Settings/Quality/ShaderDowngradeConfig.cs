namespace Kestrava.Game.Settings.Quality;

/// <summary>The materials of a baked world that are simplified at the lowest shader level, as signatures of their looks.</summary>
public sealed class ShaderDowngradeConfig
{
    public string bakeSetName = "Default";
    public List<uint> signatures = [];

    public void Write(BinaryWriter file)
    {
        file.Write(bakeSetName);
        file.Write(signatures.Count);
        foreach (uint signature in signatures) file.Write(signature);
    }

    public static ShaderDowngradeConfig Read(BinaryReader file)
    {
        var config = new ShaderDowngradeConfig { bakeSetName = file.ReadString() };
        for (int left = file.ReadInt32(); left > 0; left--) config.signatures.Add(file.ReadUInt32());
        return config;
    }
}
