/*
 * Loads the game's tables, puts what can be owned into one store and checks the cars. The field
 * initialisers read the part tables first; the constructor then sells the parts, resolves designs
 * and upgrades, adds the cars and builds the progress tables. Parts, cars and body kits go through
 * Sell, which sets id, category and scope on the item itself, so a catalogue and the store share
 * the same object. A mistake found on the way ends the construction with an exception.
 */
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Liveries;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Catalogues;

/// <summary>Every catalogue, read from the tables in <c>content</c> and checked, so that mistakes are found at the start and not on the road.</summary>
public sealed class GameContent
{
    public readonly CarRegistry Cars = new();
    public readonly UpgradeDatabase Upgrades;
    public readonly StoreItemDatabase StoreItems = new();
    public RewardConfig Rewards { get; init; } = Table.Read<RewardConfig>(RewardConfig.File);
    public readonly CrateDatabase Crates = Table.Read<CrateDatabase>(CrateDatabase.File);
    public readonly RimDatabase Rims = Table.Read<RimDatabase>("parts/rims.json");
    public readonly BrakeDatabase Brakes = Table.Read<BrakeDatabase>("parts/brakes.json");
    public readonly SpoilerDatabase Spoilers = Table.Read<SpoilerDatabase>("parts/spoilers.json");
    public readonly CarPartsDatabase CarParts = Table.Read<CarPartsDatabase>("parts/fittings.json");
    public readonly CarLightsDatabase CarLights = Table.Read<CarLightsDatabase>("parts/lights.json");
    public readonly FlagsDatabase Flags = Table.Read<FlagsDatabase>("parts/flags.json");
    public readonly PaintFinishDatabase PaintFinishes = Table.Read<PaintFinishDatabase>("parts/finishes.json");
    public readonly PaintTextureDatabase PaintTextures = Table.Read<PaintTextureDatabase>("parts/textures.json");
    public readonly VinylDatabase Vinyls = Table.Read<VinylDatabase>("parts/vinyls.json");
    public readonly List<SavedVinylGroup> Designs; // whole liveries that come with the game
    public readonly PlateTemplateDatabase PlateTemplates = Table.Read<PlateTemplateDatabase>("parts/plates.json");
    public readonly ProfilePictureDatabase ProfilePictures = ProfilePictureDatabase.Create();

    public readonly ProgressTables Progress;

    const float DiscInRim = 25.4f * 0.78f; // mm of a disc for each inch of its rim

    readonly BodyKitTable bodyKits = Table.Read<BodyKitTable>(BodyKitTable.File);
    readonly HashSet<string> soldIds = new(StringComparer.Ordinal);

    /// <summary>Throws a <see cref="TableException"/> at the first mistake.</summary>
    public GameContent()
    {
        SellParts();
        Designs = [.. Table.Read<VinylDesignDatabase>("parts/designs.json").designs.Select(design => design.ToGroup(Vinyls))];
        // The reader gets this object half built: the parts are sold, but the list of cars is
        // still empty and Progress is null.
        Upgrades = UpgradeTable.Read(this);
        foreach (string file in Table.FilesIn("cars")) AddCar(file);
        // Positions in the registry thus run from the cheapest car to the dearest, with no
        // promised order between equal prices. The store items exist here, as Sell throws for a
        // car without one.
        Cars.cars.Sort(static (a, b) => a!.store!.price.CompareTo(b!.store!.price));
        // Parts are sold before the cars are read, so the cars they name can be looked up only
        // now.
        foreach (var item in StoreItems.items)
            if (item is { onlyForCar.Length: > 0 } && !Cars.cars.Exists(car => car!.carId == item.onlyForCar))
                throw new TableException("parts", $"{item.id} is for a car that does not exist");
        Progress = new(StoreItems);
    }

    void SellParts()
    {
        foreach (var rim in Rims.Rims!) Sell("parts/rims.json", rim!.store, StoreCategory.Rim, rim.netId, icon: rim.rimPrefab);
        foreach (var disc in Brakes.brakeDiscs) Sell("parts/brakes.json", disc!.store, StoreCategory.BrakeDisc, disc.netId, icon: disc.discPrefab);
        foreach (var caliper in Brakes.brakeCalipers)
            Sell("parts/brakes.json", caliper!.store, StoreCategory.BrakeCaliper, caliper.netId, icon: caliper.caliperPrefab);
        // The position is the id: the entry at 2 becomes "Spoiler/2". A new spoiler belongs at the
        // end, or the saved ids behind it would mean other spoilers.
        for (int i = 0; i < Spoilers.customSpoilers.Count; i++)
            Sell("parts/spoilers.json", Spoilers.customSpoilers[i]!.store, StoreCategory.Spoiler, i, icon: Spoilers.customSpoilers[i]!.prefab);
        foreach (var finish in PaintFinishes.finishes)
            Sell("parts/finishes.json", finish, StoreCategory.PaintFinish, finish.materialType,
                finish.price > 0 ? OwnershipModel.ReusablePart : OwnershipModel.StockDefault);
        foreach (var texture in PaintTextures.textures) SellTexture(texture);
        foreach (var vinyl in Vinyls.vinyls)
            Sell("parts/vinyls.json", vinyl.store, StoreCategory.Vinyl, vinyl.netId, vinyl.isText ? OwnershipModel.StockDefault : OwnershipModel.Consumable);
        foreach (var flag in Flags.flags) Sell("parts/flags.json", flag!.store, StoreCategory.Flag, flag.netId, icon: "flags/" + flag.flagTexture);

        for (var type = CarPartType.Exhaust; type <= CarPartType.HeadHood; type++)
            foreach (var part in CarParts.GetPartsByType(type))
            {
                part!.partType = type;
                // The kind is part of the number, as in "CarPart/Exhaust3", so two kinds of
                // fittings may use the same netId.
                Sell("parts/fittings.json", part.store, StoreCategory.CarPart, $"{type}{part.netId}", icon: part.partPrefab);
            }
        for (var type = CarLightType.StrobeLight; type <= CarLightType.Neon; type++)
            foreach (var light in CarLights.GetLightsByType(type))
            {
                light!.lightType = type;
                Sell("parts/lights.json", light.store, CategoryOf(type), light.netId, icon: light.lightPrefab);
            }
    }

    /// <summary>Paints refer to a texture by its own short id, not by the id of the store.</summary>
    void SellTexture(PaintTextureItem texture)
    {
        // Sell writes the store's id into the item, so "rust" would become "PaintTexture/rust".
        // The short id is kept here and put back afterwards.
        string id = texture.id;
        if (id.Length is 0 or > 8) throw new TableException("parts/textures.json", $"the id \"{id}\" must have 1 to 8 characters");
        Sell("parts/textures.json", texture, StoreCategory.PaintTexture, id, icon: texture.textureReference);
        texture.id = id;
    }

    /// <summary>Parts for the outside of a car can also be found in crates; those without a price only there.</summary>
    static bool IsFoundInCrates(StoreCategory category) => category is StoreCategory.Rim or StoreCategory.BrakeDisc or StoreCategory.BrakeCaliper
        or StoreCategory.Spoiler or StoreCategory.CarPart or StoreCategory.StrobeLight or StoreCategory.Lightbar or StoreCategory.Neon or StoreCategory.Flag;

    /// <summary>
    /// A new kind of light would fall to the last case and be sold as neon, so it needs a line of
    /// its own here.
    /// </summary>
    static StoreCategory CategoryOf(CarLightType type) => type switch
    {
        CarLightType.StrobeLight => StoreCategory.StrobeLight,
        CarLightType.Lightbar => StoreCategory.Lightbar,
        _ => StoreCategory.Neon,
    };

    /// <summary>
    /// The steps build on each other: the id comes from the file's name, selling proves that there
    /// is a store item, the body kits take their price and tier from that item, and the check comes
    /// last, when the values are filled in. Only a car that passes enters the registry.
    /// </summary>
    void AddCar(string file)
    {
        var car = Table.Read<CarScriptableData>(file);
        car.carId = Path.GetFileNameWithoutExtension(file);
        // Replaces what the table says: a 19-inch rim gives 19 × 19.812 = 376.4, rounded to 376
        // mm.
        car.brakeDiscDiameter = MathF.Round(car.tireDiameter * DiscInRim);
        var wheel = new WheelConfig(car.rimId, car.tireWidth, car.tireAspectRatio, car.tireDiameter);
        car.wheelRadius = CarDriveReady.GetDriveReadyRadiusOrDefault(wheel, 0);
        // Sell demands a displayName, so it is set first; a missing store item is left for Sell to
        // report.
        if (car.store is not null) car.store.displayName = car.carName;
        Sell(file, car.store, StoreCategory.Car, car.carId, OwnershipModel.Car);
        car.bodyKitDatabase = bodyKits.Dress(car, this);
        AddUsualPaints(car);
        if (CarChecks.FindMistake(car, this) is { } mistake) throw new TableException(file, mistake);
        Cars.cars.Add(car);
    }

    /// <summary>The tables list the paints of body, rims, calipers and leather; the others are the same on all cars.</summary>
    static void AddUsualPaints(CarScriptableData car)
    {
        // Four paints become seven; a list of any other length stays as it is. A paint's position
        // decides its group, so the additions below must keep their order.
        if (car.paints is not { Count: 4 } paints) return;
        paints.Add(new(new(40, 44, 46, 150), MaterialType.Gloss, BaseMaterialType.Window));
        paints.Add(new(new("#4E4F52"), MaterialType.Gloss, BaseMaterialType.CustomizableMaterial)); // panels
        paints.Add(paints[1]); // rear rims
    }

    /// <summary>Adds an item to the store. Its id, made of category and number, is saved in inventories and must stay the same.</summary>
    /// <param name="icon">the address of the model or picture that shows it</param>
    internal void Sell(string file, StoreItem? item, StoreCategory category, object number, OwnershipModel ownership = OwnershipModel.ReusablePart,
        string? icon = null)
    {
        // Rim 3 becomes "Rim/3". The category's name is part of the id, so renaming an enum value
        // would change saved ids too.
        string id = $"{category}/{number}";
        if (item is not { displayName.Length: > 0 }) throw new TableException(file, $"{id} has no store item with a displayName");
        if (!soldIds.Add(id)) throw new TableException(file, $"{id} is there twice");
        (item.id, item.category, item.scope) = (id, category, item.onlyForCar.Length > 0 ? StoreScope.CarSpecific : StoreScope.Global);
        if (item.ownership != OwnershipModel.Licensed) item.ownership = ownership; // a table may mark looks as licensed, which cost a fee each time
        // A picture named in the table wins over the address that the caller passes.
        item.icon ??= icon;
        // Only the default is replaced, so a table can keep a rim out of this rule by naming
        // another way to get it.
        if (item.acquisition == StoreAcquisition.Default && IsFoundInCrates(category)) item.acquisition = StoreAcquisition.Crate;
        StoreItems.items.Add(item);
    }
}
