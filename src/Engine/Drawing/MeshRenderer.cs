using System.Numerics;

namespace Kestrava.Engine.Drawing;

/// <summary>Draws a mesh at its object's place. Without own materials it uses the default ones for the mesh's surfaces.</summary>
public sealed class MeshRenderer : Drawable
{
    Mesh? mesh;
    Box bounds;
    Matrix4x4 place;
    int placeVersion = -1, boundsVersion;

    /// <summary>It is currently drawn by a <see cref="JoinedRenderer"/>.</summary>
    internal bool IsJoined;

    /// <summary>If no materials are set, the mesh gets the default ones for its parts.</summary>
    public Mesh? Mesh
    {
        get => mesh;
        set
        {
            mesh = value;
            if (Materials.Length == 0 && mesh is not null) Materials = MeshParts.MaterialsFor(mesh);
            placeVersion = -1;
        }
    }

    public override Box Bounds
    {
        get
        {
            Refresh();
            return bounds;
        }
    }

    void Refresh()
    {
        int version = Transform.Version;
        if (version == placeVersion && (mesh is null || mesh.Version == boundsVersion)) return;
        placeVersion = version;
        place = Transform.LocalToWorld;
        if (mesh is null) bounds = new(place.Translation, place.Translation);
        else
        {
            boundsVersion = mesh.Version;
            bounds = mesh.Bounds.Transform(place);
        }
    }

    internal override void Collect(View view)
    {
        if (mesh is null || IsJoined) return;
        Refresh();
        if (view.Sees(bounds)) view.Add(mesh, Materials, new(place, Tint, Share, Numbers), bounds.Center, CastsShadows);
    }
}
