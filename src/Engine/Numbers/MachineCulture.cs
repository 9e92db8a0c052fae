using System.Globalization;
using System.Runtime.CompilerServices;

namespace Kestrava.Engine.Numbers;

/// <summary>
/// Each machine writes figures as its owner is used to: 14.000,5 or 14 000,5. The game writes 14,000.5 everywhere, in tables, in shaders and in texts,
/// which <see cref="Interface.Wording"/> then puts into the form of the player's language.
/// </summary>
public static class MachineCulture
{
    /// <summary>The country that the machine is set to, in two letters; "IV" when it names none.</summary>
    public static string Country { get; private set; } = "IV";

#pragma warning disable CA2255 // no program of ours may forget to ask for it
    [ModuleInitializer]
#pragma warning restore CA2255
    internal static void LeaveOut()
    {
        Country = RegionInfo.CurrentRegion.TwoLetterISORegionName;
        CultureInfo.CurrentCulture = CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;
    }
}
