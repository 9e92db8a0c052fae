/*
 * Works out, in its constructor, all that the garage shows of one car, from the car's values and
 * its catalogue model. The results are a snapshot: changing CarValues later does not change the
 * score, tiers or figures, so a new object is needed then.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using SkiaSharp;

namespace Kestrava.Game.CarValues;

/// <summary>What the garage shows of one car.</summary>
public sealed class GarageCarUIData
{
    public string OwnedCarKey { get; } // empty for a model of the catalogue
    public string CarId { get; }
    public string CarName { get; }
    public int Score { get; }
    public int DriveType { get; }
    public Vector4 Image { get; } // the colour of the body
    public CarValuesData CarValues { get; }
    public string Tier { get; }
    public SKColor TierColor { get; }
    public int TopSpeed { get; } // km/h
    public int HP { get; }
    public string? CarSprite { get; } // address of the photo
    public int InitialTier { get; }
    public int UpgradedTier { get; }

    public GarageCarUIData(CarValuesData carValues, string carId, string carName, string ownedCarKey)
    {
        CarValues = carValues;
        CarId = carId;
        CarName = carName;
        OwnedCarKey = ownedCarKey;
        // The order matters from here on: UpgradedTier needs this score, and Tier and TierColor
        // need UpgradedTier.
        Score = GarageCarDataUtility.CalculateScore(carValues);
        DriveType = CalculateDriveType(carValues);
        var (topSpeed, hp, _) = CarCalculationUtility.CalculateFigures(carValues);
        TopSpeed = Maths.RoundToInt(topSpeed);
        HP = Maths.RoundToInt(hp);
        // If no model is found there is no photo, and a null model gives 0 for both tiers below.
        if (CarRegistryHolder.TryGetCarById(carId, out var model)) CarSprite = References.CarPhotoDatabase?.GetPhoto(model);
        InitialTier = GarageCarDataUtility.GetInitialTier(model);
        UpgradedTier = GarageCarDataUtility.CalculateUpgradedTier(model, Score);
        // The first paint is that of the body. A car without saved paints is shown in white.
        Image = carValues.visual?.paints?.FirstOrDefault()?.ToColor() ?? Vector4.One;
        Tier = ((StoreTier)UpgradedTier).ToString();
        TierColor = StoreTierColorUtility.GetColor(UpgradedTier);
    }

    public static int CalculateDriveType(CarValuesData values) => values.driveTrain;
    public static string CalculateLevel(CarValuesData values) => "A1";
}
