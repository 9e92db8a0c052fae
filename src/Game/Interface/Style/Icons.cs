/*
 * Builds the icons as vector paths in SVG path syntax, laid out around the centre 12, 12 on a
 * field about 24 units wide. Each icon carries two path strings, one to fill and one to draw as
 * lines, and Solid, Lines and Both settle which of them get content. Ring, Box, Polygon,
 * StarShape, Cog and Spokes compute path text from numbers; their results start with an absolute
 * M, so pieces can be joined with +. The fields are set once, from top to bottom, so InTexts must
 * stay below the currency icons it reads.
 */
using System.Globalization;
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Interface.Style;

/// <summary>All icons of the game: outlines for things and actions, solid shapes for money and what is full or on. New ones must read at 16 units.</summary>
public static class Icons
{
    // ---- currencies, experience, rewards
    public static readonly Icon Cash = Solid(Box(1.8f, 5.5f, 20.4f, 13, 2.4f) + Ring(12, 12, 3.1f) + Ring(5.6f, 12, 1.05f) + Ring(18.4f, 12, 1.05f));
    /// <summary>
    /// The two bars stay 1.6 units apart, from 10.6 to 12.2. Filled shapes have no outline here, so
    /// only this gap keeps them from merging into one.
    /// </summary>
    public static readonly Icon Gold = Solid("M8.2 5.6h7.6l1.9 5H6.3z M5.7 12.2h12.6l2.9 6.6H2.8z");
    public static readonly Icon Gem = Solid(
        "M6.9 4.2h3.3L8.3 9.3H2.7z M13.8 4.2h3.3l4.2 5.1h-5.6z M11.4 4.2h1.2l1.8 5.1H9.6z M2.8 10.8h5.6l2.5 8.6z "
            + "M9.9 10.8h4.2L12 18.6z M15.6 10.8h5.6l-8.1 8.6z");
    /// <summary>
    /// Nested shapes alternate between filled and empty: the hexagon is filled, the ring of radius
    /// 4 cuts a hole and the ring of 1.7 leaves a dot in it. A turn of 0 puts a corner at the top,
    /// at 12, 2.
    /// </summary>
    public static readonly Icon Token = Solid(Polygon(12, 12, 10, 6, 0) + Ring(12, 12, 4) + Ring(12, 12, 1.7f));
    public static readonly Icon Experience = Solid("M12 2.8l8.2 6.9v4.6L12 7.4l-8.2 6.9V9.7z M12 11.6l8.2 6.9v3L12 14.9l-8.2 6.6v-3z");
    /// <summary>
    /// The centre is lowered to 12.6 because a five-pointed star reaches further up than down: the
    /// top tip is 10.2 above the centre, at 2.4, the lower tips only about 8.25 below it, at 20.85.
    /// </summary>
    public static readonly Icon Star = Solid(StarShape(12, 12.6f, 10.2f, 4.7f));
    /// <summary>
    /// The handles are mirror images about x = 12, so the x values of matching points add up to 24,
    /// as 7 and 17 or 3.8 and 20.2 do. Keep that sum when changing a symmetrical icon.
    /// </summary>
    public static readonly Icon Trophy = Both(
        "M7 3.2h10v6.3a5 5 0 0 1-10 0z M10.9 14h2.2v3.4h-2.2z M7.6 17.4h8.8v3.2H7.6z",
        "M7 5.4H3.8c0 3.2 1.2 5 3.6 5.3 M17 5.4h3.2c0 3.2-1.2 5-3.6 5.3");
    public static readonly Icon Crate = Both(Box(10, 9.6f, 4, 4.6f, 1), Box(3, 5, 18, 15, 2) + "M3 10.4h7M14 10.4h7M7 5v5.4M17 5v5.4");
    public static readonly Icon Gift = Lines(Box(3.4f, 8.2f, 17.2f, 4.2f, 1.2f)
        + "M5 12.4v8.2h14v-8.2M12 8.2v12.4M12 8C8.4 8 6.6 6.9 6.6 5.2 6.6 2.6 10.6 2.3 12 8c1.4-5.7 5.4-5.4 5.4-2.8C17.4 6.9 15.6 8 12 8z");

    // ---- the car's condition
    public static readonly Icon Fuel = Lines(Box(3.8f, 3.4f, 9.8f, 17.2f, 2)
        + "M6.6 6.6h4.2v3.8H6.6z M13.6 12.4h1.6a1.9 1.9 0 0 1 1.9 1.9v2.9a1.75 1.75 0 0 0 3.5 0V9.2L17.4 6");
    public static readonly Icon Charge = Solid("M13 2.6L5 13.6h5.6L9.8 21.4 18.6 9.8h-6z");
    /// <summary>
    /// Path numbers may run together: a minus sign or a second decimal point starts a new number,
    /// so c0-.8.5-1.6 1.5-2.9 holds the six values 0, -.8, .5, -1.6, 1.5 and -2.9. Removing a space
    /// can merge two numbers.
    /// </summary>
    public static readonly Icon Oil = Both(
        "M21.2 13.4c1 1.3 1.5 2.1 1.5 2.9a1.5 1.5 0 0 1-3 0c0-.8.5-1.6 1.5-2.9z",
        "M1.8 8.4l3.6 2.2M5.4 10h8.8l3.2 2.4 4-3L15.6 18H5.4z M9.6 10V7.2M7.2 7.2H12");
    public static readonly Icon Heat = Both(
        Ring(9.5f, 16.8f, 2),
        "M7.4 5a2.1 2.1 0 0 1 4.2 0v8.2a4.2 4.2 0 1 1-4.2 0z M9.5 8.6v8M15.4 4.6h5M15.4 8.4h3.4M15.4 12.2h5");
    public static readonly Icon Nitro = Both(
        "M13.2 10.2l-3.7 5h2.3l-.9 3.7 3.9-5.2h-2.4z",
        Box(7.4f, 7.4f, 9.2f, 14, 3.4f) + "M10.2 7.2V4.8h3.6v2.4M8.6 2.8h6.8");
    public static readonly Icon AirFilter = Lines(Box(2.6f, 4.8f, 18.8f, 14.4f, 2.2f) + "M5.8 15.4l2.1-6.8 2.1 6.8 2-6.8 2 6.8 2.1-6.8 2.1 6.8");
    public static readonly Icon Wash = Lines("M12 3c3.9 4.5 6.4 7.8 6.4 11.2a6.4 6.4 0 0 1-12.8 0C5.6 10.8 8.1 7.5 12 3z M12 17.4a3.3 3.3 0 0 0 3.2-3.2");
    public static readonly Icon Engine = Lines(
        "M2.6 9.4v7.4M2.6 13.1h3.2M5.8 9.6h2.5L10 8h5.6l2 2.2v3.1h2.1v-2.1h1.9v7h-1.9v-2.1h-2.1v3.1H11l-2.3-2.4H5.8z "
            + "M12.6 8V5M9.8 5h5.6");
    public static readonly Icon Wrench = Lines("M20.6 6.7a5 5 0 0 1-6.7 5.8l-6.6 6.8a2.15 2.15 0 0 1-3.1-3l6.8-6.7A5 5 0 0 1 17 3.1l-3.1 3.2.7 2.8 2.8.7z");

    // ---- lights, signals, controls of the driver
    public static readonly Icon Headlight = Lines("M12.6 5.2h1.2a7.6 6.8 0 0 1 0 13.6h-1.2c-1.3-4-1.3-9.6 0-13.6z "
        + "M9 6.4L2.8 8.2M8.4 10.4l-5.6 1.7M8.4 14.3l-5.6 1.7M9 18.2L2.8 20");
    /// <summary>
    /// SignalLeft and SignalRight are mirrored by hand: each x becomes 24 - x, as the tips at 2.6
    /// and 21.4 show, and the sweep flag of the arcs changes from 1 to 0, or the corners would
    /// bulge inwards. Change both together.
    /// </summary>
    public static readonly Icon SignalLeft = Solid("M11.2 3.8v4.7h9.4a1 1 0 0 1 1 1v5a1 1 0 0 1-1 1h-9.4v4.7L2.6 12z");
    public static readonly Icon SignalRight = Solid("M12.8 3.8v4.7H3.4a1 1 0 0 0-1 1v5a1 1 0 0 0 1 1h9.4v4.7L21.4 12z");
    public static readonly Icon Hazard = Lines("M12 3.6L22 20.4H2z M12 10.6l4 6.6H8z");
    public static readonly Icon Handbrake = Lines(
        Ring(12, 12, 6.2f) + "M4 5.4a10.4 10.4 0 0 0 0 13.2M20 5.4a10.4 10.4 0 0 1 0 13.2M10.5 15.1V8.9h2a1.95 1.95 0 0 1 0 3.9h-2");
    public static readonly Icon Brake = Lines(Box(3.6f, 7.4f, 16.8f, 9.2f, 2.6f) + "M8 10v4M12 10v4M16 10v4");
    public static readonly Icon Throttle = Lines(
        "M9.4 3h5.2a2 2 0 0 1 2 1.8l1.2 12a2 2 0 0 1-2 2.2H8.2a2 2 0 0 1-2-2.2l1.2-12A2 2 0 0 1 9.4 3z "
            + "M10 7h4M9.7 11h4.6M9.4 15h5.2M4 21.4h16");
    public static readonly Icon Steering = Lines(Ring(12, 12, 9.2f) + Ring(12, 12, 2.3f) + "M3 10.8c2.4-1 4.6-1 6.8.2M21 10.8c-2.4-1-4.6-1-6.8.2M12 14.4v6.6");
    public static readonly Icon Gears = Both(
        Ring(5, 4.8f, 1.9f) + Ring(12, 4.8f, 1.9f) + Ring(19, 4.8f, 1.9f) + Ring(5, 19.2f, 1.9f) + Ring(12, 19.2f, 1.9f),
        "M5 5v14M12 5v14M19 5v7H5");
    public static readonly Icon Horn = Lines("M2.8 9.8v4.4h3.4L15 18.6V5.4L6.2 9.8z M18 9.4c1.2 1.6 1.2 3.6 0 5.2M20.4 7c2.2 3 2.2 7 0 10");
    public static readonly Icon Ignition = Lines("M12 2.8v8.4M7 5.8a8.3 8.3 0 1 0 10 0");
    public static readonly Icon Cruise = Both(Ring(12, 14, 1.9f), "M4.6 19a9.6 9.6 0 1 1 14.8 0M12 14l4.4-4.9M5.2 13h1.6M12 6.4V8");
    /// <summary>
    /// The ring runs against the direction of the box and so cuts the keyhole out of the body.
    /// Unlock has the same body and differs only in the shackle, so change both together.
    /// </summary>
    public static readonly Icon Lock = Both(Box(4.4f, 10.2f, 15.2f, 11, 2.6f) + Ring(12, 15.7f, 1.7f), "M7.8 10V7.6a4.2 4.2 0 0 1 8.4 0V10");
    public static readonly Icon Unlock = Both(Box(4.4f, 10.2f, 15.2f, 11, 2.6f) + Ring(12, 15.7f, 1.7f), "M7.8 10V6.8a4.2 4.2 0 0 1 7.9-2");
    public static readonly Icon Door = Lines("M4.2 20.6v-8.8l6.2-8.2h9.4v17z M4.2 12h15.6M14.4 15.4h2.4M10.2 12V7.6");
    public static readonly Icon Drift = Both(
        "M13.2 2.5l5.6 1.9a1.4 1.4 0 0 1 .9 1.8l-2.3 6.6a1.4 1.4 0 0 1-1.8.9L10 11.8a1.4 1.4 0 0 1-.9-1.8l2.3-6.6a1.4 1.4 0 0 1 1.8-.9z",
        "M9.4 14.4c-1.8 3.1-3.5 5.1-5.8 6.6M15.2 16.4c-1.6 2.4-3 3.6-5.2 4.8");
    public static readonly Icon Recover = Lines("M4 10.4A8.2 8.2 0 0 1 18.6 7M19.4 2.8v4.6h-4.6M20 13.6A8.2 8.2 0 0 1 5.4 17M4.6 21.2v-4.6h4.6");
    public static readonly Icon Camera = Lines(Box(2.4f, 6.6f, 13.4f, 10.8f, 2.6f) + "M15.8 11l5.8-3.2v8.4L15.8 13");
    public static readonly Icon Photo = Lines(
        "M4.4 7.2h3L9 4.6h6l1.6 2.6h3a1.8 1.8 0 0 1 1.8 1.8v8.8a1.8 1.8 0 0 1-1.8 1.8H4.4A1.8 1.8 0 0 1 2.6 17.8V9a1.8 1.8 0 0 1 1.8-1.8z"
            + Ring(12, 13, 3.6f));

    // ---- the phone's apps
    public static readonly Icon Taxi = Both(
        "M9 2.6h6v2.8H9z" + Ring(7.2f, 14.6f, 1.3f) + Ring(16.8f, 14.6f, 1.3f),
        "M3.4 18.2v-5.4l2-.8 1.8-5h9.6l1.8 5 2 .8v5.4z M5.4 12h13.2M5.4 18.4v2.4M18.6 18.4v2.4");
    /// <summary>
    /// The flag is a grid of four columns 3.6 wide and three rows 3.4 high, 14.4 by 10.2 in all,
    /// which is the size of the frame in the second path. Only every other cell is filled, and a
    /// new cell size needs a new frame.
    /// </summary>
    public static readonly Icon Events = Both(
        "M5 4h3.6v3.4H5z M12.2 4h3.6v3.4h-3.6z M8.6 7.4h3.6v3.4H8.6z M15.8 7.4h3.6v3.4h-3.6z M5 10.8h3.6v3.4H5z "
            + "M12.2 10.8h3.6v3.4h-3.6z",
        "M5 3.2V21.4M5 4h14.4v10.2H5");
    public static readonly Icon Garage = Lines("M3 20.6V9.2l9-5.8 9 5.8v11.4M6.8 20.6v-8.4h10.4v8.4M6.8 15h10.4M6.8 17.8h10.4");
    public static readonly Icon Drone = Both(
        Box(9, 9.6f, 6, 4.8f, 1.6f),
        Ring(5.4f, 6.2f, 3) + Ring(18.6f, 6.2f, 3) + Ring(5.4f, 17.8f, 3) + Ring(18.6f, 17.8f, 3)
            + "M7.6 8.3l2 1.8M16.4 8.3l-2 1.8M7.6 15.7l2-1.8M16.4 15.7l-2-1.8");
    public static readonly Icon SpeedCheck = Lines(Ring(12, 13.6f, 7.6f) + "M12 13.6l3-3.4M9.8 2.6h4.4M12 2.6V6M18.4 6l1.4 1.4");
    public static readonly Icon Tasks = Lines(Box(4.2f, 3.8f, 15.6f, 17, 2.6f) + "M7.8 9.4l1.5 1.5 2.6-2.8M14.4 9.6h2M7.8 15.2l1.5 1.5 2.6-2.8M14.4 15.4h2");
    public static readonly Icon Players = Lines(Ring(9, 8, 3.7f)
        + "M2.2 20.2c.2-4.2 2.9-6.2 6.8-6.2s6.6 2 6.8 6.2M15.6 4.6a3.7 3.7 0 0 1 0 6.8M18.2 14.4c2.3.8 3.5 2.8 3.6 5.8");
    public static readonly Icon Store = Lines("M4.8 8.4h14.4l1 12.2H3.8z M8.4 11V7.2a3.6 3.6 0 0 1 7.2 0V11");
    public static readonly Icon Suspension = Lines("M6.4 3.2h11.2M6.4 20.8h11.2M12 3.2v2.4M12 18.4v2.4M7.4 7.2l9.2 2.3-9.2 2.5 9.2 2.5-9.2 2.5");

    // ---- people
    public static readonly Icon FriendAdd = Lines(Ring(9.2f, 8, 3.8f) + "M2.2 20.2c.2-4.2 3-6.2 7-6.2s6.8 2 7 6.2M19 6.4v6M16 9.4h6");
    public static readonly Icon Profile = Lines(Ring(12, 8, 4.2f) + "M4.2 20.6c.3-4.6 3.3-6.8 7.8-6.8s7.5 2.2 7.8 6.8");
    public static readonly Icon Clan = Lines("M12 2.8l8.2 2.8v5.8c0 5-3.3 8.2-8.2 9.8-4.9-1.6-8.2-4.8-8.2-9.8V5.6z M8 13.2l4-3.6 4 3.6");
    public static readonly Icon Chat = Both(
        Ring(8, 11, 1.2f) + Ring(12, 11, 1.2f) + Ring(16, 11, 1.2f),
        "M4.8 4.2h14.4A2 2 0 0 1 21.2 6.2v9.6a2 2 0 0 1-2 2H11l-4.8 3.4v-3.4H4.8a2 2 0 0 1-2-2V6.2a2 2 0 0 1 2-2z");
    public static readonly Icon Host = Solid("M2.8 6.8l4.8 3.8L12 4.2l4.4 6.4 4.8-3.8-1.6 9.8H4.4z M4.4 18.2h15.2v2.2H4.4z");
    public static readonly Icon Bell = Lines("M6 16.6V10.4a6 6 0 0 1 12 0v6.2l1.8 1.6H4.2z M10 20.8c1 .8 3 .8 4 0M12 4.4V2.8");

    // ---- settings
    public static readonly Icon Settings = Lines(Cog(12, 12, 9.6f, 7.1f, 8) + Ring(12, 12, 3));
    /// <summary>
    /// The lines stop where the knobs begin: the ring at 14 with radius 2.6 covers 11.4 to 16.6,
    /// exactly the gap in the upper line. If a knob moves, both line ends have to move with it.
    /// </summary>
    public static readonly Icon General = Lines("M3.6 7.2h7.8M16.6 7.2h3.8M3.6 16.8h3.8M12.6 16.8h7.8" + Ring(14, 7.2f, 2.6f) + Ring(10, 16.8f, 2.6f));
    public static readonly Icon Graphics = Lines(Box(2.8f, 4, 18.4f, 12.6f, 2.2f) + "M8 20.6h8M12 16.6v4M6.6 13l3.4-4 2.6 2.8 1.8-1.8 3 3");
    public static readonly Icon Audio = Lines("M3 9.4v5.2h3.6L12 19V5L6.6 9.4z M15.4 9.2c1.3 1.7 1.3 3.9 0 5.6M18.2 6.6c2.7 3.2 2.7 7.6 0 10.8");
    public static readonly Icon Controls = Both(
        Ring(15.6f, 10.7f, 1.25f) + Ring(17.9f, 13, 1.25f),
        "M7.4 6.8h9.2a5 5 0 0 1 4.9 4.1l.9 4.9a2.7 2.7 0 0 1-4.8 2.1l-1.8-2.3H8.2l-1.8 2.3a2.7 2.7 0 0 1-4.8-2.1l.9-4.9a5 5 0 0 1 4.9-4.1z "
            + "M7.6 10v3.8M5.7 11.9h3.8");

    // ---- the workshop's categories
    public static readonly Icon Paint = Both(
        Ring(18, 3.8f, 1.1f) + Ring(18, 7.4f, 1.1f) + Ring(21.2f, 2.6f, 1.1f) + Ring(21.2f, 5.6f, 1.1f) + Ring(21.2f, 8.6f, 1.1f),
        Box(4.2f, 9.2f, 10, 12, 2.2f) + "M6.6 9V6.4h5.2V9M9.2 6.2V4.2h3.4M4.2 13h10");
    public static readonly Icon Vinyl = Lines(
        "M5.4 3.6h13.2a1.8 1.8 0 0 1 1.8 1.8v9L14.2 20.4H5.4a1.8 1.8 0 0 1-1.8-1.8V5.4a1.8 1.8 0 0 1 1.8-1.8z "
            + "M20.4 14.4h-4.4a1.8 1.8 0 0 0-1.8 1.8v4.2M7.4 13.2l5.8-5.8M7.4 17l9.4-9.4");
    public static readonly Icon BodyKit = Lines("M2.6 12.2C4 8.2 7.6 6.2 12 6.2s8 2 9.4 6l-1 5.6H3.6z M7.4 13.2h9.2l-1 2.8H8.4z M2.6 12.2h3M21.4 12.2h-3");
    public static readonly Icon Spoiler = Both(
        "M2 6.6c6.4-1.5 13.6-1.5 20 0l-.4 3.6c-6.2-1.3-13-1.3-19.2 0z",
        "M7.8 10.2l1.2 6.6M16.2 10.2l-1.2 6.6M4.6 18.8c4.8-1.5 10-1.5 14.8 0");
    /// <summary>
    /// The spokes start at 1.9, the edge of the filled hub, and end at 6.5, the inner ring. These
    /// numbers appear twice in the line and have to stay equal.
    /// </summary>
    public static readonly Icon Wheel = Both(Ring(12, 12, 1.9f), Ring(12, 12, 9.4f) + Ring(12, 12, 6.5f) + Spokes(12, 12, 1.9f, 6.5f, 5));
    public static readonly Icon Brakes = Both(
        "M15.6 2.8a9.8 9.8 0 0 1 5.9 5.9l-3.8 1.5a5.7 5.7 0 0 0-3.5-3.5z" + Ring(11, 9, 1) + Ring(7.8f, 13, 1) + Ring(11, 17, 1)
            + Ring(15, 14.8f, 1),
        "M12.4 4.7a8.6 8.6 0 1 0 7.3 7.3" + Ring(11.2f, 13, 2.1f));
    public static readonly Icon Plate = Both(
        Box(2.4f, 6.8f, 4.6f, 10.4f, 1.8f),
        Box(2.4f, 6.8f, 19.2f, 10.4f, 2.2f) + "M10.4 10.4v3.2M13.8 10.4v3.2M17.2 10.4v3.2");
    public static readonly Icon Parts = Lines(Box(5.6f, 3, 12.8f, 8.6f, 1.8f) + "M5.6 5.8h12.8M5.6 8.4h12.8M10.2 11.6v3.6M13.8 11.6v3.6" + Ring(12, 18, 3));
    public static readonly Icon Turbo = Lines("M10.4 6.2H21v5h-4.4M10.4 6.2a7.4 7.4 0 1 0 7.4 7.4c0-.8 0-1.6-.3-2.4" + Ring(10.4f, 13.6f, 2.8f));
    public static readonly Icon Finish = Both("M12 3a9 9 0 0 1 0 18z", Ring(12, 12, 9));
    public static readonly Icon Weight = Lines("M7.4 8.2h9.2l3.8 12.2H3.6z" + Ring(12, 5.6f, 2.6f));

    // ---- events and the vinyl editor
    public static readonly Icon DragRace = Both(Ring(12, 7, 1.8f) + Ring(12, 12, 1.8f) + Ring(12, 17, 1.8f), Box(7.4f, 2.6f, 9.2f, 18.8f, 3.4f));
    public static readonly Icon Jump = Both("M2.2 20.6L10.6 14v6.6z", "M10.4 10.2C13.6 4.6 18.4 5.2 20.4 13.8M16.8 12l3.7 2.4 1.2-4.2");
    public static readonly Icon Cone = Both("M10.6 2.8h2.8l1.3 4.4H9.3z M8.7 9.2h6.6l1.3 4.4H7.4z M6.8 15.6h10.4l.9 3H5.9z", "M3 20.6h18");
    public static readonly Icon Flip = Both("M9.8 5.4v13.2H2.4z", "M14.6 6.6v11.6h6.2z M12 3v18");
    public static readonly Icon Rotate = Lines("M19.6 12a7.6 7.6 0 1 1-2.6-5.7M17.8 2.6v4.2h-4.2");
    public static readonly Icon Scale = Lines("M13.6 4.2h6.2v6.2M10.4 19.8H4.2v-6.2M19.4 4.6l-6.4 6.4M4.6 19.4l6.4-6.4");
    public static readonly Icon Layers = Lines("M12 3l9 4.9-9 4.9-9-4.9z M3.8 12.4l8.2 4.5 8.2-4.5M3.8 16.6l8.2 4.5 8.2-4.5");
    public static readonly Icon Text = Lines("M5 7.4V4.6h14v2.8M12 4.6v14.8M9 19.4h6");
    public static readonly Icon Eye = Lines("M2.2 12c2.4-4.4 5.7-6.6 9.8-6.6s7.4 2.2 9.8 6.6c-2.4 4.4-5.7 6.6-9.8 6.6S4.6 16.4 2.2 12z" + Ring(12, 12, 3));
    public static readonly Icon Delete = Lines("M4.2 6.6h15.6M9 6.6V3.8h6v2.8M6.2 6.6l1 13.8h9.6l1-13.8M10.2 10.4v6.2M13.8 10.4v6.2");
    public static readonly Icon Night = Lines("M19.9 14.4A8.5 8.5 0 1 1 9.6 4.1a6.9 6.9 0 0 0 10.3 10.3z");

    // ---- marks and moves
    public static readonly Icon Check = Lines("M4.4 12.6l5 5L19.8 6.8");
    public static readonly Icon Close = Lines("M5.6 5.6l12.8 12.8M18.4 5.6L5.6 18.4");
    public static readonly Icon Plus = Lines("M12 4.6v14.8M4.6 12h14.8");
    public static readonly Icon Minus = Lines("M4.6 12h14.8");
    public static readonly Icon Back = Lines("M14.8 4.8L7.6 12l7.2 7.2");
    public static readonly Icon Next = Lines("M9.2 4.8l7.2 7.2-7.2 7.2");
    public static readonly Icon Up = Lines("M4.8 15l7.2-7.2L19.2 15");
    public static readonly Icon Down = Lines("M4.8 9l7.2 7.2L19.2 9");
    public static readonly Icon Undo = Lines("M7.8 4.2L3.2 8.8l4.6 4.6M3.6 8.8H14a5.7 5.7 0 0 1 0 11.4H8.6");
    public static readonly Icon Duplicate = Lines(
        Box(8.4f, 8.4f, 12.4f, 12.4f, 2.4f) + "M15.6 5.2V5a1.8 1.8 0 0 0-1.8-1.8H5A1.8 1.8 0 0 0 3.2 5v8.8A1.8 1.8 0 0 0 5 15.6h.2");
    public static readonly Icon Search = Lines(Ring(10.6f, 10.6f, 6.8f) + "M15.6 15.6l5.2 5.2");
    public static readonly Icon Info = Both(Ring(12, 7.6f, 1.3f), Ring(12, 12, 9.2f) + "M12 11.6v5");
    public static readonly Icon Warning = Both(Ring(12, 17, 1.25f), "M12 3.4L21.8 20.4H2.2z M12 9.6v3.8");
    /// <summary>
    /// The corners are 45 degrees apart, so a turn of 22.5 puts two of them level on either side of
    /// the top and the octagon rests on a flat edge. A turn of 0 would stand it on a corner.
    /// </summary>
    public static readonly Icon Error = Lines(Polygon(12, 12, 9.8f, 8, 22.5f) + "M8.9 8.9l6.2 6.2M15.1 8.9l-6.2 6.2");
    public static readonly Icon Watch = Both("M10 7.2l6 3.5-6 3.5z", Box(2.8f, 3.8f, 18.4f, 13.8f, 2.2f) + "M7.6 20.8h8.8");
    public static readonly Icon Pin = Solid(
        "M12 2.4a7.2 7.2 0 0 1 7.2 7.2c0 4.6-4.4 8.2-7.2 12-2.8-3.8-7.2-7.4-7.2-12A7.2 7.2 0 0 1 12 2.4z" + Ring(12, 9.6f, 2.7f));
    public static readonly Icon You = Solid("M12 2.4l7.6 18.2L12 16.4l-7.6 4.2z");
    public static readonly Icon Map = Lines("M3.2 6.4l5.8-2.6 6 2.6 5.8-2.6v13.8L15 20.2l-6-2.6-5.8 2.6z M9 3.8v13.8M15 6.4v13.8");
    public static readonly Icon Clock = Lines(Ring(12, 12, 9.2f) + "M12 6.6V12l3.8 2.4");
    public static readonly Icon Home = Lines("M3.4 11.4L12 3.8l8.6 7.6M5.8 9.6v10.8h12.4V9.6M10 20.4v-5.8h4v5.8");
    public static readonly Icon Edit = Lines("M4 20l1-4.8L16.2 4a2.2 2.2 0 0 1 3.1 0l.7.7a2.2 2.2 0 0 1 0 3.1L8.8 19z M13.8 6.4l3.8 3.8");
    public static readonly Icon Pause = Solid(Box(5.4f, 4, 4.8f, 16, 1.4f) + Box(13.8f, 4, 4.8f, 16, 1.4f));
    public static readonly Icon Play = Solid("M6.6 3.6l14 8.4-14 8.4z");

    /// <summary>The icons for <c>&lt;sprite=0&gt;</c> to <c>&lt;sprite=3&gt;</c> in texts. Currencies keep their colours.</summary>
    public static readonly IReadOnlyList<TextIcon?> InTexts = [new(Cash, Ink.Cash), new(Gold, Ink.Gold), new(Gem, Ink.Gem), new(Experience, Ink.EmberLight)];

    /// <summary>
    /// Reads the public fields by reflection, so a new icon appears here without being listed.
    /// OfType drops InTexts, which is not an Icon; an icon in a private field or a property would
    /// be missing. Reflection promises no order.
    /// </summary>
    public static IEnumerable<Icon> All => typeof(Icons).GetFields().Select(entry => entry.GetValue(null)).OfType<Icon>();

    // ---- building paths

    static Icon Solid(string path) => new(path, "");
    static Icon Lines(string path) => new("", path);
    static Icon Both(string solid, string lines) => new(solid, lines);

    /// <summary>
    /// Two half circles, since an arc that ends where it begins draws nothing. Ring(12, 12, 3)
    /// gives M9 12a3 3 0 1 0 6 0a3 3 0 1 0 -6 0z, from the left end to the right and back. It runs
    /// anticlockwise, while Box and Polygon run clockwise, so a ring inside one of them cuts a hole
    /// even where the fill rule counts directions.
    /// </summary>
    static string Ring(float x, float y, float r) => T($"M{x - r} {y}a{r} {r} 0 1 0 {2 * r} 0a{r} {r} 0 1 0 {-2 * r} 0z");

    /// <summary>
    /// Goes clockwise from the left end of the top edge; x and y are the top left corner as it
    /// would be without rounding. Box(3, 5, 18, 15, 2) starts at 5, 5 and draws edges of 18 - 4 =
    /// 14 and 15 - 4 = 11 with an arc of radius 2 after each. The radius must not exceed half the
    /// width or height, or the edge lengths turn negative and the outline crosses itself.
    /// </summary>
    static string Box(float x, float y, float w, float h, float r) =>
        T($"M{x + r} {y}h{w - 2 * r}a{r} {r} 0 0 1 {r} {r}v{h - 2 * r}a{r} {r} 0 0 1 {-r} {r}")
        + T($"h{2 * r - w}a{r} {r} 0 0 1 {-r} {-r}v{2 * r - h}a{r} {r} 0 0 1 {r} {-r}z");

    /// <summary>
    /// Spreads the corners evenly and clockwise, beginning at the compass angle turn: 6 corners
    /// with turn 0 lie at 0, 60, 120, 180, 240 and 300 degrees. The float 360f keeps the division
    /// from being cut to whole degrees.
    /// </summary>
    static string Polygon(float x, float y, float r, int corners, float turn) =>
        Closed(Enumerable.Range(0, corners).Select(i => At(x, y, r, turn + 360f * i / corners)));

    /// <summary>
    /// Ten points 36 degrees apart, outer for even i and inner for odd: the tips are at 0, 72, 144,
    /// 216 and 288 degrees, with a notch halfway between. The count must be even, or two tips would
    /// meet where the outline closes.
    /// </summary>
    static string StarShape(float x, float y, float outer, float inner) =>
        Closed(Enumerable.Range(0, 10).Select(i => At(x, y, i % 2 == 0 ? outer : inner, 36f * i)));

    static string Cog(float x, float y, float outer, float inner, int teeth)
    {
        // Each tooth takes four points around the angle i * step. With 8 teeth the step is 45, so
        // the first goes from the inner radius at -15.3 degrees to the outer one at -9 and 9, then
        // back to the inner at 15.3. The next begins at 29.7, which leaves a root of 14.4 degrees.
        // The factors must stay below 0.5, or neighbouring teeth would overlap.
        float step = 360f / teeth;
        return Closed(Enumerable.Range(0, teeth).SelectMany(i => new[]
        {
            At(x, y, inner, (i - 0.34f) * step), At(x, y, outer, (i - 0.2f) * step), At(x, y, outer, (i + 0.2f) * step), At(x, y, inner, (i + 0.34f) * step),
        }));
    }

    /// <summary>
    /// Each spoke is an open line with its own M, so it has no area to fill and only shows in a
    /// line path. Five spokes are 72 degrees apart and the first points up, in Wheel from y = 10.1
    /// to 5.5.
    /// </summary>
    static string Spokes(float x, float y, float from, float to, int count) => string.Concat(Enumerable.Range(0, count).Select(i =>
    {
        var (a, b) = (At(x, y, from, 360f * i / count), At(x, y, to, 360f * i / count));
        return T($"M{a.X} {a.Y}L{b.X} {b.Y}");
    }));

    /// <summary>A point at a compass angle: 0 is up, 90 is right.</summary>
    static Vector2 At(float x, float y, float r, float angle) => new(x + r * MathF.Sin(angle * Maths.Radians), y - r * MathF.Cos(angle * Maths.Radians));

    /// <summary>
    /// The z draws the last side, so the first point must not be repeated at the end: 12, 2 then
    /// 20, 7 then 20, 17 give M12 2L20 7L20 17z.
    /// </summary>
    static string Closed(IEnumerable<Vector2> points) => "M" + string.Join("L", points.Select(p => T($"{p.X} {p.Y}"))) + "z";
    /// <summary>
    /// Paths need a point as decimal mark whatever the device's language: with a comma, 8.9 would
    /// become 8,9 and be read as two numbers. The parameter type matters, because a
    /// FormattableString is not yet formatted when it arrives, whereas an ordinary interpolated
    /// string would already have used the current culture.
    /// </summary>
    static string T(FormattableString text) => text.ToString(CultureInfo.InvariantCulture);
}
