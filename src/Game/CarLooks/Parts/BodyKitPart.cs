/*
 * Builds the scene object of one bumper, skirt or fender. Build shows the meshes and adds the
 * component, whose setup turns each socket of the part into a child object and sorts these by name
 * into the fields that CarSocketManager reads. A socket that the part lacks is null, or is missing
 * from its array.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.CarLooks.Parts;

/// <summary>A bumper, skirt or fender on a car, with the sockets for other parts.</summary>
public sealed class BodyKitPart : Component
{
    public MeshRenderer[] deformableMeshFilters = []; // can be dented
    public SocketSurfaceBinding[] socketBindings = [];

    public Transform? socket_towbar, socket_licenseplate, socket_flag;
    public Transform[] exhaustSockets = [];
    public SocketPair[] strobeLights = [];

    /// <summary>
    /// AddSockets makes sockets direct children of the part's object, so comparing the parent is
    /// enough here.
    /// </summary>
    public bool Owns(Transform socket) => socket.IsThere && socket.Object.Parent == Object;

    public static SceneObject Build(CarPart part, Transform on, Func<string, Material> materialOf)
    {
        var made = new SceneObject(part.Name, on.Object) { Layer = on.Object.Layer };
        var skin = PartLooks.Show(made, part.Levels, materialOf);
        made.Add<BodyKitPart>(kit =>
        {
            kit.deformableMeshFilters = [.. skin];
            kit.AddSockets(part, made, skin);
        });
        return made;
    }

    void AddSockets(CarPart part, SceneObject made, List<MeshRenderer> skin)
    {
        // Socket names must differ within a part, because ToDictionary throws on a repeated key.
        var places = part.Sockets.ToDictionary(static socket => socket.Name, socket =>
        {
            var place = new SceneObject(socket.Name, made) { Layer = made.Layer };
            place.Transform.SetLocalPose(socket.Position, socket.Rotation);
            return place.Transform;
        });
        (socket_towbar, socket_licenseplate, socket_flag) = (Find("socket_towbar"), Find("socket_licenseplate"), Find("socket_flag"));
        exhaustSockets = [.. part.Sockets.Where(static socket => socket.IsExhaust).Select(socket => places[socket.Name])];
        // Number 1 looks for socket_strobelight_01_l and socket_strobelight_01_r. A pair with one
        // side is kept with null for the other.
        strobeLights = [.. Enumerable.Range(1, 2).Select(number =>
            new SocketPair(Find($"socket_strobelight_{number:00}_l"), Find($"socket_strobelight_{number:00}_r"), number))
            .Where(static pair => pair.left is not null || pair.right is not null)];
        if (skin.Count > 0) socketBindings = [.. places.Values.Select(place => SocketSurfaceBinding.ToNearestTriangle(place, skin[0]))];

        Transform? Find(string name) => places.GetValueOrDefault(name);
    }
}
