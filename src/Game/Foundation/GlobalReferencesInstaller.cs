using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Liveries;

namespace Kestrava.Game.Foundation;

/// <summary>Puts the catalogues where everybody finds them. The first one in a run does it for good.</summary>
public sealed class GlobalReferencesInstaller : Component
{
    static GlobalReferencesInstaller() => Statics.ResetWith(() => _hasInitialized = false);

    static bool _hasInitialized;

    [Needed] public GameContent content = null!;

    protected override void Created()
    {
        if (_hasInitialized) return;
        _hasInitialized = true;
        References.UpgradeDatabase = content.Upgrades;
        References.StoreItemDatabase = content.StoreItems;
        References.RewardConfig = content.Rewards;
        References.CrateDatabase = content.Crates;
        References.CarPartsDatabase = content.CarParts;
        References.FlagsDatabase = content.Flags;
        References.BrakeDatabase = content.Brakes;
        References.RimDatabase = content.Rims;
        References.CarLightsDatabase = content.CarLights;
        References.SpoilerDatabase = content.Spoilers;
        References.PaintFinishDatabase = content.PaintFinishes;
        References.PaintTextureDatabase = content.PaintTextures;
        References.ProfilePictureDatabase = ProfilePictureDatabase.Create();
        VinylSceneController.PlateTemplates = content.PlateTemplates;
        VinylSceneController.Vinyls = content.Vinyls;
        SavedVinylGroupManager.Designs = content.Designs;
    }
}
