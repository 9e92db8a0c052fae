using Kestrava.Baker;
using Kestrava.Baker.Cars;
using Kestrava.Baker.Courses;
using Kestrava.Baker.People;
using Kestrava.Baker.Roadside;
using Kestrava.Baker.Sounds;
using Kestrava.Baker.Surfaces;
using Kestrava.Baker.World;

// Two machines with the same number make the same island.
if (args is ["fingerprint"])
{
    Console.WriteLine($"{GeneratedWorld.Make().Fingerprint:x8}");
    return 0;
}

// Everything that is made at build time. A step fills the folder of its name in artifacts/content, and is made again when a file changes
// that lies under one of its inputs. A step may read what another one made: it then waits for it.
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
