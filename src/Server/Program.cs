/*
 * Starts the game server, prints the commands with which players join it, and waits for its end;
 * the exit code is 0 after help or a normal end, and 1 after a failure that the catch filter
 * names.
 */
using System.Data.Common;
using System.Net.NetworkInformation;
using System.Net.Sockets;
using System.Text.Json;
using Kestrava.Server;

if (args.Contains("--help"))
{
    Console.WriteLine(Settings.Help);
    return 0;
}
try
{
    await using var server = await GameServer.Start(args);
    string? address = OwnAddress();
    // Read after the start, because the port comes from the running server.
    string own = $"--server {address ?? "127.0.0.1"}:{server.Port}";
    string who = address is null ? "This machine is in no network yet. Players on it" : "Friends on this network";
    Console.WriteLine($"Ready. {who} start ./play {own}");
    Console.WriteLine($@"On Windows: .\play.cmd {own}");
    await server.WaitForEnd();
    return 0;
}
catch (Exception trouble) when (trouble is FormatException or ArgumentException or IOException or UnauthorizedAccessException or DbException or JsonException)
{
    // By now the server has been disposed; exceptions outside the filter still end the process
    // unhandled.
    Console.Error.WriteLine($"The server cannot run: {trouble.Message}");
    return 1;
}

// Networks without a gateway come last but still count; null when none that is up has an IPv4
// address.
static string? OwnAddress() => NetworkInterface.GetAllNetworkInterfaces()
    .Where(network => network.OperationalStatus == OperationalStatus.Up && network.NetworkInterfaceType != NetworkInterfaceType.Loopback)
    .OrderByDescending(network => network.GetIPProperties().GatewayAddresses.Count) // the network that leads to the internet
    .SelectMany(network => network.GetIPProperties().UnicastAddresses)
    .FirstOrDefault(own => own.Address.AddressFamily == AddressFamily.InterNetwork)?.Address.ToString();
