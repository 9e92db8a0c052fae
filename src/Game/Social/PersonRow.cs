/*
 * Builds and fills the card that shows one player in a list. New lays out the widgets once with
 * empty texts and returns the component with its fields set. Show then writes a player's data into
 * those widgets and may be called again on the same row. Callers put their own buttons into the
 * Buttons area, the last part of the row.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Social;

/// <summary>A player in a list: picture, name, number and status line. Callers add buttons to the row.</summary>
public sealed class PersonRow : Component
{
    const float Height = 60;

    [Needed] public Avatar Picture = null!;
    [Needed] public Text NameText = null!, Number = null!, Where = null!;
    [Needed] public PresenceLight Light = null!;
    [Needed] public Area Buttons = null!;

    public static PersonRow New(Area list)
    {
        var ground = list.Panel("Person", Ground.Card, 0);
        ground.SizeDelta = new(0, Height);
        var row = ground.Row(12);
        (row.Grow, row.Object.Get<Row>()!.Padding) = (1, new(10, 0));
        // The picture is 20 smaller than the card: 60 - 20 = 40.
        var picture = row.Avatar("", size: Height - 20);
        var light = picture.Area.Child<PresenceLight>("Light");
        light.Area.Hang(At.BottomRight, 15, 15, -4, -4);
        var words = row.Column(2);
        words.Grow = 1;
        var line = words.Row(7);
        var name = line.Text("", Letters.BodyBold);
        (name.IsLiteral, name.Cuts, name.SmallestSize, name.Area.GivesWay) = (true, true, 11, true); // leaves room for the number
        var number = line.Text("", Letters.Label, Ink.Faint);
        number.IsLiteral = true;
        var where = words.Text("", Letters.Label, Ink.Soft);
        where.Cuts = true;
        var buttons = row.Row(8, name: "Buttons");
        return ground.Object.Add<PersonRow>(person =>
        {
            (person.Picture, person.NameText, person.Number, person.Where) = (picture, name, number, where);
            (person.Light, person.Buttons) = (light, buttons);
        });
    }

    public void Show(string? name, string? userId, int pictureId, string where, Presence presence = Presence.Unknown)
    {
        (NameText.Content, Picture.PlayerName) = (name ?? "", name ?? "");
        // Without a database, or without a sprite for this id, the picture stays as it was.
        if (References.ProfilePictureDatabase?.GetSpriteOrDefault(pictureId) is { } picture) Picture.Picture = picture;
        // An id of "42" reads "(#42)"; a null id adds nothing between the sign and the bracket.
        Number.Content = $"(#{userId})";
        (Where.Content, Where.Color) = (where, presence == Presence.Joinable ? Ink.Rising : Ink.Soft);
        Light.Presence = presence;
        // Unknown is also the default argument, so callers that know nothing about presence get a
        // row without a light.
        Light.Object.SetActive(presence != Presence.Unknown);
    }
}
