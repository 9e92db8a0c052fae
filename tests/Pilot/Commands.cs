/*
 * Turns one line of text into an action on the running game and prints the outcome. Run splits the
 * line into Words, looks up its first word in the table and hands the remaining words to that
 * command, which reads its arguments from them in order. Most of the work lies in other classes
 * such as Hands, Eyes, Traveller and Competitor; what takes more than a call or two is done in the
 * lambdas or in the helpers below the table. A command reports trouble by throwing Failure, which
 * Run turns into the answer.
 */
using System.Diagnostics;
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Window;
using Kestrava.Game.Economy;
using Kestrava.Game.Progression;
using Kestrava.Game.World.Daytime;

namespace Kestrava.Pilot;

/// <summary>All commands. Each is answered by "ok" or "failed", after its output.</summary>
static class Commands
{
    /// <summary>
    /// Usage serves twice: Help prints it, and its first word is the name that Run looks for.
    /// Rewording that word therefore renames the command for whoever types it.
    /// </summary>
    sealed record Command(string Usage, string What, Action<Words> Do)
    {
        /// <summary>
        /// "hold KEY+KEY SECONDS" gives "hold"; a usage without a space, such as "help", is the
        /// name as a whole.
        /// </summary>
        public string Name => Usage.Split(' ')[0];
    }

    /// <summary>
    /// The order here is the order of the help list. The search takes the first match, so a second
    /// entry with the same name would not be reached. Arguments are taken from Words as they are
    /// read, and C# evaluates them from left to right, so the order of the calls in a lambda must
    /// match its usage text.
    /// </summary>
    static readonly Command[] all =
    [
        new("help", "this list", static _ => Help()),
        new("say", "who the player is, and where: purse, car, screen, room", static _ => Eyes.TellAll()),
        new("texts", "all that can be read, with its place in pixels", static _ => Eyes.ListTexts()),
        new("buttons", "all buttons that can be pressed, by name", static _ => Eyes.ListButtons()),
        new("watch", "from here on tells everything that comes to be read, when it comes; once more ends it", static _ => Eyes.Watches = !Eyes.Watches),
        new("chosen", "the button on which keys and pad stand", static _ => Eyes.TellChosen()),
        new("cars", "the cars of the room, whose they are, and who sits where", static _ => Eyes.ListCars()),
        new("shot FILE.png", "a picture of the window", static words => PlayedGame.SavePicture(words.Rest())),
        new("draw", "from here on draws every frame, so that the player's own photos show the scene; once more ends it", static _ =>
            Renderer.DrawsFrames = !Renderer.DrawsFrames),

        new("run SECONDS", "time goes on", static words => PlayedGame.Run(words.Number())),
        new("later HOURS", "the machine has slept so long, with the game open", static words => PlayedGame.Time.Slept += TimeSpan.FromHours(words.Number())),
        new("clock HOURS", "sets the machine's clock forwards, or back", static words => PlayedGame.Time.SetAhead += TimeSpan.FromHours(words.Number())),
        new("daytime HOUR", "the sun stands as at that hour, 0 to 24, if the player is alone", static words =>
        {
            var time = NetworkTimeController.Instance ?? throw new Failure("Only the road has a time of day");
            // The start is moved by the difference between the wanted and the current hour: at 10
            // with 18 wanted it goes up by 8, with 6 wanted it goes down by 4.
            time.startTimeOfDay += words.Number() - time.CurrentTimeOfDay;
            PlayedGame.Run(1);
        }),
        new("wait-for TEXT [SECONDS]", "until it can be read, at most 60 seconds", static words => WaitFor(words)),

        new("tap KEY...", "one after the other: W, 1, Enter, PadSouth, MouseRight", static words =>
        {
            // The first key is read before HasMore is asked, so the command expects at least one.
            do Hands.Tap(words.Next());
            while (words.HasMore);
        }),
        new("hold KEY+KEY SECONDS", "together, such as W+A 1.5", static words => Hands.Hold(words.Next(), words.Number())),
        new("down KEY", "until \"up\"", static words => Press(words, true)),
        new("up KEY", "lets it go", static words => Press(words, false)),
        new("stick AXIS VALUE [SECONDS]", "of the pad: LeftX -1, RightTrigger 1; stays there without seconds", static words => Tilt(words)),
        new("plug", "another pad, which is then the one in the player's hands", static _ => Pads.Plug()),
        new("unplug", "pulls that one out", static _ => Pads.Unplug()),
        new("type TEXT", "into the field that has the cursor", static words => Hands.Type(words.Rest())),
        new("write TEXT", "the same with the keys of its letters, as a keyboard does it", static words => Hands.Write(words.Rest())),

        new("click TEXT | X Y", "on what reads so, or on a pixel", static words => Hands.Click(words.IsNumber ? words.Point() : Eyes.FindText(words.Rest()))),
        new("press BUTTON", "a click on the button of that name", static words => Hands.Click(Eyes.FindButton(words.Rest()))),
        new("move X Y", "the mouse", static words => Hands.Move(words.Point())),
        new("drag X Y X Y", "with the left button held", static words => Hands.Drag(words.Point(), words.Point())),
        new("wheel NOTCHES", "positive away from the player", static words => Hands.Wheel((int)words.Number())),
        new("resize WIDTH HEIGHT", "the window", static words => PlayedGame.Resize((int)words.Number(), (int)words.Number())),

        new("begin [NAME [CAR]]", "onto the road; a newcomer gets a name and a car", static words =>
            Traveller.Begin(words.HasMore ? words.Next() : null, words.HasMore ? words.Next() : null)),
        new("put X Y Z [YAW]", "the car, onto the ground there; with Y 0 onto what one sees from above", static words =>
        {
            // Reads X, Y and Z in this order, then the yaw, which is 0 when left out.
            Traveller.PutAt(new(words.Number(), words.Number(), words.Number()), words.Number(otherwise: 0));
            // A second of game time passes before the answer, so the next command meets the car
            // after the game has dealt with the move.
            PlayedGame.Run(1);
        }),
        new("stand X Y Z [YAW]", "the player on foot, onto the ground there", static words =>
        {
            Traveller.StandAt(new(words.Number(), words.Number(), words.Number()), words.Number(otherwise: 0));
            PlayedGame.Run(1);
        }),
        new("board PLAYER", "walks to the car of that player and gets in, at the wheel if it is free", static words => Traveller.Board(words.Rest())),
        new("condition", "fuel, dirt, oil and dents of every car, and what the own garage holds", static _ => Traveller.TellConditions()),
        new("built", "how every car here is built and tuned, as this game sees it", static _ => Traveller.TellBuilds()),
        new("garage", "every own car as it is saved: paint, decals, parts", static _ => Traveller.TellGarage()),
        new("stopwatch", "0 to 100 km/h, and the way from there to a stop, straight on from here", static _ => Traveller.TakeTimes()),
        new("list PRICE", "offers the current car through the server", static words => Traveller.List((int)words.Number())),
        new("buy", "a click on the price over the car that is for sale", static _ => Hands.Click(Eyes.FindPrice())),
        new("services", "workshops, pumps and the like, and how to get there", static _ => Traveller.ListServices()),
        new("finds", "traps, gifts and what belongs to sets, and how to get there", static _ => Traveller.ListFinds()),
        new("way X Z [X Z...]", "drives straight from here to there", static words => DriveThrough(words)),
        new("goal X Z", "sets it as the map does", static words => Traveller.SetGoal(words.Number(), words.Number())),
        new("follow [SECONDS]", "drives along the map's line, to its end or for so long", static words => Traveller.FollowMap(words.Number(otherwise: 600))),
        new("give Cash|Gold|Gem AMOUNT", "as a present", static words => CurrencyManager.AddCurrency(words.Name<CurrencyType>(), (int)words.Number())),
        new("own CAR", "another car as a present, into the garage", static words => Traveller.Own(words.Next())),
        new("fleet NUMBER", "so many cars more, each dressed and tuned in its own way", static words => Owner.Gather((int)words.Number())),
        new("saves FOLDER", "copies the save of every own car there, as text to compare", static words => Owner.Copy(words.Rest())),
        new("cost", "the longest frame since last asked, and the memory", static _ => Owner.TellCost()),
        new("xp AMOUNT", "as a present, which can lift the level", static words => ProgressionManager.Instance!.AddXp((int)words.Number())),
        new("belongings", "money, parts, crates and cars", static _ => Collector.Tell()),
        new("tasks", "does all that today's tasks ask for, as if it had been played", static _ => Collector.DoTasks()),
        new("fuel LITRES", "what is left in the tank", static words =>
        {
            // The tank takes type and amount together, so the present type is passed back to
            // change the amount alone.
            var tank = Traveller.InCar.carManager.fuelSystem;
            tank.SetFuelTypeAndAmount(tank.GetCurrentFuelType(), words.Number());
        }),

        new("worn OIL DIRT", "what is left of the oil, and how dirty the car is, each from 0 to 1", static words =>
        {
            var car = Traveller.InCar.carManager;
            // Both numbers are read before either is applied; if reading the second one fails, the
            // car keeps its oil and its dirt as they were.
            float oil = words.Number(), dirt = words.Number();
            car.engineOilSystem.SetOilCondition01(oil, saveImmediately: true);
            car.grimeAccumulation.SetGrime(dirt);
        }),

        new("purse CASH", "so much and no more", static words =>
        {
            // Works with the difference to the present balance, since money is added or removed
            // here and not set. From 300 to 1000 it adds 700, from 1000 to 300 it removes 700, and
            // an equal balance is left alone.
            int goal = (int)words.Number(), has = CurrencyManager.GetBalance(CurrencyType.Cash);
            if (goal > has) CurrencyManager.AddCurrency(CurrencyType.Cash, goal - has);
            else if (goal < has) CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, has - goal, queueServerDelta: true);
        }),

        new("events", "all events and races", static _ => Competitor.ListEvents()),
        new("courage NUMBER", "how hard bends are taken, in m/s²: 5 is careful, 7 usual, 10 a race", static words => Driver.Courage = words.Number()),
        new("entrance EVENT", "drives into its ring; Enter then starts it", static words => Competitor.Enter(words.Rest())),
        new("solo EVENT", "plays it as far as its result", static words => Competitor.PlayAlone(words.Rest())),
        new("drive EVENT", "only follows its course from here on", static words => Competitor.Follow(words.Rest())),
        new("meet pot|prizes RACE", "into its lobby", static words => Competitor.Meet(forPot: words.Next() == "pot", name: words.Rest())),
        new("race RACE", "from the lobby to its result", static words => Competitor.Race(words.Rest())),

        new("random SECONDS [SEED]", "presses anything, as a toddler would, until something is wrong", static words =>
            new Toddler(words.Number(), (int)words.Number(otherwise: Random.Shared.Next(1000))).Play()),

        new("quit", "closes the window; everything is saved", static _ =>
        {
            // The frames that follow let the game act on the closing. If GameClosed is thrown in
            // them, it passes through Run to its caller, and no "ok" is printed.
            GameWindow.Close();
            PlayedGame.Run(1);
        }),
        new("kill", "the game ends at once, as in a power cut", static _ => Process.GetCurrentProcess().Kill()),
    ];

    /// <summary>
    /// Carries out one line and returns when the command is done, with the game's time advanced as
    /// far as the command ran it. Failures are printed and not passed on, so the caller can go on
    /// with the next line; GameClosed is the exception to that.
    /// </summary>
    public static void Run(string line)
    {
        var words = new Words(line);
        // An empty line gets no answer at all, neither "ok" nor "failed".
        if (!words.HasMore) return;
        string name = words.Next();
        try
        {
            // The name must match exactly, capitals included, so "Help" is unknown. The throw
            // stands inside the try, which gives an unknown command the same "failed" answer as
            // one that went wrong.
            var command = Array.Find(all, command => command.Name == name) ?? throw new Failure("Nobody knows this; \"help\" lists what there is");
            command.Do(words);
            Console.WriteLine($"ok {line}");
        }
        catch (Exception failure) when (failure is not GameClosed)
        {
            // A Failure is an expected outcome and its message says enough; for other exceptions
            // the full text with the stack trace is printed, to find the place in the code.
            Console.WriteLine($"failed {line}: {(failure is Failure ? failure.Message : failure)}");
        }
    }

    static void Help()
    {
        // Usages are padded to 28 characters so that the descriptions line up; a longer one would
        // push its description to the right.
        foreach (var command in all) Console.WriteLine($"  {command.Usage,-28} {command.What}");
    }

    /// <summary>
    /// Lets the game run until the text can be read. Running out of time becomes a Failure, so
    /// whoever sent the command can tell the two outcomes apart by the answer.
    /// </summary>
    static void WaitFor(Words words)
    {
        var (text, seconds) = words.TextAndNumber(otherwise: 60);
        if (!PlayedGame.Until(() => Eyes.Reads(text), seconds)) throw new Failure("It did not come");
    }

    /// <summary>
    /// Serves both "down" and "up". The one step lets the game see the key in its new state;
    /// without it, a "down" followed at once by an "up" could fall between two frames and go
    /// unnoticed.
    /// </summary>
    static void Press(Words words, bool down)
    {
        Hands.Press(words.Next(), down);
        PlayedGame.Step();
    }

    /// <summary>
    /// Without seconds the axis keeps its value after the command, until another one changes it:
    /// "stick LeftX -1" goes on steering. With seconds, as in "stick LeftX -1 2", the game runs for
    /// 2 s and the axis then returns to 0.
    /// </summary>
    static void Tilt(Words words)
    {
        var axis = words.Name<PadAxis>();
        Hands.Tilt(axis, words.Number());
        if (!words.HasMore) return;
        PlayedGame.Run(words.Number());
        Hands.Tilt(axis, 0);
    }

    /// <summary>
    /// Reads pairs of X and Z up to the end of the line and drives to them one after the other,
    /// beginning where the car stands. "way 10 20 30 40" gives three stops: the car's place, (10,
    /// 20) and (30, 40), all at the height of the first.
    /// </summary>
    static void DriveThrough(Words words)
    {
        var stops = new List<Vector3> { Traveller.Place };
        while (words.HasMore) stops.Add(new(words.Number(), stops[0].Y, words.Number()));
        // Through cuts the way into steps of at most 4 m, so 10 m become three steps of 3.33 m.
        // The callback does not end the drive; it ends at the last stop, after 300 s or when there
        // is no car any more. Running out of patience throws nothing, so "ok" does not prove
        // arrival, and the place printed next shows how far the car came.
        new Driver(Driver.Through(stops)).Drive(static () => false, patience: 300);
        Console.WriteLine($"  {Traveller.Whereabouts}");
    }
}
