using System.Numerics;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Cameras.Orbit;

/// <summary>Camera framing while a screen of the menu is open. Degrees and metres; yaw 0 is behind the car, 90 its left side.</summary>
public sealed class CameraStateConfig
{
    public MenuState menuState;
    public Vector3 targetOffset, lookAtOffset;
    public bool overrideRotation;
    public float rotationX, rotationY;
    public float distance = -1; // negative keeps the current distance
    public float viewportX = 0.5f; // where the car stands, from the left edge of the picture to the right
}

/// <summary>The workshop's views of a car.</summary>
public enum CustomizationViewType
{
    Default, DirectFront, SideFront, SideRear, Rear, CloseRear, TopFront, Wheel, Interior, Top, LicensePlate, WheelRight,
}

/// <summary>Camera framing for one view of the workshop.</summary>
public sealed class CustomizationViewConfig
{
    public CustomizationViewType viewType;
    public Vector3 targetOffset, lookAtOffset;
    public float rotationX, rotationY;
    public float distance = -1; // negative keeps the current distance
    public float viewportX = 0.5f;
}

/// <summary>A part of the car that a view can be centred on.</summary>
public enum CameraFocusAnchor
{
    None, FrontHood, HeadHood, Exhaust, Towbar, Flag, Lightbar, LicensePlate, Spoiler, FrontLeftWheel, FrontRightWheel, RearLeftWheel, RearRightWheel,
    StrobeLights,
}
