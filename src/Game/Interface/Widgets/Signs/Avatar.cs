/*
 * Draws a player's portrait in layers: ground, shoulders, helmet, painted design, visor and shine.
 * Each draw takes Picture if it is set, and otherwise asks the database for one with an id
 * generated from PlayerName. The shapes are parsed once and shared by all avatars, in a square 40
 * units wide that Draw moves and scales to Size.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>A player's picture. If it is unknown, one is derived from the name, so that everybody sees the same.</summary>
public sealed class Avatar : Graphic, IContent
{
    static readonly SKPath helmet = Shape("M20 7c8.4 0 13 5.2 13 13.5 0 6.5-1.5 12-4 14.5H11c-2.5-2.5-4-8-4-14.5C7 12.2 11.6 7 20 7z");
    static readonly SKPath visor = Shape("M9 17.5c6-2.2 16-2.2 22 0 1 0 1.5 7.6-.5 8.6-6 2-15 2-21 0-2-1-1.5-8.6-.5-8.6z");
    static readonly SKPath shine = Shape("M12 18.6c3-.9 6-1.2 9-1.2l-4 8.8c-2 0-4.2-.3-6-.8-1.2-.8-.8-6.4 1-6.8z");

    // in the order of the designs; each is clipped to the helmet
    static readonly SKPath[] designs =
    [
        Shape("M17 0h6v40h-6z"), Shape("M13.6 0h3.2v40h-3.2z M23.2 0h3.2v40h-3.2z"), Shape("M0 27.4h40v4.4H0z"), Shape("M20 0h20v40H20z"),
        Shape("M0 30L34 4h8L0 36z"), Shape("M20 7.4l1.6 3.2 3.5.5-2.5 2.5.6 3.5-3.2-1.6-3.2 1.6.6-3.5-2.5-2.5 3.5-.5z M8 28h24v2.6H8z"),
        Shape("M22 4l-8 9h5l-4 7 12-10h-6l6-6z M5 27l8 2-3 5z M35 27l-8 2 3 5z"),
        Shape("M14 11a2 2 0 1 0 .1 0z M20 8.6a2 2 0 1 0 .1 0z M26 11a2 2 0 1 0 .1 0z M12 28a2 2 0 1 0 .1 0z M20 29a2 2 0 1 0 .1 0z M28 28a2 2 0 1 0 .1 0z"),
        Shape("M8 7h4v4H8z M16 7h4v4h-4z M24 7h4v4h-4z M12 11h4v4h-4z M20 11h4v4h-4z M28 11h4v4h-4z M8 28h4v4H8z M16 28h4v4h-4z M24 28h4v4h-4z"),
        Shape("M0 0h0z"),
    ];

    static SKPath Shape(string data) => SKPath.ParseSvgPathData(data);

    public ProfilePicture? Picture;
    public string PlayerName = "";
    public bool IsYou;
    public float Size = 44;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;

    /// <summary>
    /// Without a Picture and without a database this is null, and Draw then leaves the area empty,
    /// including the outline for IsYou.
    /// </summary>
    ProfilePicture? Shown => Picture ?? References.ProfilePictureDatabase?.GetSpriteOrDefault(RandomNameGenerator.GenerateSeededProfilePictureId(PlayerName));

    protected override void Draw(Pen pen)
    {
        if (Shown is not { } picture) return;
        var box = SKRect.Create((pen.Width - Size) / 2, (pen.Height - Size) / 2, Size, Size);
        pen.Canvas.Save();
        pen.Cut(box, Size * 0.24f);
        pen.Box(box, picture.Ground);
        pen.Canvas.Translate(box.Left, box.Top);
        // From here to the outer Restore, coordinates are those of the 40-unit square; at Size 44
        // each unit becomes 1.1.
        pen.Canvas.Scale(Size / 40);
        // Reaches down to 47, past the square's 40, so the cut above trims its lower end; the
        // helmet is painted over its top.
        pen.Box(SKRect.Create(6, 33, 28, 14), Ink.Mix(picture.Shell, Ink.Dark, 0.45f), 8);
        pen.Path(helmet, picture.Shell);
        pen.Canvas.Save();
        pen.Canvas.ClipPath(helmet, antialias: true);
        // The design's number is the index into the array, so a new design needs its shape at the
        // same position.
        pen.Path(designs[(int)picture.Design], picture.Paint);
        pen.Canvas.Restore();
        pen.Path(visor, new(0xFF12162B));
        pen.Path(shine, Ink.Light.WithAlpha(60));
        pen.Canvas.Restore();
        // Drawn after the outer Restore, because the cut would hide a ring that lies 2 units
        // outside the box.
        if (IsYou) pen.Outline(SKRect.Inflate(box, 2, 2), Ink.Ember, Size * 0.24f + 2, 2);
    }
}
