using Kestrava.Engine.Objects;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>Something that is drawn on an element. Several on one object are drawn in the order in which they were added.</summary>
public abstract class Graphic : Component
{
    bool hasFailed;

    public SKColor Color { get; set; } = SKColors.White;

    /// <summary>Whether the element catches pointers, or lets them pass to what lies behind.</summary>
    public bool CatchesTouches { get; set; }

    public Area Area => Area.Of(this);

    /// <summary>In units from the upper left corner of the element, which is <see cref="Pen.Width"/> wide and <see cref="Pen.Height"/> high.</summary>
    protected abstract void Draw(Pen pen);

    internal void DrawSafely(Pen pen)
    {
        try
        {
            Draw(pen);
        }
        catch (Exception fault)
        {
            if (!hasFailed) Log.Fault(this, fault); // once, not sixty times a second
            hasFailed = true;
        }
    }
}
