using Kestrava.Baker;
using Kestrava.Baker.Cars;
using Kestrava.Baker.Courses;
using Kestrava.Baker.People;
using Kestrava.Baker.Roadside;
using Kestrava.Baker.Sounds;
using Kestrava.Baker.Surfaces;
using Kestrava.Baker.World;

// Prints a hash of the island: machines that print the same one make the same island.
if (args is ["fingerprint"])
{
    Console.WriteLine($"{GeneratedWorld.Make().Fingerprint:x8}");
    return 0;
}

// The build steps for all generated content. Each fills the folder of its name in artifacts/content and runs again when a file under one of its inputs
// changes. A step may read the output of another one; it then waits for it.
return Bake.Run(args,
[
    CarBaker.Cars,
    CarBaker.Parts,
    PeopleBaker.Step,
    IslandBake.Step,
    CourseStep.Step,
    RoadsideBake.Step,
    SurfaceBake.Step,
    new("music", SoundStep.MakeMusic, "src/Baker/Sounds/Music", "src/Baker/Sounds/Foley.cs", "src/Baker/Sounds/SoundStep.cs", "src/Engine/Sound/Signals"),
    RoomWords.Step,
    new("sounds", SoundStep.MakeClips, "src/Baker/Sounds", "src/Game/Sounds/EngineSynthesiser.cs", "src/Game/Sounds/Engines",
        "src/Game/Sounds/Road", "src/Engine/Sound/Signals"),
]);
