using Kestrava.Server;

if (args.Contains("--help"))
{
    Console.WriteLine(Settings.Help);
    return;
}
await using var server = await GameServer.Start(args);
Console.WriteLine($"Ready on port {server.Port}");
await server.WaitForEnd();
