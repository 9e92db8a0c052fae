/*
 * Holds references to the gauge, nitro bar, gear plate and lamp row, and builds all four as
 * children of one object. New creates that object and fills the fields; afterwards DriversReadings
 * finds this component on its own object and writes through it.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Hud;

/// <summary>The car's instruments, in the lower right corner and the lower middle. Whoever knows the car writes its numbers here.</summary>
public sealed class DrivingReadout : Component
{
    [Needed] public Gauge Gauge = null!;
    [Needed] public NitroBar Nitro = null!;
    [Needed] public GearPlate Lever = null!;
    [Needed] public LampRow Lamps = null!;

    /// <summary>Places the instruments on a canvas.</summary>
    public static DrivingReadout New(Area screen)
    {
        // Assigned inside the callback, so the return below relies on Build having run it by then.
        DrivingReadout readout = null!;
        Templates.Build(() =>
        {
            // The margins are applied here once, so the offsets below count from the inset area
            // and not from the screen edge.
            var place = screen.Child("Readout").Fill(Surfaces.Margin, 0, Surfaces.Margin, Surfaces.Margin);
            readout = place.Object.Add<DrivingReadout>();
            readout.Gauge = place.Child<Gauge>();
            readout.Gauge.Area.Hang(At.BottomRight, Gauge.Size, Gauge.Size, x: 2);
            readout.Nitro = place.Child<NitroBar>();
            readout.Nitro.Area.Hang(At.BottomRight, NitroBar.Width, NitroBar.Height, x: 203, y: -1);
            readout.Lever = place.Child<GearPlate>();
            readout.Lever.Area.Hang(At.BottomRight, GearPlate.Size, GearPlate.WithOthers, x: 235);
            readout.Lamps = place.Child<LampRow>();
            readout.Lamps.Area.Hang(At.Bottom);
        });
        return readout;
    }
}
