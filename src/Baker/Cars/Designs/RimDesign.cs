using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Designs;

/// <summary>The finish of a part of a rim. Only paint takes the colour that the owner chooses.</summary>
enum Coat { Paint, Polished, Gloss, Satin }

/// <summary>
/// A rim: a dished face with windows, which repeat <see cref="Count"/> times round it. Windows are drawn as "degrees,centimetres" from the middle line of
/// their segment and from the axle; a star before one moves it by half a segment.
/// </summary>
sealed record RimDesign(string Name, int Count, string Windows)
{
    public float Face = 0.86f;      // where the face meets the barrel, from its middle (0) to its edge (1)
    public float Dish = 0.03f;      // how deep the hub lies behind that
    public float Bow = 1;           // 1 a cone; above, the spokes stay low and rise late; below, they bulge
    public float Swirl;             // radians by which the windows turn on their way out
    public float Thick = 0.030f;
    public float Round = 0.007f;    // of the windows' corners
    public float Edge = 0.0032f;    // width of the bevel round the windows
    public float Crown;             // how much lower a spoke is at its edges than along its middle
    public float Cap = 0.030f;      // radius of the hub's cap
    public Coat Faces, Bevels, Sides, Lip;
    public int Bolts;               // on the outer ring
    public bool CentreLock, Closed; // closed windows show a black plate instead of the brake

    public static readonly RimDesign[] All =
    [
        // four families: spokes with polished faces, closed blades, nets and deep beds with a bright lip, thick ones for stones and dust
        new("cover", 9, "-12,16.4 12,16.4 9.5,19.6 -9.5,19.6;*-4,9.5 4,9.5 2,14.6 -2,14.6")
            { Dish = 0.004f, Bow = 0.6f, Thick = 0.014f, Closed = true },
        new("double five", 5, "-14,8.8 14,8.8 23.5,21.2 -23.5,21.2;*-1.5,12 1.5,12 7,21.2 -7,21.2")
            { Dish = 0.026f, Crown = 0.002f, Faces = Coat.Polished },
        new("ten", 10, "-9.5,8.2 9.5,8.2 14.8,21.3 -14.8,21.3") { Dish = 0.050f, Bow = 0.8f, Crown = 0.003f },
        new("star", 5, "-16,9.4 16,9.4 26,21 -26,21") { Dish = 0.032f, Crown = 0.007f, Round = 0.016f, Bevels = Coat.Polished },
        new("trail", 6, "-15,11 15,11 20,19.4 -20,19.4")
            { Dish = 0.010f, Thick = 0.045f, Round = 0.016f, Crown = 0.004f, Edge = 0.005f, Faces = Coat.Satin, Sides = Coat.Satin,
                Bevels = Coat.Satin, Bolts = 24 },
        new("aero", 7, "-18,9.6 9,9.6 12,20.6 -14,20.6")
            { Dish = 0.010f, Bow = 0.7f, Swirl = 0.12f, Thick = 0.012f, Closed = true, Faces = Coat.Polished },
        new("turbine", 12, "-7.5,8.8 7.5,8.8 10.6,21 -10.6,21") { Swirl = 0.55f, Crown = 0.003f },
        new("lace", 10,
            "0,8 11.5,11.8 0,16 -11.5,11.8;*0,12.6 12.4,16.6 12.4,17.6 8,21.2 -8,21.2 -12.4,17.6 -12.4,16.6;0,18.6 5,21.2 -5,21.2")
            { Dish = 0.026f, Thick = 0.024f, Round = 0.004f, Lip = Coat.Polished },
        new("fork", 5, "-19,8.6 19,8.6 21,13.5 18.5,21.4 -18.5,21.4 -21,13.5;*0,12.4 12,21.4 -12,21.4")
            { Dish = 0.062f, Bow = 0.7f, Thick = 0.036f, Crown = 0.004f, Cap = 0.040f, CentreLock = true },
        new("twenty", 20, "-4.2,8.6 4.2,8.6 6.5,21.3 -6.5,21.3")
            { Dish = 0.044f, Bow = 0.8f, Round = 0.004f, Edge = 0.002f, Faces = Coat.Polished },
        new("trio", 3, "-34,10.5 34,10.5 45,20.6 -45,20.6")
            { Dish = 0.012f, Thick = 0.014f, Round = 0.024f, Crown = 0.004f, Closed = true },
        new("dish", 5, "-17,8.2 17,8.2 25,16.9 -25,16.9")
            { Face = 0.58f, Dish = 0.006f, Round = 0.012f, Crown = 0.005f, Lip = Coat.Polished, Bolts = 20 },
        new("steel", 8, "-9,13.6 9,13.6 7.6,18 -7.6,18") { Dish = 0.020f, Bow = 0.35f, Round = 0.022f, Thick = 0.012f, Edge = 0.004f,
            Cap = 0.044f },
        new("basket", 14, "0,6.9 8,9.4 0,12.2 -8,9.4;*0,10.4 8.4,13.6 7,16.9 -7,16.9 -8.4,13.6")
            { Face = 0.58f, Dish = 0.012f, Thick = 0.018f, Round = 0.003f, Edge = 0.002f, Lip = Coat.Polished, Bolts = 32,
                CentreLock = true },
        new("claw", 6, "-15,9.2 11,9.2 14,21.2 -20,21.2;*-5,14.5 1,13.6 4.5,21.2 -2.5,21.2")
            { Dish = 0.040f, Swirl = 0.22f, Bow = 1.4f, Thick = 0.036f, Round = 0.0045f, Edge = 0.004f, Faces = Coat.Gloss, Sides = Coat.Gloss },
        new("rally", 8, "-10.5,11.6 10.5,11.6 14,19.8 -14,19.8")
            { Dish = 0.006f, Bow = 0.6f, Thick = 0.040f, Round = 0.012f, Edge = 0.004f, Crown = 0.002f },
    ];

    public static (Surface Surface, uint Tint) Look(Coat coat) => coat switch
    {
        Coat.Polished => (Surface.Chrome, Shapes.Tint.White),
        Coat.Gloss => (Surface.Lens, Shapes.Tint.Grey(0.25f)),
        Coat.Satin => (Surface.Plastic, Shapes.Tint.White),
        _ => (Surface.RimMetal, Shapes.Tint.White),
    };
}
