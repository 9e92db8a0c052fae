using System.Net.NetworkInformation;
using System.Net.Sockets;
using Kestrava.Server;

if (args.Contains("--help"))
{
    Console.WriteLine(Settings.Help);
    return;
}
await using var server = await GameServer.Start(args);
Console.WriteLine($"Ready. Friends on this network start ./play --server {OwnAddress()}:{server.Port}");
await server.WaitForEnd();

static string OwnAddress() => NetworkInterface.GetAllNetworkInterfaces()
    .Where(network => network.OperationalStatus == OperationalStatus.Up && network.NetworkInterfaceType != NetworkInterfaceType.Loopback)
    .OrderByDescending(network => network.GetIPProperties().GatewayAddresses.Count) // the one that leads out of the house
    .SelectMany(network => network.GetIPProperties().UnicastAddresses)
    .FirstOrDefault(own => own.Address.AddressFamily == AddressFamily.InterNetwork)?.Address.ToString() ?? "127.0.0.1";
