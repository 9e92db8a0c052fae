using System.Collections.Concurrent;
using Kestrava.Pilot;

// The real game, played by typed lines; "help" lists them.
// dotnet run -c Release --project tests/Pilot -- --data-folder /tmp/ann
if (!Options.TryRead(args, out var options)) return 2;

var lines = new BlockingCollection<string>();
new Thread(() =>
{
    while (Console.ReadLine() is { } line) lines.Add(line);
    lines.Add("quit");
}) { IsBackground = true }.Start();

PlayedGame.Start(options);
try
{
    Console.WriteLine(Traveller.WaitForMenu() ? "The menu is there." : "The menu does not come.");
    for (;;)
    {
        string? line;
        if (!PlayedGame.IsLive) line = lines.Take(); // time stands still meanwhile
        else while (!lines.TryTake(out line)) PlayedGame.Step();
        Commands.Run(line);
    }
}
catch (GameClosed)
{
    PlayedGame.End();
    Console.WriteLine("The game has ended.");
    return 0;
}
