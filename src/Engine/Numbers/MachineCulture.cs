using System.Globalization;
using System.Runtime.CompilerServices;

namespace Kestrava.Engine.Numbers;

/// <summary>
/// Makes the game independent of the machine's number format, such as 14.000,5 or 14 000,5. It writes 14,000.5 everywhere: in tables, in shaders and in texts,
/// which <see cref="Interface.Wording"/> then converts to the format of the player's language.
/// </summary>
public static class MachineCulture
{
    /// <summary>The country that the machine is set to, in two letters; "IV" when it names none.</summary>
    public static string Country { get; private set; } = "IV";

#pragma warning disable CA2255 // runs by itself, so that none of our programs can forget to call it
    [ModuleInitializer]
#pragma warning restore CA2255
    internal static void LeaveOut()
    {
        Country = RegionInfo.CurrentRegion.TwoLetterISORegionName;
        CultureInfo.CurrentCulture = CultureInfo.DefaultThreadCurrentCulture = CultureInfo.InvariantCulture;
    }
}
