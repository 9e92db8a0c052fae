/*
 * Lets the player try strobes, lightbars and neon, and set the colour and strobe groups where the
 * light has them. A step of the type selector runs SelectCarLightType, which builds the list for
 * that type and offers it. Previews, colours and groups are written to Values, and ShowTools then
 * brings the tools in line with them. Most members look at currentSelectedType to find the right
 * value, so it must be set before they are used. TellColor compares with Saved to decide whether a
 * change is to be confirmed and paid.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Workshop.Colors;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>Strobes, lightbars and underbody neon, some with a colour that the player can change.</summary>
public sealed class CarLightsPanelController : WorkshopPanel
{
    SelectionPanelController lightType = null!;
    /// <summary>
    /// The position in this array is also the bit in StrobeGroupMask: Inner is bit 0 and Outer is
    /// bit 1.
    /// </summary>
    SwitchLook[] strobeGroups = [];
    Area selectionForStrobe = null!;
    Tintwell colorPicker = null!;

    CarLightType currentSelectedType;
    List<CarLightData> lights = [];
    NetworkColor? triedColor; // chosen for a light that is not bought yet, and passed on to the next one that is tried

    public static CarLightsPanelController Build(Area screen)
    {
        var tools = screen.ToolPanel("Lights");
        var type = tools.Stepper("Strobe", "Lightbar", "Neon");
        var groups = tools.Row(8);
        return tools.Object.Add<CarLightsPanelController>(panel =>
        {
            (panel.lightType, panel.selectionForStrobe) = (type, groups);
            panel.strobeGroups = [groups.Switch("Inner", false), groups.Switch("Outer", false)];
            panel.colorPicker = Tintwell.Build(tools);
            // The steps must follow the order of CarLightType, since the index is cast to it.
            type.OnSelectionChanged += (index, _) => panel.SelectCarLightType((CarLightType)index);
            panel.colorPicker.onColorChange += panel.OnColorChanged;
            panel.colorPicker.onEditEnd += panel.TellColor;
            for (int i = 0; i < panel.strobeGroups.Length; i++)
            {
                // Each handler needs its own copy, because the lambdas would otherwise share the
                // loop variable and all see its last value.
                int group = i;
                panel.strobeGroups[i].Button.Clicked += () => panel.OnStrobeTypeSelected(group);
            }
        });
    }

    protected override void Enabled()
    {
        // Silent, because the call below selects the type and would otherwise be repeated.
        lightType.SetSelection(0, silent: true);
        SelectCarLightType(CarLightType.StrobeLight);
    }

    void SelectCarLightType(CarLightType type)
    {
        // A colour tried on one type of light is forgotten when the type changes, so it cannot
        // pass from a strobe to a neon.
        TurnPage();
        (currentSelectedType, triedColor) = (type, null);
        switch (type)
        {
            case CarLightType.StrobeLight: Look(CustomizationViewType.DirectFront, CameraFocusAnchor.StrobeLights); break;
            case CarLightType.Lightbar: Look(CustomizationViewType.Top, CameraFocusAnchor.Lightbar); break;
            default: Look(CustomizationViewType.Default); break;
        }
        // An entry with id -1 and no store item goes first and stands for no light. The list is
        // thus never empty, which lets the code below fall back on position 0.
        lights = [new() { netId = -1, lightType = type }, .. References.CarLightsDatabase!.GetLightsByType(type).OfType<CarLightData>()];
        // Worn turns a failed search, -1, into 0, so an id that the catalogue does not have is
        // shown as no light.
        Offer(new()
        {
            Choices = [.. lights.Select(light => new PartChoice(light.store, light.store is null ? $"No {lightType.GetCurrentValue()}" : ""))],
            Worn = () => [Math.Max(lights.FindIndex(light => light.netId == CurrentId), 0)],
            Preview = index => OnCarLightChanged(lights[index]),
            Reverted = ShowTools,
        });
        ShowTools();
    }

    int CurrentId => currentSelectedType switch
    {
        CarLightType.StrobeLight => Values.StrobeLightId,
        CarLightType.Lightbar => Values.LightbarId,
        _ => Values.NeonLightId,
    };

    /// <summary>
    /// The hasCustomColor flag and the price of a colour change are read from here.
    /// </summary>
    CarLightData currentLightData => lights.Find(light => light.netId == CurrentId) ?? lights[0];

    /// <summary>
    /// The id is written before the colour and the tools are handled, because ShowTools reads it
    /// back through CurrentId.
    /// </summary>
    void OnCarLightChanged(CarLightData light)
    {
        switch (currentSelectedType)
        {
            case CarLightType.StrobeLight:
                // Bits 0 and 1 are the two groups. A mask of 0 becomes 1, which turns on Inner,
                // while a mask of 2 stays as it is. Taking the light off leaves the mask alone.
                if (light.netId >= 0 && (Values.StrobeGroupMask & 3) == 0) Values.StrobeGroupMask = 1; // without an active group the light would stay dark
                Values.StrobeLightId = light.netId;
                break;
            case CarLightType.Lightbar: Values.LightbarId = light.netId; break;
            default: Values.NeonLightId = light.netId; break;
        }
        bool isOwned = light.netId == SavedLight.Id || PartExchange.GetDisplayPrice(light.store) < 1; // then a new colour costs extra
        // The tried colour follows to a light that has yet to be bought. On one that is saved or
        // costs nothing it is not applied, so a mere preview there causes no charge.
        if (triedColor is { } color && !isOwned) OnColorChanged(color);
        ShowTools();
    }

    /// <summary>
    /// Brings the tools in line with Values and is also run after a change is reverted. The groups
    /// need a strobe on the car, and the picker a light that can be coloured.
    /// </summary>
    void ShowTools()
    {
        bool isStrobe = currentSelectedType == CarLightType.StrobeLight;
        selectionForStrobe.Object.SetActive(isStrobe && CurrentId >= 0);
        // The shift comes before the mask: with 2, which is binary 10, Inner is off and Outer is
        // on.
        for (int i = 0; i < strobeGroups.Length; i++) strobeGroups[i].IsOn = (Values.StrobeGroupMask >> i & 1) != 0;
        colorPicker.Object.SetActive(currentLightData.hasCustomColor && CurrentId >= 0);
        colorPicker.SetWithoutNotifying(Color);
    }

    // ---- settings of the light on the car

    (int Id, NetworkColor Color) SavedLight => currentSelectedType switch
    {
        CarLightType.StrobeLight => (Saved.strobeLightId, new(Saved.strobeLightColorHex)),
        CarLightType.Lightbar => (Saved.lightbarId, NetworkColor.White),
        _ => (Saved.neonLightId, new(Saved.neonLightColorHex)),
    };

    /// <summary>
    /// A lightbar reads as white here and in SavedLight, so it can never seem to have a new colour.
    /// </summary>
    NetworkColor Color => currentSelectedType switch
    {
        CarLightType.StrobeLight => new(Values.StrobeLightColor),
        CarLightType.Neon => new(Values.NeonLightColor),
        _ => NetworkColor.White,
    };

    /// <summary>
    /// A lightbar has no colour value to write, so nothing happens for it.
    /// </summary>
    void OnColorChanged(NetworkColor color)
    {
        if (currentSelectedType == CarLightType.StrobeLight) Values.StrobeLightColor = color.ToColor();
        else if (currentSelectedType == CarLightType.Neon) Values.NeonLightColor = color.ToColor();
    }

    /// <summary>Toggles a strobe group. The last active one cannot be switched off.</summary>
    public void OnStrobeTypeSelected(int groupIndex)
    {
        // The shift comes before the exclusive or. With Inner on, mask 1, pressing Outer gives 1 ^
        // 2 = 3; pressing Inner again gives 0 and is ignored below.
        int mask = Values.StrobeGroupMask ^ 1 << groupIndex;
        if ((mask & 3) == 0) return;
        Values.StrobeGroupMask = mask;
        ShowTools();
        TellColor();
    }

    /// <summary>A new colour costs something only on the light that is already saved; a previewed light includes its colour.</summary>
    void TellColor()
    {
        var saved = SavedLight;
        // Runs when a colour edit ends and after a group is toggled. On a previewed light the
        // colour is remembered for the next one; on the saved light it is cleared.
        triedColor = CurrentId == saved.Id ? null : Color;
        bool hasOtherColor = CurrentId == saved.Id && Color != saved.Color;
        if (!hasOtherColor && Values.StrobeGroupMask == Saved.strobeGroupMask)
        {
            Tell(null);
            return;
        }
        // If colour and groups have both changed, the colour gives the name and the price. A
        // change of groups alone adds no charge but still has to be confirmed.
        var change = new LookChange { About = hasOtherColor ? "New color" : "Strobe groups", AsksAlways = true, Reverted = ShowTools };
        if (hasOtherColor) change.Exchange.Charge(CurrencyType.Cash, currentLightData.colorChangeCost);
        Tell(change);
    }
}
