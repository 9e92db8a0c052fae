using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets;

public enum Ground
{
    /// <summary>Panels over the world.</summary>
    Glass,
    /// <summary>Whole screens: settings, lobbies.</summary>
    FullGlass,
    /// <summary>Dialogs over other panels.</summary>
    DialogGlass,
    /// <summary>The current place in a menu, toasts.</summary>
    Paper,
    /// <summary>Elements inside a panel.</summary>
    Card,
    /// <summary>A card that is chosen.</summary>
    ChosenCard,
    /// <summary>The darkness behind a dialog.</summary>
    Veil,
}

/// <summary>The background of a panel. It catches the pointer.</summary>
public sealed class Surface : Graphic
{
    public Ground Ground;
    public float Radius = Surfaces.Panel;

    public Surface() => CatchesTouches = true;

    /// <summary>Elements inside a panel have tighter corners, those that cover the screen have none.</summary>
    public static float RadiusOf(Ground ground) => ground switch
    {
        Ground.DialogGlass => Surfaces.Dialog,
        Ground.Card or Ground.ChosenCard or Ground.Paper => Surfaces.Card,
        Ground.FullGlass or Ground.Veil => 0,
        _ => Surfaces.Panel,
    };

    protected override void Draw(Pen pen)
    {
        var box = pen.Bounds;
        switch (Ground)
        {
            case Ground.Glass:
                pen.Glass(box, Radius);
                break;
            case Ground.FullGlass:
                pen.Glass(box, Radius, 0.8f, softer: true, edge: Radius > 0);
                break;
            case Ground.DialogGlass:
                pen.FloatingShadow(box, Radius, 60, 24, 0.75f);
                pen.Glass(box, Radius, 0.82f, softer: true);
                break;
            case Ground.Paper:
                pen.FloatingShadow(box, Radius, 20, 6);
                pen.Box(box, Ink.Light, Radius);
                break;
            case Ground.Card:
                pen.Box(box, Ink.Light.WithAlpha(24), Radius);
                break;
            case Ground.ChosenCard:
                pen.Box(box, Ink.Steel, Radius);
                pen.Outline(box, Ink.Light.WithAlpha(70), Radius, 1); // faint, because a bright outline marks the focus
                break;
            case Ground.Veil:
                pen.Box(box, Ink.Night.WithAlpha(150), Radius);
                break;
        }
    }
}
