using Kestrava.Benchmarks.CarLooks;
using Kestrava.Benchmarks.CarValues;
using Kestrava.Benchmarks.Driving;
using Kestrava.Benchmarks.Engine;
using Kestrava.Benchmarks.Foundation;
using Kestrava.Benchmarks.Interface;
using Kestrava.Benchmarks.Market;
using Kestrava.Benchmarks.People;
using Kestrava.Benchmarks.Roadside;
using Kestrava.Benchmarks.Rooms;
using Kestrava.Benchmarks.Sound;
using Kestrava.Benchmarks.Workshop;
using Kestrava.Benchmarks.World;

// dotnet run -c Release --project tests/Benchmarks            every measurement
// dotnet run -c Release --project tests/Benchmarks -- hooks   some of them
// Figures are medians of one run; where a limit is a ratio, both sides are measured in turn.
var all = new Dictionary<string, Action>
{
    ["start"] = StartBenchmark.Run,
    ["hooks"] = HookBenchmark.Run,
    ["interface"] = InterfaceBenchmark.Run,
    ["shift"] = ShiftBenchmark.Run,
    ["flight"] = FlightBenchmark.Run,
    ["evening"] = EveningBenchmark.Run,
    ["rounds"] = RoundsBenchmark.Run,
    ["rooms"] = RoomBenchmark.Run,
    ["host"] = HostBenchmark.Run,
    ["remote"] = RemoteCarBenchmark.Run,
    ["eight"] = EightCarsBenchmark.Run,
    ["people"] = PeopleBenchmark.Run,
    ["company"] = CompanyBenchmark.Run,
    ["sound"] = MixBenchmark.Run,
    ["sheets"] = SoundSheets.Run,
    ["values"] = DocumentBenchmark.Run,
    ["dress"] = DressBenchmark.Run,
    ["workshop"] = WorkshopBenchmark.Run,
    ["livery"] = LiveryBenchmark.Run,
    ["cars"] = DrivingBenchmark.Run,
    ["upkeep"] = UpkeepBenchmark.Run,
    ["props"] = PropBenchmark.Run,
    ["routes"] = RouteReport.Run,
    ["driving"] = DrivingReport.Run,
    ["events"] = EventReport.Run,
    ["crashes"] = CrashReport.Run,
    ["market"] = MarketBenchmark.OnOneMachine,
    ["killed"] = MarketBenchmark.WithKills,
    ["cluster"] = MarketBenchmark.OnManyMachines,
};

foreach (string name in args.Length > 0 ? args : [.. all.Keys])
{
    if (!all.TryGetValue(name, out var run))
    {
        Console.Error.WriteLine($"There is no measurement \"{name}\"; there are: {string.Join(", ", all.Keys)}");
        return 2;
    }
    Console.WriteLine($"\n{name}");
    SynchronizationContext.SetSynchronizationContext(null); // so that the last game no longer runs what waits for its main thread
    run();
}
return 0;
