/*
 * Builds three still moments of a daily claim from fixed values: the headlights in the dark, the
 * prize landing, and the prize as the player's own. Each Build method first calls AddNight, which
 * places the car, the optional prize with its lamps, and the flares, and then lays the words over
 * it with AddTitle. AddTitle returns its two texts so that a caller can restyle them. LightFlares
 * is the graphic that draws a glow on the screen for each headlight, from its position in the
 * world.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes.Workbench.Screens;

namespace Kestrava.Game.Menus.Progress;

/// <summary>A week of prizes, one a day, and the moment in which one is taken.</summary>
public static class DailyRewardScreen
{
    // ---- the claim, in three steps

    /// <summary>Everything else goes, and the car's headlights come on.</summary>
    public static void BuildLights(Area screen)
    {
        // With no prize there are no lamps either, so at an exposure of 0.2 the headlights stand
        // out.
        AddNight(screen, null, 0.2f);
        AddTitle(screen, "Day 4", "");
    }

    /// <summary>What was won lands in their light, piece by piece, and is counted.</summary>
    public static void BuildLanding(Area screen)
    {
        // One pile already lies on the ground, and three loose bars are posed at different heights
        // above it to show the fall in a still picture.
        AddNight(screen, Treasure.Gold(1));
        Fall(new(-0.95f, 0.72f, 4.6f), new(8, 16, -14));
        Fall(new(-0.45f, 1.16f, 4.5f), new(20, -34, 20));
        Fall(new(-1.1f, 1.62f, 4.6f), new(-16, 40, -24));
        // The running style marks a figure that is still being counted; BuildYours keeps the
        // upright one from AddTitle.
        AddTitle(screen, "Day 4", "+7 <sprite=1>").Amount.Style = (Letters.Hero with { Size = 84 }).Running();

        static void Fall(Vector3 at, Vector3 turn)
        {
            var bar = Treasure.Gold(0);
            bar.Transform.SetPose(at, Maths.Euler(turn.X, turn.Y, turn.Z));
            // The same scale as AddNight gives the prize, so the falling bars match those on the
            // ground.
            bar.Transform.LocalScale = new(0.5f);
        }
    }

    /// <summary>It is yours: the balance has grown, and tomorrow's reward shows itself.</summary>
    public static void BuildYours(Area screen)
    {
        AddNight(screen, Treasure.Gold(2));
        screen.Celebrate();
        screen.Object.Add<FocusPanel>();
        screen.Wallet(1_284_500, 332, 85);
        AddTitle(screen, "Day 4", "+12 <sprite=1>");
        AddTomorrow(screen, new(PrizeKind.Cash, 3, "<sprite=0> 25,000"), 4, () => { });
    }

    /// <summary>
    /// Hangs the day above the amount at the top left. Both texts are created even if the amount is
    /// empty, so the returned pair is complete.
    /// </summary>
    public static (Text Title, Text Amount) AddTitle(Area screen, string day, string amount)
    {
        var words = screen.Column(8, "Won").Hang(At.TopLeft, 560, x: Surfaces.Margin, y: 96);
        // Without an amount the day is the main thing to read and takes the largest style: "Day 4"
        // is a headline in BuildLights, but a smaller line above "+7" in BuildLanding.
        var title = words.Text(day, amount.Length == 0 ? Letters.Hero : Letters.Title, Ink.Soft);
        title.HasShadow = true;
        var figure = words.Text(amount, Letters.Hero with { Size = 84 });
        figure.HasShadow = true;
        return (title, figure);
    }

    /// <summary>
    /// Puts the next reward at the bottom left and the button at the bottom right, which leaves the
    /// middle free for the car and the prize.
    /// </summary>
    static void AddTomorrow(Area screen, Prize next, int streak, Action goOn)
    {
        var row = screen.Row(16, name: "Tomorrow").Hang(At.BottomLeft, x: Surfaces.Margin, y: Surfaces.Margin);
        var card = row.Panel("Next", padding: 14).Row(16);
        card.Picture(next, 92);
        var words = card.Column(4);
        words.Text("Tomorrow", Letters.Label, Ink.Soft);
        words.Text(next.Amount, Letters.Title);
        words.Text($"{streak} days in a row", Letters.Label, Ink.Soft);
        var button = screen.MainButton("Continue", hint: Hint.Confirm);
        button.Area.Hang(At.BottomRight, 236, 60, Surfaces.Margin, Surfaces.Margin);
        button.Clicked += goOn;
    }

    /// <summary>The player's car has brought something: it stands behind the prize with its lights on.</summary>
    /// <param name="exposure">the less of it, the darker the night</param>
    static void AddNight(Area screen, SceneObject? prize, float exposure = 0.78f)
    {
        // The spot in front of the car where the prize stands and at which the lamps aim.
        var place = new Vector3(-0.75f, 0, 4.5f);
        var car = ShowCar.Build("trackcoupe", lit: true);
        // The shadow and the two warm lamps belong to the prize, so they are left out together
        // with it.
        if (prize != null)
        {
            prize.Transform.SetPose(place, Maths.Euler(0, -4, 0));
            prize.Transform.LocalScale = new(0.5f);
            prize.Add<ContactShadow>(shadow => (shadow.HalfWidth, shadow.HalfLength) = (1.5f, 1.2f));
            AddLamp(new(-3.3f, 2.2f, 9), place, new(1, 0.86f, 0.62f), 26);
            AddLamp(new(1.8f, 1.2f, 7), place, new(1, 0.70f, 0.45f), 9);
        }
        // Tail lights and other roles are left out, since the flares stand for the headlights
        // facing the camera.
        var lights = CarContent.Car("trackcoupe").Parts.SelectMany(part => part.Lights).Where(light => light.Role == CarLightRole.Head);
        screen.Child<LightFlares>("Flares", flares => flares.Lights = [.. lights.Select(light => light.Position)]).Area.Fill();
        // The view and the exposure are set when the car starts, not while the screen is being
        // built, because this step needs a main camera and an active sky with its own light.
        car.Add<AtStart>(start => start.Do = () =>
        {
            Backdrops.LookPast(Camera.Main!, 35, new(-3.4f, 1.5f, 9), new(-0.5f, 0.62f, 3), 0.64f);
            // A changed copy replaces the light; its other values carry over.
            Sky.Active!.OwnLight = Sky.Active.OwnLight! with { Exposure = exposure };
        });
    }

    static void AddLamp(Vector3 from, Vector3 to, Vector3 color, float strength)
    {
        var lamp = new SceneObject("Lamp");
        // Aims 0.3 above the given place, at the body of the prize and not at the ground below it.
        lamp.Transform.SetPose(from, Maths.LookRotation(to + new Vector3(0, 0.3f, 0) - from));
        lamp.Add<Lamp>(beam => (beam.Color, beam.Strength, beam.Range, beam.Angle) = (color, strength, 14, 44));
    }
}

/// <summary>What a lens makes of lights that shine into it.</summary>
public sealed class LightFlares : Graphic
{
    /// <summary>In the world.</summary>
    public Vector3[] Lights = [];
    /// <summary>
    /// Scales the opacity of all three glows together; 0 makes the flares invisible.
    /// </summary>
    public float Strength = 1;

    public LightFlares() => Color = new(0xFFDCE8FF);

    protected override void Draw(Pen pen)
    {
        // Without a main camera, positions in the world cannot be turned into places on the
        // screen, so nothing is drawn.
        if (Camera.Main is not Camera eye) return;
        foreach (var light in Lights)
        {
            var at = eye.WorldToViewport(light);
            // The viewport counts upwards from the bottom, the pen downwards from the top, hence
            // the flip: a light at 0.8 of the height is drawn at 0.2 from the top.
            float x = at.X * pen.Width, y = (1 - at.Y) * pen.Height;
            // Three glows lie on the same point: a soft one, a very wide one and a small bright
            // core. At full strength their shares are 0.3, 0.5 and 1.
            pen.Glow(x, y, 64, Color.WithAlpha(Surfaces.Part(0.3f * Strength)));
            pen.Glow(x, y, 420, Color.WithAlpha(Surfaces.Part(0.5f * Strength)), 0.035f);
            pen.Glow(x, y, 26, Color.WithAlpha(Surfaces.Part(Strength)), 0.7f, 0.3f);
        }
    }
}
