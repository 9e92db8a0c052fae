namespace Kestrava.Game.Liveries;

/// <summary>The livery editor's side of the scene.</summary>
public static class VinylSceneController
{
    /// <summary>Null until the editor's catalogues are loaded.</summary>
    public static PlateTemplateDatabase? PlateTemplates { get; set; }
}
