/*
 * Turns the baked placements into objects and markers under one layout object. Build first makes
 * two roots, one for everyday places and one for events, and hands them to MapLayoutData. The
 * loops then fill its marker lists and put services and nitro places under the everyday root
 * through Place. Zones, props and event places come last and are added to the same layout.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Events;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Roadside;
using Kestrava.Game.Roadside.Props;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes;

/// <summary>Everything that stands on the island, without the land itself. It is loaded together with the scene of the world.</summary>
public static class IslandLayoutScene
{
    public const string Name = "Island layout";

    public static void Build()
    {
        var placements = BakedWorld.Placements;
        var layout = new SceneObject("layout").Add<MapLayoutData>();
        SceneObject everyday = new("everyday", layout.Object), events = new("events", layout.Object);
        (layout.NormalObjectsRoot, layout.EventObjectsRoot) = (everyday.Transform, events.Transform);

        foreach (var spawn in placements.Spawns)
            layout.PlayerSpawnMarkers.Add(new($"spawn {spawn.Name}", LayoutMarkerCategory.PlayerSpawn, spawn.Pose.Position, spawn.Pose.Rotation, spawn.Name));
        foreach (var place in placements.Destinations)
            layout.TeleportDestinationMarkers.Add(new(place.Name, $"travel {place.Name}", place.Pose.Position, place.Pose.Rotation, place.Name));
        foreach (var service in placements.Services) ServicePlaces.Add(layout, service, Place(service.Name, service.Pose, everyday));
        foreach (var pose in placements.Nitro) AddNitro(Place("nitro", pose, everyday));
        RoadsideZones.Add(layout, placements, everyday);
        PropField.Show(RoadsidePlaces.All, layout.Object); // they stay while an event hides the rest
        EventPlaces.Add(layout, placements);
    }

    static void AddNitro(SceneObject place)
    {
        HologramLook.Build(HologramKind.Nitro, place);
        // As a trigger, the sphere notices a car that drives in without blocking it; it reaches 4
        // units from the middle of the place.
        place.Add<SphereCollider>(ring => (ring.IsTrigger, ring.Radius) = (true, 4));
        place.Add<NitroStationObject>();
    }

    static SceneObject Place(string name, PlacedPose pose, SceneObject parent)
    {
        var placed = new SceneObject(name, parent);
        // The pose counts from the parent, so moving a root would also move the places under it.
        placed.Transform.SetLocalPose(pose.Position, pose.Rotation);
        return placed;
    }
}
