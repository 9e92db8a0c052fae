namespace Kestrava.Game.CarLooks;

/// <summary>Names of the parts of a car. Not every car has all of them.</summary>
public static class PartName
{
    // in the car's own file
    public const string Body = "body", Bonnet = "bonnet", Boot = "boot", Windscreen = "windscreen", RearWindow = "rear window";
    public const string Scoop = "scoop"; // pressed into some bonnets
    public const string FrontLamps = "front lamps", RearLamps = "rear lamps";
    public const string Mirrors = "mirrors", Interior = "interior", SteeringWheel = "steering wheel", Underbody = "underbody";
    public const string FrontDoorLeft = "front door left", FrontDoorRight = "front door right";
    public const string RearDoorLeft = "rear door left", RearDoorRight = "rear door right";

    // each in a file of its own, because players change them
    public const string FrontBumper = "front bumper", RearBumper = "rear bumper", SideSkirts = "side skirts", Fenders = "fenders",
        Spoiler = "spoiler";

    /// <summary>The parts that players can change.</summary>
    public static readonly string[] Slots = [FrontBumper, RearBumper, SideSkirts, Fenders, Spoiler];
}
