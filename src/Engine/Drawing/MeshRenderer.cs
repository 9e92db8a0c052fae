using System.Numerics;

namespace Kestrava.Engine.Drawing;

/// <summary>Shows a mesh where its object stands. Without materials of its own it gets the plain ones of the mesh's surfaces.</summary>
public sealed class MeshRenderer : Drawable
{
    Mesh? mesh;
    Box bounds;
    Matrix4x4 place;
    int placeVersion = -1, boundsVersion;

    /// <summary>A <see cref="JoinedRenderer"/> draws it at present.</summary>
    internal bool IsJoined;

    /// <summary>Until materials are chosen, each part of a mesh wears the plain one of its name.</summary>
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
