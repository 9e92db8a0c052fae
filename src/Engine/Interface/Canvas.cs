using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Interface;

/// <summary>
/// The root of an interface tree. Everything below it is laid out once per frame and drawn in hierarchy order, so a later sibling covers an earlier one.
/// <code>
/// var canvas = Canvas.New("Greeting");
/// var card = canvas.Area.Child("Card").Hang(At.TopRight, 316, x: 32, y: 32); // no height: as high as the content
/// card.Object.Add&lt;Column&gt;().Gap = 12;
/// card.Child&lt;Text&gt;().Content = "Hello &lt;sprite=0&gt;";
/// card.Child&lt;Button&gt;().Clicked += Close;
/// </code>
/// </summary>
public sealed class Canvas : Component
{
    /// <summary>Canvases with a higher order cover those with a lower one.</summary>
    public int Order;

    public Area Area => Area.Of(this);

    /// <summary>An empty canvas over the whole screen.</summary>
    public static Canvas New(string name, int order = 0, SceneObject? parent = null)
    {
        var top = new SceneObject(name, parent);
        top.Add<Area>();
        return top.Add<Canvas>(canvas => canvas.Order = order);
    }

    protected internal override void Enabled()
    {
        Canvases.Add(this);
        Layout(); // the size is known before anything is built on it
    }

    protected internal override void Disabled() => Canvases.Remove(this);

    internal void Layout()
    {
        var (area, scale) = (Area, Display.Scale);
        var pixels = Display.Size;
        area.Found = pixels / scale;
        var corner = pixels * new Vector2(area.Pivot.X, 1 - area.Pivot.Y);
        area.ToScreen = new(scale, 0, 0, -scale, corner.X, corner.Y);
        area.ArrangeSafely();
    }
}
