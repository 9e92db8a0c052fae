/*
 * Attaches virtual joysticks through SDL and moves their buttons and axes. Plug must come first:
 * Press and Tilt act on the pad plugged in last and throw on an empty list, so Hands asks HasAny
 * before calling them.
 */
using Kestrava.Engine.Input;
using SDL;
using static SDL.SDL3;

namespace Kestrava.Pilot;

/// <summary>Virtual pads that can be plugged in and pulled out. The window treats them like real ones.</summary>
static unsafe class Pads
{
    /// <summary>
    /// The handle is kept as nint because a pointer type cannot be a type argument; Unplug closes
    /// it.
    /// </summary>
    static readonly List<(SDL_JoystickID Id, nint Open)> plugged = []; // the last one is in the player's hands

    public static bool HasAny => plugged.Count > 0;

    public static void Plug()
    {
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1"u8);
        SDL_VirtualJoystickDesc pad = default;
        pad.version = (uint)sizeof(SDL_VirtualJoystickDesc);
        pad.type = (ushort)SDL_JoystickType.SDL_JOYSTICK_TYPE_GAMEPAD;
        pad.naxes = (ushort)SDL_GamepadAxis.SDL_GAMEPAD_AXIS_COUNT;
        pad.nbuttons = (ushort)(PadButton.Right + 1);
        var id = SDL_AttachVirtualJoystick(&pad);
        if (id == 0) throw new Failure(SDL_GetError() ?? "");
        plugged.Add((id, (nint)SDL_OpenJoystick(id)));
        // An axis value of 0 would be a trigger pressed halfway, so both are set to their lower
        // end. The pad must be in the list by now, as Tilt uses the last one.
        foreach (var trigger in (PadAxis[])[PadAxis.LeftTrigger, PadAxis.RightTrigger]) Tilt(trigger, 0);
        PlayedGame.Run(0.2);
    }

    public static void Unplug()
    {
        if (!HasAny) throw new Failure("No pad is plugged in");
        var (id, open) = plugged[^1];
        plugged.RemoveAt(plugged.Count - 1);
        SDL_DetachVirtualJoystick(id);
        SDL_CloseJoystick((SDL_Joystick*)open);
        PlayedGame.Run(0.2);
    }

    public static void Press(PadButton button, bool down) => SDL_SetJoystickVirtualButton((SDL_Joystick*)plugged[^1].Open, (int)button, down);

    public static void Tilt(PadAxis axis, float value)
    {
        if (axis is PadAxis.LeftY or PadAxis.RightY) value = -value;
        // For a trigger 0, 0.5 and 1 become -1, 0 and 1.
        if (axis is PadAxis.LeftTrigger or PadAxis.RightTrigger) value = value * 2 - 1; // at rest at its lower end
        SDL_SetJoystickVirtualAxis((SDL_Joystick*)plugged[^1].Open, (int)axis, (short)(value * 32767));
    }
}
