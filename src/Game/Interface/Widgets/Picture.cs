using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>
/// Draws something into a frame of any size: a car's photo, a part, an icon. The code that shows it need not know which.
/// <code>ConfirmationDialog.Show("BUY?", "BUY", "CANCEL", Buy, price, frame => frame.Car("roadster", 340));</code>
/// </summary>
public delegate void Picture(Area frame);

public static class Pictures
{
    /// <summary>An icon on a coloured background, as large as the frame is high.</summary>
    public static Picture Sign(Icon icon, SKColor color) => frame => frame.Signboard(icon, color, frame.SizeDelta.Y > 0 ? frame.SizeDelta.Y : 44);

    /// <summary>The icon of a currency, or of experience (3), as used in texts.</summary>
    public static Picture Currency(int sprite)
    {
        var sign = Icons.InTexts[sprite]!.Value;
        return Sign(sign.Icon, sign.Color ?? Ink.Light);
    }
}
