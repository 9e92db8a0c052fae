/*
 * Offers exhausts, towbars, two kinds of hood and country flags, one kind at a time. The buttons
 * made in Build lead to Select, which moves the camera and then offers either a type of part or
 * the flags. Tab numbers double as CarPartType values, with the flags after them, so table, enum
 * and FlagTab must agree. Enabled also listens for the player's country, which may arrive later
 * and changes the order of the flags, and Disabled stops listening.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>Bolt-on parts, and the flag.</summary>
public sealed class CarPartsPanelController : WorkshopPanel
{
    const int FlagTab = 4; // after one tab for each type of part

    static readonly Icon
        exhaust = new("", "M2.6 9.6h10.6v6.6H2.6M13.2 9.6a1.7 3.3 0 0 1 0 6.6a1.7 3.3 0 0 1 0-6.6"
            + "M17.4 8.6c1.5-1.2 2.8-.2 4.2-1.3M17.8 12.9c1.4-1.2 2.6-.2 4-1.3M17.4 17.2c1.5-1.2 2.8-.2 4.2-1.3"),
        towbar = new("M13.4 6.4a3.3 3.3 0 1 0 6.6 0a3.3 3.3 0 1 0-6.6 0z", "M2.8 17.4h9.6a4.3 4.3 0 0 0 4.3-4.3V9.8M2.8 13.8v7.2"),
        frontHood = new("", "M3 19.4L6.2 5.6h11.6L21 19.4z M9 13.4l.9-3.4h4.2l.9 3.4z"),
        roofHood = new("", "M2.6 18.6c2.2-5.6 5-8.4 9.4-8.4s7.2 2.8 9.4 8.4z M9.4 10.2l.8-4.4h5.2l-1 4.4"),
        flag = new("", "M5 2.8v18.4M5 4.4c4.4-2.4 8.4 2.4 14.4 0v9.8c-6 2.4-10-2.4-14.4 0");

    /// <summary>
    /// The index of an entry is cast to CarPartType and back, so the first four must keep the order
    /// of that enum and the flag must stay at FlagTab.
    /// </summary>
    static readonly (string Name, Icon Icon, CustomizationViewType View, CameraFocusAnchor Anchor)[] tabs =
    [
        ("Exhaust", exhaust, CustomizationViewType.CloseRear, CameraFocusAnchor.Exhaust),
        ("Towbar", towbar, CustomizationViewType.CloseRear, CameraFocusAnchor.Towbar),
        ("Front Hood", frontHood, CustomizationViewType.TopFront, CameraFocusAnchor.FrontHood),
        ("Head Hood", roofHood, CustomizationViewType.Top, CameraFocusAnchor.HeadHood),
        ("Flag", flag, CustomizationViewType.SideFront, CameraFocusAnchor.Flag),
    ];

    PlaceLook[] buttons = [];
    /// <summary>
    /// The tab on show, so that the arrival of the country can tell whether the flags are being
    /// looked at.
    /// </summary>
    int open;

    public static CarPartsPanelController Build(Area screen)
    {
        var tools = screen.ToolPanel("Parts", 2);
        return tools.Object.Add<CarPartsPanelController>(panel =>
            panel.buttons = [.. tabs.Select((tab, index) => tools.Place(tab.Name, tab.Icon, () => panel.Select(index)))]);
    }

    protected override void Enabled()
    {
        // The event is static and would keep calling a closed panel, so Disabled has to remove the
        // same handler.
        APIManager.OnCountryIso2Ready += HandleCountryIso2Ready;
        ReadFlagsAhead();
        // A car that is not electric, or has no data, keeps the tab. If an electric car's data
        // names exhaust 7, the tab is hidden while the car wears 7 and shown while it wears 12.
        bool hasExhaust = Values.carScriptableData is not { vehicleType: VehicleType.EV } electric
            || Values.ExhaustId != electric.exhaustId; // one that was sold for an electric car can still be removed
        buttons[(int)CarPartType.Exhaust].Object.SetActive(hasExhaust);
        // Starts with the first tab that is visible.
        Select((int)(hasExhaust ? CarPartType.Exhaust : CarPartType.Towbar));
    }

    /// <summary>Reads the flags' pictures in the background before the player opens the list: about two hundred, a millisecond each.</summary>
    static void ReadFlagsAhead()
    {
        // The names are collected before the worker starts, so the background work touches neither
        // the database nor the car. Flags without an item or picture are left out.
        string[] pictures = [.. References.FlagsDatabase!.flags.Select(static flag => flag?.store?.icon).OfType<string>()];
        Worker.Run(() => Array.ForEach(pictures, static picture => CarContent.Picture(picture)));
    }

    protected override void Disabled() => APIManager.OnCountryIso2Ready -= HandleCountryIso2Ready;

    /// <summary>Rebuilds the list, because the flag of the player's country comes first.</summary>
    void HandleCountryIso2Ready(string iso2)
    {
        // The code passed in is not needed, since SelectFlagMode reads the country from
        // UserDetails. On another tab nothing has to be done, because the list is built anew when
        // the flags are opened.
        if (open == FlagTab) Select(FlagTab);
    }

    /// <summary>
    /// The one way to change tabs, also used to rebuild the open one. It records the tab, marks its
    /// button and points the camera before the new list is offered.
    /// </summary>
    void Select(int tab)
    {
        TurnPage();
        open = tab;
        for (int i = 0; i < buttons.Length; i++) buttons[i].IsHere = i == tab;
        Look(tabs[tab].View, tabs[tab].Anchor);
        if (tab == FlagTab) SelectFlagMode();
        else SelectCarPartType((CarPartType)tab);
    }

    void SelectCarPartType(CarPartType type)
    {
        List<CarPartData> parts = [.. References.CarPartsDatabase!.GetPartsByType(type).OfType<CarPartData>()];
        // The other types start with an entry of id -1 that takes the part off. Exhausts get none,
        // so one exhaust can only be exchanged for another.
        if (type != CarPartType.Exhaust) parts.Insert(0, new() { netId = -1, partType = type });
        // The callbacks share this list with the choices, so a position means the same part in
        // both. The label with No is for the entry without a store item.
        Offer(new()
        {
            Choices = [.. parts.Select(part => new PartChoice(part.store, part.store is null ? $"No {tabs[(int)type].Name}" : ""))],
            Worn = () => Found(parts.FindIndex(part => part.netId == GetCurrent(type))),
            Preview = index => SetCurrent(type, parts[index].netId),
        });
    }

    void SelectFlagMode()
    {
        // Position 0 is the entry for no flag and stays there, which makes position 1 the first
        // real flag.
        List<FlagData> flags = [new() { netId = -1 }, .. References.FlagsDatabase!.flags.OfType<FlagData>()];
        // The search ignores case, so country SE finds se_flag. The pattern asks for more than 1
        // because -1 means not found, 0 is no flag and 1 is already in front.
        if (UserDetails.Instance?.CountryIso2 is { Length: > 0 } country
            && flags.FindIndex(flag => string.Equals(flag.flagTexture, country + "_flag", StringComparison.OrdinalIgnoreCase)) is > 1 and var own)
        {
            var flag = flags[own];
            // Removing before inserting keeps the list the same length. A flag at 57 goes to 1,
            // and those from 1 to 56 move down by one place.
            flags.RemoveAt(own);
            flags.Insert(1, flag);
        }
        // Offered after the move, so that choices, worn flag and preview use the same order. A
        // flag id that is not in the list is shown as no flag.
        Offer(new()
        {
            Choices = [.. flags.Select(static flag => new PartChoice(flag.store, flag.store is null ? "No Flag" : ""))],
            Worn = () => [Math.Max(flags.FindIndex(flag => flag.netId == Values.FlagId), 0)],
            Preview = index => Values.FlagId = flags[index].netId,
            IsNeverForAdvert = true,
        });
    }

    static int GetCurrent(CarPartType type) => type switch
    {
        CarPartType.Exhaust => Values.ExhaustId,
        CarPartType.Towbar => Values.TowbarId,
        CarPartType.FrontHood => Values.FrontHoodId,
        _ => Values.HeadHoodId,
    };

    /// <summary>
    /// Must match GetCurrent, since the worn part is found by reading back what is written here.
    /// </summary>
    static void SetCurrent(CarPartType type, int id)
    {
        switch (type)
        {
            case CarPartType.Exhaust: Values.ExhaustId = id; break;
            case CarPartType.Towbar: Values.TowbarId = id; break;
            case CarPartType.FrontHood: Values.FrontHoodId = id; break;
            default: Values.HeadHoodId = id; break;
        }
    }
}
