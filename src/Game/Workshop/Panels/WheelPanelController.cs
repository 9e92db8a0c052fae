/*
 * Lets the player preview rims and tyre sizes on the current car, for both axles or one. The
 * stepper sets CurrentRimMode, and rim taps and drum turns then pass through Change, which writes
 * only to the axles that mode covers. Tyre sizes are also limited to the wheel arch and compared
 * with a saved baseline, and the result is told to the session as a change to keep, undo or
 * repeat. Enabled must take the baseline before any size is changed, because unsaved tyres are
 * judged against it.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>The wheels that a rim, tyre or colour is applied to.</summary>
public enum RimApplicationMode { Both, Front, Rear, Left, Right }

/// <summary>The sizes of tyres on offer, as they are printed on their walls.</summary>
public static class TireOptions
{
    /// <summary>
    /// Seventeen steps of 10 from 175, so 175 to 335. The drums hand back an index into these
    /// arrays, so they must stay in the order in which the drums show them.
    /// </summary>
    public static readonly int[] availableWidths = [.. Enumerable.Range(0, 17).Select(static step => 175 + step * 10)]; // mm
    /// <summary>
    /// Nine steps of 5, from 25 to 65. FitIntoArch lowers the sidewall by the same 5 and stops at
    /// the first entry, so the step and the ascending order must match it.
    /// </summary>
    public static readonly int[] availableAspectRatios = [.. Enumerable.Range(0, 9).Select(static step => 25 + step * 5)]; // %
    /// <summary>
    /// Range takes a start and a count, so this is 14 to 22. The first entry is the smallest rim
    /// that FitIntoArch goes down to.
    /// </summary>
    public static readonly int[] availableDiameters = [.. Enumerable.Range(14, 9)]; // inches
}

/// <summary>Rims, and the size of the tyres, for both axles or one.</summary>
public sealed class WheelPanelController : WorkshopPanel
{
    SelectionPanelController placement = null!;
    Choice widthScroll = null!, aspectRatioScroll = null!, diameterScroll = null!;
    /// <summary>
    /// The rimId in these is ignored when they are compared; only the tyre sizes count.
    /// </summary>
    WheelConfig baselineFront, baselineRear; // as they are saved

    public RimApplicationMode CurrentRimMode { get; private set; }

    public static WheelPanelController Build(Area screen)
    {
        var tools = screen.ToolPanel("Tyres");
        var placement = tools.Stepper("Both", "Front", "Rear");
        var drums = tools.Row(8);
        Choice Drum(string name, string unit, int[] sizes) =>
            drums.Drum(name, unit, 0, [.. sizes.Select(static size => size.ToString(CultureInfo.InvariantCulture))]);
        // The widgets are assigned inside this callback, together with their handlers, because
        // Enabled and the refresh methods use them without a null check.
        return tools.Object.Add<WheelPanelController>(panel =>
        {
            panel.placement = placement;
            panel.widthScroll = Drum("Width", "MM", TireOptions.availableWidths);
            panel.aspectRatioScroll = Drum("Sidewall", "%", TireOptions.availableAspectRatios);
            panel.diameterScroll = Drum("Rim", "INCH", TireOptions.availableDiameters);
            // The stepper's index is cast straight to the enum, so its labels must keep the order
            // of the first three members: 0 Both, 1 Front, 2 Rear.
            placement.OnSelectionChanged += (mode, _) => panel.OnWheelPlacementModeChanged((RimApplicationMode)mode);
            panel.widthScroll.Changed += index => panel.Resize(size => size with { tireWidth = TireOptions.availableWidths[index] });
            panel.aspectRatioScroll.Changed += index => panel.Resize(size => size with { tireAspectRatio = TireOptions.availableAspectRatios[index] });
            panel.diameterScroll.Changed += index => panel.Resize(size => size with { tireDiameter = TireOptions.availableDiameters[index] });
        });
    }

    protected override void Enabled()
    {
        // Silent, so the handler does not run here; it is called once below, after the baseline
        // has been taken.
        placement.SetSelection(0, silent: true);
        UpdateBaseline();
        OnWheelPlacementModeChanged(RimApplicationMode.Both);
    }

    void OnWheelPlacementModeChanged(RimApplicationMode mode)
    {
        // Goes first, so that previews are undone while the old mode still applies, and the drums
        // and the list below then read the car as it is afterwards.
        TurnPage();
        CurrentRimMode = mode;
        Look(CustomizationViewType.Wheel, GetWheelAnchorForMode(mode));
        RefreshTireScrollsForMode();
        RefreshRimList();
    }

    public void RefreshRimList()
    {
        // Choices are built in the order of this list, so an index from the list below is also an
        // index into rims; Preview and Find rely on that.
        var rims = References.RimDatabase!.Rims!;
        // With rim 2 in front and rim 5 at the rear, Worn gives 2 and 5. Marked gives 2 for Front,
        // 5 for Rear and nothing for Both, since no single rim is on both axles.
        Offer(new()
        {
            Choices = [.. rims.Select(static rim => new PartChoice(rim!.store))],
            Preview = index => OnRimChanged(rims[index]!.netId),
            Worn = () => Values.FrontWheel.rimId == Values.RearWheel.rimId ? Find(Values.FrontWheel) : Find(Values.FrontWheel).Concat(Find(Values.RearWheel)),
            Marked = () => CurrentRimMode switch
            {
                RimApplicationMode.Front => Find(Values.FrontWheel),
                RimApplicationMode.Rear => Find(Values.RearWheel),
                _ => Values.FrontWheel.rimId == Values.RearWheel.rimId ? Find(Values.FrontWheel) : [],
            },
        });

        // An id that is not in the database gives −1, which Found turns into an empty list, so
        // nothing is marked.
        int[] Find(WheelConfig wheel) => Found(rims.FindIndex(rim => rim!.netId == wheel.rimId));
    }

    public static CameraFocusAnchor GetWheelAnchorForMode(RimApplicationMode mode) => mode switch
    {
        RimApplicationMode.Rear => CameraFocusAnchor.RearLeftWheel,
        RimApplicationMode.Right => CameraFocusAnchor.FrontRightWheel,
        _ => CameraFocusAnchor.FrontLeftWheel,
    };

    public void OnRimChanged(int newRimId) => Change(wheel => wheel with { rimId = newRimId });

    /// <summary>
    /// Calls the function once for each axle covered, with that axle's own values, so whatever it
    /// leaves alone stays different between front and rear.
    /// </summary>
    void Change(Func<WheelConfig, WheelConfig> change)
    {
        if (CurrentRimMode is RimApplicationMode.Both or RimApplicationMode.Front) Values.FrontWheel = change(Values.FrontWheel);
        if (CurrentRimMode is RimApplicationMode.Both or RimApplicationMode.Rear) Values.RearWheel = change(Values.RearWheel);
    }

    // ---- tyres

    WheelConfig Shown => CurrentRimMode == RimApplicationMode.Rear ? Values.RearWheel : Values.FrontWheel;

    /// <summary>When both axles are selected, both get the complete size that is shown.</summary>
    void Resize(Func<WheelConfig, WheelConfig> change)
    {
        // Starts from the axle on display, which is the front one for Both, and fits the size
        // before it is written to the car.
        var size = FitIntoArch(change(Shown));
        // Copies the whole size but keeps each axle's rim. For Both, with 205/55 R16 in front and
        // 225/50 R16 at the rear, choosing width 215 puts 215/55 R16 on both if it fits.
        Change(wheel => size with { rimId = wheel.rimId });
        TellTires();
    }

    void TellTires()
    {
        // The drums are set again because fitting may have lowered the sidewall or the rim
        // diameter below what the player selected.
        RefreshTireScrollsForMode();
        // Copied into locals so that Repeat puts on the sizes of this moment, even if the car's
        // values have been undone by then.
        var (front, rear) = (Values.FrontWheel, Values.RearWheel);
        // Null once both axles are back at their baseline sizes, which tells the session that
        // there is nothing to keep.
        Tell(HasAnyUnsavedTireChanges
            ? new() { About = "Tyres", AsksAlways = true, Kept = UpdateBaseline, Reverted = RefreshTireScrollsForMode, Repeat = () => PutOn(front, rear) } : null);
    }

    void PutOn(WheelConfig front, WheelConfig rear)
    {
        // Only the tyre size is repeated. The rim comes from the car as it is now, so a rim
        // selected in the meantime survives.
        Values.FrontWheel = front with { rimId = Values.FrontWheel.rimId };
        Values.RearWheel = rear with { rimId = Values.RearWheel.rimId };
        TellTires();
    }

    /// <summary>Makes a tyre fit into the wheel arch: lowers the sidewall, and if that is not enough, the rim diameter.</summary>
    static WheelConfig FitIntoArch(WheelConfig wheel)
    {
        const float room = 0.03f; // metres of clearance around the stock tyre
        if (Values.carScriptableData is not { } model) return wheel;
        // A stock radius of 0.32 m allows up to 0.35 m. A tyre still larger at the lowest sidewall
        // and the smallest rim is returned as it is.
        float largest = model.wheelRadius + room;
        while (wheel.MeasureRadius() > largest && wheel.tireAspectRatio > TireOptions.availableAspectRatios[0]) wheel.tireAspectRatio -= 5;
        while (wheel.MeasureRadius() > largest && wheel.tireDiameter > TireOptions.availableDiameters[0]) wheel.tireDiameter--;
        return wheel;
    }

    public bool HasAnyUnsavedTireChanges => !HasSameTires(Values.FrontWheel, baselineFront) || !HasSameTires(Values.RearWheel, baselineRear);
    /// <summary>
    /// Both rim ids are set to 0 on copies, so a different rim alone does not count as a tyre
    /// change.
    /// </summary>
    static bool HasSameTires(WheelConfig a, WheelConfig b) => a with { rimId = 0 } == b with { rimId = 0 };

    public void UpdateBaseline() => (baselineFront, baselineRear) = (Values.FrontWheel, Values.RearWheel);

    /// <summary>A size that is not in the lists stays on the car until the player selects another one.</summary>
    public void RefreshTireScrollsForMode()
    {
        var size = Shown;
        // IndexOf gives −1 for a size that is not on offer. Setting it without notifying keeps
        // Resize from running and writing to the car.
        widthScroll.SetWithoutNotifying(Array.IndexOf(TireOptions.availableWidths, size.tireWidth));
        aspectRatioScroll.SetWithoutNotifying(Array.IndexOf(TireOptions.availableAspectRatios, size.tireAspectRatio));
        diameterScroll.SetWithoutNotifying(Array.IndexOf(TireOptions.availableDiameters, size.tireDiameter));
    }
}
