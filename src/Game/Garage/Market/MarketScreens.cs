/*
 * Builds the market's views: price tags over cars, the buy and sell question, and the dialog for
 * sending money. Views with tags need a car in the scene, so WhenTheCarStands adds a Waits
 * component that looks for it every frame and then runs the given action once. AddPrompt and
 * AddSendMoney build the reusable parts and report clicks through the callbacks they are given;
 * the Build methods call them with sample values and callbacks that do nothing.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Surface = Kestrava.Game.Interface.Widgets.Surface;

namespace Kestrava.Game.Garage.Market;

/// <summary>Players sell cars to each other where they stand: a tag over the car, and a question that Enter answers.</summary>
public static class MarketScreens
{
    public static void BuildBuy(Area screen)
    {
        WhenTheCarStands(screen, car => WorldTags.AddTag(car, TagKind.Price, "64,000"));
        AddPrompt(screen, "roadster", "Buy this car?", "<sprite=0> 64,000", () => { }, () => { });
    }

    public static void BuildSell(Area screen) => AddPrompt(screen, "coupe", "Sell this car?", "<sprite=0> 5,000", () => { }, () => { });

    /// <summary>All tags at once: for sale, one's own, a player, and a player whose name is held.</summary>
    public static void BuildTags(Area screen) => WhenTheCarStands(screen, first =>
    {
        WorldTags.AddTag(first, TagKind.Price, "64,000");
        Park("muscle", 3.3f, -1.6f, TagKind.Listed, "48,500 (Listed)");
        Park("hothatch", -3.2f, -2.6f, TagKind.Name, "Jonas", 0.62f);

        // Places a car relative to the first one, so the group keeps its layout wherever the
        // backdrop puts that car. The turn is three times x: 3.3 to the side gives 9.9, and -3.2
        // gives -9.6, so the cars on either side turn opposite ways.
        void Park(string id, float x, float z, TagKind kind, string text, float held = 0)
        {
            var car = ShowCar.Build(id);
            car.Transform.SetPose(first.Transform.TransformPoint(new(x, 0, z)), first.Transform.Rotation * Maths.Euler(0, x * 3, 0));
            WorldTags.AddTag(car, kind, text, held: held);
        }
    });

    static void WhenTheCarStands(Area screen, Action<SceneObject> then) => screen.Object.Add<Waits>(waits => waits.Then = then);

    /// <summary>The backdrop puts its car on the road in the first frame.</summary>
    sealed class Waits : Component
    {
        [Needed] public Action<SceneObject> Then = null!;

        protected override void Frame()
        {
            var shadows = new List<ContactShadow>();
            SceneLoader.FindAll(shadows);
            // Finds the car through its contact shadow and its object name. With no match it
            // simply tries again next frame, so a renamed backdrop car would mean that the tags
            // never appear.
            if (shadows.Select(shadow => shadow.Object).FirstOrDefault(car => car.Name == "roadster") is not SceneObject car) return;
            // Switched off before the action runs, so it cannot run a second time, even if it
            // throws.
            IsEnabled = false;
            Then(car);
        }
    }

    /// <summary>A question in the place of notifications. It goes by itself when the car is no longer for sale.</summary>
    public static Area AddPrompt(Area screen, string car, string question, string price, Action yes, Action no)
    {
        var card = screen.Panel("Prompt", padding: 14).Hang(At.TopLeft, 412, x: Surfaces.Margin, y: 28);
        var row = card.Row(14);
        row.Car(car, 100, 62);
        var words = row.Column(4);
        words.Grow = 1;
        words.Text(question, Letters.Lead);
        words.Text(price, Letters.BodyBold);
        var accept = row.IconButton(Icons.Check, 44, ButtonKind.Main);
        accept.Clicked += yes;
        var decline = row.IconButton(Icons.Close, 44);
        decline.Clicked += no;
        card.Object.Add<PanelMotion>();
        // The caller gets the card back; what an answer leads to is up to yes and no.
        return card;
    }

    /// <summary>Cash for another player. The amount is typed; the answer comes as a toast.</summary>
    public static void BuildSendMoney(Area screen)
    {
        screen.Object.Add<FocusPanel>();
        screen.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0)).Area.Fill();
        AddSendMoney(screen, "Jonas", _ => { }, () => { });
    }

    public static Area AddSendMoney(Area screen, string receiver, Action<string> send, Action cancel)
    {
        var dialog = screen.Panel("Send money", Ground.DialogGlass, 24, 20).Hang(At.Middle, 460);
        dialog.Object.Add<PanelMotion>().Entrance = Entrance.Dialog;
        var head = dialog.Row(16);
        head.Avatar(receiver, size: 56);
        var words = head.Column(4);
        words.Grow = 1;
        words.Text("Send money to", Letters.Label, Ink.Soft);
        // Other texts here contain sprite tags. A player's name is marked literal so that its
        // characters are not read as such.
        words.Text(receiver, Letters.Title).IsLiteral = true;
        var line = dialog.Row(14);
        line.Icon(Icons.Cash, 30, Ink.Cash);
        var amount = line.Field("Amount", "25000", longest: 10);
        (amount.Area.Grow, amount.Area.SizeDelta, amount.Style) = (1, new(0, 56), Letters.Title);
        var buttons = dialog.Row();
        var back = buttons.Button("Cancel", hint: Hint.Back);
        back.Area.SizeDelta = new(150, 52);
        back.Clicked += cancel;
        var go = buttons.MainButton("Send", hint: Hint.Confirm);
        (go.Area.Grow, go.Area.SizeDelta) = (1, new(0, 52));
        // The text is read at the click, so the latest input is sent. It goes out as typed, and
        // the receiver of the callback must cope with an empty field, with text that is no number,
        // and with ten digits such as 9999999999, which do not fit an int.
        go.Clicked += () => send(amount.Text);
        return dialog;
    }
}
