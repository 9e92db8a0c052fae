/*
 * Gives each service building the zones that react to cars. Add builds the look first, because the
 * hologram it returns is handed on to the Building, and then chooses by kind: a showroom gets
 * podiums and a place to sell, a garage nothing more, any other kind a station. Zones are entered
 * in the layout's lists. Positions are relative to the place, whose positive Z axis points out of
 * the door.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Garage.Showroom;
using Kestrava.Game.Roadside;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.World;

namespace Kestrava.Game.Garage.Buildings;

/// <summary>Sets up the island's service buildings, and what each of them does for a car that drives in. Each place faces out of the door.</summary>
public static class ServicePlaces
{
    const float BeforeDoor = 13; // metres from the middle
    static readonly Vector3 sale = new(7, 0, 16); // beside the entrance, so that players who only look or buy do not drive over it
    const float ShowroomReach = 60; // metres from which its cars are seen

    /// <summary>The cars on offer. Each has been customised, and is sold like that.</summary>
    static readonly (string Model, Action<VisualData> Touch)[] offers =
    [
        ("coupe", static look => { Paint(look, "#12335C", MaterialType.Pearl); look.frontWheel.rimId = look.rearWheel.rimId = 14; look.spoilerId = 5; }),
        ("roadster", static look => { Paint(look, "#E8E4D8", MaterialType.Satin); look.frontWheel.rimId = look.rearWheel.rimId = 1; }),
        ("suv", static look =>
        {
            Paint(look, "#3E4A34", MaterialType.Matte);
            look.frontWheel.rimId = look.rearWheel.rimId = 12;
            (look.lightbarId, look.towbarId) = (1, 0);
        }),
        ("muscle", static look =>
        {
            Paint(look, "#17181B", MaterialType.Gloss);
            look.frontWheel.rimId = look.rearWheel.rimId = 13;
            look.frontHoodId = 2;
            // The spread makes a separate list, so that adding a vinyl to this car does not add it
            // to the design. The content must be loaded by now and contain a design of this name.
            look.vinyls = [.. References.Content!.Designs.Find(static design => design.name == "Wild one")!.vinyls];
        }),
        ("electric", static _ => { }),
    ];

    /// <summary>
    /// Changes the first paint only, so the look must have one; further paints stay as the model
    /// has them.
    /// </summary>
    static void Paint(VisualData look, string color, MaterialType finish) => (look.paints![0]!.colorHex, look.paints[0]!.material) = (color, finish);

    /// <summary>
    /// An unknown model still gives an offer, but without a look, and the changes are skipped.
    /// </summary>
    static PodiumCarOffer Offer(string model, Action<VisualData> touch)
    {
        var look = CarRegistryHolder.TryGetCarById(model, out var car) ? car.ToCarValuesData().visual : null;
        if (look is not null) touch(look);
        return new() { modelCarId = model, visual = look };
    }

    public static void Add(MapLayoutData layout, PlacedName service, SceneObject place)
    {
        var hologram = ServiceLook.Add(service.Kind, service.Name, place);
        switch (service.Kind)
        {
            case "Showroom": AddShowroom(layout, place); break;
            case "Garage": break; // the player's own
            default: AddStation(layout, service.Kind, place, hologram); break;
        }
    }

    static void AddStation(MapLayoutData layout, string kind, SceneObject place, SceneObject? hologram)
    {
        // The tab also decides how the station is built: Unassigned stands for tuning, any other
        // for maintenance. An unknown kind stops the setup with an exception, so a new kind needs
        // a line here.
        var (type, tab) = kind switch
        {
            "Customise" => (TuningHologramType.Customize, MaintenanceTab.Unassigned),
            "Upgrade" => (TuningHologramType.Upgrade, MaintenanceTab.Unassigned),
            "Suspension" => (TuningHologramType.Suspension, MaintenanceTab.Unassigned),
            "Wash" => (TuningHologramType.Maintenance, MaintenanceTab.CarWash),
            "Oil" => (TuningHologramType.Maintenance, MaintenanceTab.OilChange),
            "Repair" => (TuningHologramType.Maintenance, MaintenanceTab.Repair),
            "Fuel" => (TuningHologramType.Maintenance, MaintenanceTab.FuelStation),
            _ => throw new InvalidDataException($"Nobody knows what \"{place.Name}\" does for a car: {kind}"),
        };
        IntangibilityAreaTrigger.AddTo(place, new(9, 5, 9)); // cars of several players stop here, and must not collide
        var area = new SceneObject(place.Name, place);
        var station = area.Add<TuningHologram>(zone =>
        {
            (zone.responder, zone.tuningType, zone.maintenanceTab) = (HologramObject.Responder.Vehicle, type, tab);
            bool isTuned = tab == MaintenanceTab.Unassigned;
            // GameBuildingEnterManager moves a car only if it is given a building, so without one
            // the car stays at the pump.
            if (tab != MaintenanceTab.FuelStation) zone.associatedBuilding = AddBuilding(place, hologram, isTuned); // cars only drive through a fuel station
        });
        AddArea(area, new(3.4f, 2, 4.2f));
        layout.Holograms.Add(station);
        // A fuel station is entered in both lists. This has to follow the setup above, which gives
        // the station its type and tab.
        if (station.IsFuelStation) layout.FuelStations.Add(station);
    }

    /// <param name="isTuned">the camera orbits the car, and only the forecourt has room for that</param>
    static Building AddBuilding(SceneObject place, SceneObject? hologram, bool isTuned)
    {
        // Serves as the exit for every kind of building, and for tuning also as the place to work.
        var outside = new SceneObject("Before the door", place);
        outside.Transform.LocalPosition = new(0, 0, BeforeDoor);
        var inside = new SceneObject("Inside", place);
        inside.Transform.SetLocalPose(default, Maths.Euler(0, 180, 0)); // facing inwards: the door is behind the car, not the wall
        // A car being tuned stands out here and not in the middle of the building, so this spot
        // needs an area of its own.
        if (isTuned) IntangibilityAreaTrigger.AddTo(outside, new(6, 5, 9));
        // With tuning, both spawn points are the same transform. Holds then measures from the
        // forecourt, and MoveVehicle makes way for other cars on entering as well as on leaving.
        return place.Add<Building>(building =>
        {
            (building.insideSpawnPoint, building.outsideSpawnPoint, building.hologram) = ((isTuned ? outside : inside).Transform, outside.Transform, hologram);
            // Building.ShowHologram turns these on while the hologram is hidden, and does without
            // them elsewhere.
            if (isTuned) building.workLights = WorkLights.Build(outside);
        });
    }

    static void AddShowroom(MapLayoutData layout, SceneObject place)
    {
        // There is one slot for each podium, and offers is read by the same index, so it needs at
        // least as many entries as there are podiums.
        var slots = new PodiumSlot[ServiceLook.Podiums.Length];
        var exit = new SceneObject("Delivery", place);
        exit.Transform.LocalPosition = new(0, 0, BeforeDoor);
        for (int i = 0; i < slots.Length; i++)
        {
            var podium = new SceneObject("Offer", place);
            // Raised by the podium's height so that the car stands on top. The first three are
            // turned by 25, 0 and -25 degrees.
            podium.Transform.SetLocalPose(ServiceLook.Podiums[i] + new Vector3(0, ServiceLook.PodiumHeight, 0), Maths.Euler(0, i == 1 ? 0 : 25 - 25 * i, 0));
            // All slots share one delivery point, so bought cars appear before the door and not on
            // the podium.
            slots[i] = podium.Add<PodiumSlot>(slot => (slot.offer, slot.purchaseSpawn) = (Offer(offers[i].Model, offers[i].Touch), exit.Transform));
        }
        // Looking at the offers needs no driver, whereas the selling place below responds to
        // vehicles.
        var zone = place.Add<PodiumShowroomZone>(zone => (zone.slots, zone.responder, zone.requireDriver) = (slots, HologramObject.Responder.Both, false));
        // The reach is the full edge of the box, so the area extends 30 metres from the middle to
        // each side.
        AddArea(place, new(ShowroomReach, 12, ShowroomReach));
        layout.Holograms.Add(zone);

        // Lies within the showroom's large area, so it is a separate object with its own small
        // trigger; otherwise merely coming to look would count as being here.
        var selling = new SceneObject("Sell", place);
        selling.Transform.LocalPosition = sale;
        layout.Holograms.Add(selling.Add<CarSellHologram>(zone => zone.responder = HologramObject.Responder.Vehicle));
        AddArea(selling, new(3.4f, 2, 4.2f));
        HologramLook.Build(HologramKind.Sell, selling);
    }

    /// <summary>
    /// The centre is raised by half the height so that the box stands on the ground: a height of 2
    /// puts it at 1 and covers 0 to 2.
    /// </summary>
    static void AddArea(SceneObject zone, Vector3 size) =>
        zone.Add<BoxCollider>(area => (area.IsTrigger, area.Size, area.Centre) = (true, size, new(0, size.Y / 2, 0)));
}
