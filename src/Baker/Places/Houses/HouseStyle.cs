using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Places.Houses;

public enum Family { OldTown, Boulevard, Suburb, Fishing, Farm, Industrial }

/// <summary>The ridge runs along the street or across it; or the roof is steep with dormers, flat with a garden, or a sawtooth with skylights.</summary>
public enum Roof { Along, Across, Mansard, Terrace, Saw }

/// <summary>What makes a family of houses. Lengths are metres; shares go from 0 to 1.</summary>
public sealed record HouseStyle
{
    // one window, and the piece of wall round it
    public required float BayWidth, GroundHeight, StoreyHeight;
    public required float WindowWidth, WindowHeight, Sill;
    public float Trim = 0.11f; // how far frames and cornices stand out; the richer the street, the further

    public required float Depth;
    public required Roof Roof;
    public required float Pitch; // metres up for each metre in
    public Surface Wall = Surface.Plaster;

    public bool HasShops;
    public bool IsDetached; // has windows all round; in a row the sides are blank
    public float Shutters, Balconies; // share of the windows

    public bool IsFactory => Wall == Surface.Brick;

    public static readonly Dictionary<Family, HouseStyle> Of = new()
    {
        [Family.OldTown] = new()
        {
            BayWidth = 2.5f, GroundHeight = 3.3f, StoreyHeight = 2.8f, WindowWidth = 0.95f, WindowHeight = 1.45f, Sill = 0.80f, Trim = 0.07f,
            Depth = 9, Roof = Roof.Along, Pitch = 0.85f, HasShops = true, Shutters = 0.8f, Balconies = 0.2f,
        },
        [Family.Boulevard] = new()
        {
            BayWidth = 2.3f, GroundHeight = 4.2f, StoreyHeight = 3.4f, WindowWidth = 1.15f, WindowHeight = 2.15f, Sill = 0.55f, Trim = 0.16f,
            Depth = 12, Roof = Roof.Mansard, Pitch = 1.5f, HasShops = true, Balconies = 0.45f,
        },
        [Family.Suburb] = new()
        {
            BayWidth = 3.0f, GroundHeight = 2.9f, StoreyHeight = 2.7f, WindowWidth = 1.5f, WindowHeight = 1.25f, Sill = 0.90f, Trim = 0.05f,
            Depth = 9, Roof = Roof.Along, Pitch = 0.75f, IsDetached = true, Shutters = 0.3f,
        },
        [Family.Fishing] = new()
        {
            BayWidth = 2.1f, GroundHeight = 2.7f, StoreyHeight = 2.5f, WindowWidth = 0.95f, WindowHeight = 1.15f, Sill = 0.85f, Trim = 0.12f,
            Depth = 7.5f, Roof = Roof.Across, Pitch = 1.05f, IsDetached = true, Shutters = 0.5f,
        },
        [Family.Farm] = new()
        {
            BayWidth = 3.1f, GroundHeight = 2.9f, StoreyHeight = 2.6f, WindowWidth = 0.90f, WindowHeight = 1.1f, Sill = 0.95f, Trim = 0.10f,
            Depth = 8.5f, Roof = Roof.Along, Pitch = 0.80f, Wall = Surface.Stone, IsDetached = true, Shutters = 0.6f,
        },
        [Family.Industrial] = new()
        {
            BayWidth = 4.2f, GroundHeight = 4.6f, StoreyHeight = 4.0f, WindowWidth = 2.9f, WindowHeight = 1.9f, Sill = 1.3f, Trim = 0.06f,
            Depth = 26, Roof = Roof.Saw, Pitch = 0.55f, Wall = Surface.Brick, IsDetached = true,
        },
    };
}
