/*
 * Lets the player choose brake discs and calipers and set the disc diameter and caliper rotation.
 * Build makes the two pages and the sliders and connects them to the panel; SelectCategory then
 * shows the slider of the open page and offers its parts. Parts are previewed by writing an id to
 * Values, while the sliders write their measure and report it through TellProperties. That method
 * compares both measures with the initial fields, so UpdateBaseline has to run whenever the saved
 * state changes.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>Brake discs and their diameter, calipers and their position. The rims are hidden meanwhile.</summary>
public sealed class BrakeCaliperPanelController : WorkshopPanel
{
    const float SmallestDisc = 200, LargestDisc = 400; // mm

    Choice page = null!;
    StepperSlider discDiameterSlider = null!, caliperRotationSlider = null!;
    float initialDiscDiameter, initialCaliperRotation; // as they are saved

    public static BrakeCaliperPanelController Build(Area screen)
    {
        var tools = screen.ToolPanel("Brakes", 18);
        var page = tools.Segments(0, "Discs", "Calipers");
        var (diameter, rotation) = (tools.Adjust("Diameter", SmallestDisc, LargestDisc, 245, "mm"), tools.Adjust("Rotation", 0, 360, 0, "°"));
        return tools.Object.Add<BrakeCaliperPanelController>(panel =>
        {
            (panel.page, panel.discDiameterSlider, panel.caliperRotationSlider) = (page, diameter, rotation);
            page.Changed += _ => panel.SelectCategory();
            diameter.onValueChanged += panel.OnDiscDiameterChanged;
            rotation.onValueChanged += panel.OnCaliperRotationChanged;
        });
    }

    protected override void Enabled()
    {
        // Sets the baseline and the sliders from the car before anything is shown, so that later
        // changes are measured against this visit.
        RefreshSliders();
        Look(CustomizationViewType.Wheel, CameraFocusAnchor.FrontLeftWheel);
        // Sets the page silently, because SelectCategory is called right after and would otherwise
        // run twice when the page changes.
        page.SetWithoutNotifying(0);
        SelectCategory();
    }

    void SelectCategory()
    {
        TurnPage();
        bool isDiscSelected = page.Chosen == 0;
        // The parent is switched rather than the slider, so that the whole row disappears with it.
        discDiameterSlider.Object.Parent!.SetActive(isDiscSelected);
        caliperRotationSlider.Object.Parent!.SetActive(!isDiscSelected);
        if (isDiscSelected) SelectDiscCategory();
        else SelectCaliperCategory();
    }

    void SelectDiscCategory()
    {
        var brakes = References.BrakeDatabase!;
        // Positions in the choices are positions in the catalogue list. An empty entry therefore
        // keeps its place, and its missing netId equals no worn id.
        Offer(new()
        {
            Choices = [.. brakes.brakeDiscs.Select(static disc => new PartChoice(disc?.store))],
            Worn = () => Found(brakes.brakeDiscs.FindIndex(disc => disc?.netId == Values.BrakeDiscId)),
            Preview = index => Values.BrakeDiscId = brakes.brakeDiscs[index]!.netId,
        });
    }

    void SelectCaliperCategory()
    {
        // Works like the discs, with positions in the list of calipers and the caliper's own id.
        var brakes = References.BrakeDatabase!;
        Offer(new()
        {
            Choices = [.. brakes.brakeCalipers.Select(static caliper => new PartChoice(caliper?.store))],
            Worn = () => Found(brakes.brakeCalipers.FindIndex(caliper => caliper?.netId == Values.BrakeCaliperId)),
            Preview = index => Values.BrakeCaliperId = brakes.brakeCalipers[index]!.netId,
        });
    }

    // ---- measures

    void OnDiscDiameterChanged(float diameter)
    {
        Values.BrakeDiscDiameter = diameter;
        TellProperties();
    }

    void OnCaliperRotationChanged(float rotation)
    {
        Values.BrakeCaliperRotation = rotation;
        TellProperties();
    }

    /// <summary>
    /// Both measures are compared, whichever page is open, so one report covers a change on the
    /// other page too. When both are back at their initial values, null is told and no change is
    /// left to confirm.
    /// </summary>
    void TellProperties()
    {
        // Compares with a tolerance, since slider values are floats and may miss the initial value
        // by a rounding error.
        bool isDirty = !Maths.Approximately(Values.BrakeDiscDiameter, initialDiscDiameter)
            || !Maths.Approximately(Values.BrakeCaliperRotation, initialCaliperRotation);
        // Copied now, because Repeat may run after Values has been set back and must still know
        // what the player had chosen.
        var (diameter, rotation) = (Values.BrakeDiscDiameter, Values.BrakeCaliperRotation);
        Tell(isDirty ? new() { About = "Brakes", AsksAlways = true, Kept = UpdateBaseline, Reverted = RefreshSliders, Repeat = Repeat } : null);

        void Repeat()
        {
            discDiameterSlider.SetValue(diameter);
            caliperRotationSlider.SetValue(rotation);
        }
    }

    /// <summary>
    /// Takes the current measures as the saved ones, after which TellProperties finds no
    /// difference.
    /// </summary>
    public void UpdateBaseline() => (initialDiscDiameter, initialCaliperRotation) = (Values.BrakeDiscDiameter, Values.BrakeCaliperRotation);

    /// <summary>
    /// Also the answer to Reverted. It takes whatever Values holds as the new baseline, so Values
    /// must already be back at the saved state when it is called.
    /// </summary>
    public void RefreshSliders()
    {
        UpdateBaseline();
        float factoryDisc = Values.carScriptableData?.brakeDiscDiameter ?? 0; // can be above the usual range, behind large rims
        // The range comes before the value, so that a large disc has its place on the slider. A
        // factory disc of 420 mm gives 200 to 420; one of 350 mm, or a car without data, leaves
        // 200 to 400.
        discDiameterSlider.slider.SetRange(SmallestDisc, MathF.Max(LargestDisc, factoryDisc));
        // Silent, since this shows the car's own values and must not report them as a change.
        discDiameterSlider.SetValue(initialDiscDiameter, notify: false);
        caliperRotationSlider.SetValue(initialCaliperRotation, notify: false);
    }
}
