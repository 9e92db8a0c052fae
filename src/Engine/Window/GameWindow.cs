using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Kestrava.Engine.Content;
using Kestrava.Engine.Input;
using SDL;
using Silk.NET.OpenGL;
using static SDL.SDL3;

namespace Kestrava.Engine.Window;

/// <summary>The window, its graphics context, and the player's devices, whose events it hands to <see cref="Devices"/>.</summary>
public sealed unsafe class GameWindow : IDisposable
{
    const string FullscreenKey = "fullscreen", MaximisedKey = "maximised", WidthKey = "window width", HeightKey = "window height";

    readonly SDL_Window* window;
    readonly SDL_GLContextState* context;
    readonly Dictionary<SDL_JoystickID, nint> pads = [];
    readonly float[] sticks = new float[(int)PadAxis.RightTrigger + 1]; // as last reported, with the triggers
    bool isPointerLocked, isPointerPlaced, isTyping; // placed: the next movement is the window's own
    bool isComposing; // a word of Chinese, Japanese or Korean
    (Vector2, Vector2) typingAt;
    ulong nextBeat; // nanoseconds
    static Action? whileHeld;

    public GL Gl { get; }
    public bool WantsToClose { get; private set; }

    /// <summary>Size in real pixels.</summary>
    public int Width { get; private set; }
    public int Height { get; private set; }
    public float RefreshRate { get; }

    public bool IsMinimised => (SDL_GetWindowFlags(window) & SDL_WindowFlags.SDL_WINDOW_MINIMIZED) != 0;

    /// <summary>Throws with one sentence for the player when there is no screen or the graphics driver is too old.</summary>
    /// <param name="size">null restores the size that the player left</param>
    public GameWindow(string title, (int Width, int Height)? size = null, bool fullscreen = false)
    {
        SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0"); // see SDL_EVENT_WINDOW_CLOSE_REQUESTED
        if (!SDL_Init(SDL_InitFlags.SDL_INIT_VIDEO | SDL_InitFlags.SDL_INIT_GAMEPAD))
            throw new WindowException($"No screen was found: {SDL_GetError()}");
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MAJOR_VERSION, 4);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_MINOR_VERSION, 1);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
        SDL_GL_SetAttribute(SDL_GLAttr.SDL_GL_STENCIL_SIZE, 8); // the interface clips with it

        var flags = SDL_WindowFlags.SDL_WINDOW_OPENGL | SDL_WindowFlags.SDL_WINDOW_RESIZABLE | SDL_WindowFlags.SDL_WINDOW_HIGH_PIXEL_DENSITY;
        if (fullscreen || Preferences.GetInt(FullscreenKey) == 1) flags |= SDL_WindowFlags.SDL_WINDOW_FULLSCREEN;
        if (size is null && Preferences.GetInt(MaximisedKey) == 1) flags |= SDL_WindowFlags.SDL_WINDOW_MAXIMIZED;
        bool isKept = size is null && Preferences.Has(WidthKey);
        var (width, height) = size ?? (Math.Max(Preferences.GetInt(WidthKey, 1280), 320), Math.Max(Preferences.GetInt(HeightKey, 720), 180));
        float scale = FittingScale(width, height, isKept ? 1 : float.MaxValue);
        window = SDL_CreateWindow(title, (int)(width * scale), (int)(height * scale), flags);
        context = window == null ? null : SDL_GL_CreateContext(window);
        if (context == null) throw new WindowException($"Kestrava needs a graphics driver with OpenGL 4.1: {SDL_GetError()}");

        SessionEnd.QuitsGame(SDL_GetPointerProperty(SDL_GetWindowProperties(window), SDL_PROP_WINDOW_WIN32_HWND_POINTER, 0));

        Gl = GL.GetApi(name => SDL_GL_GetProcAddress(name));
        Measure();
        ReadKeycaps();
        Devices.Shaken += ShakePads;
        var mode = SDL_GetCurrentDisplayMode(SDL_GetDisplayForWindow(window));
        RefreshRate = mode == null || mode->refresh_rate <= 0 ? 60 : mode->refresh_rate;
    }

    /// <summary>
    /// Windows measures a window in pixels, however small these are. So it is enlarged like everything else there, as far as the screen has room.
    /// </summary>
    static float FittingScale(int width, int height, float most)
    {
        const float Room = 0.9f; // of the screen, for the window's frame
        var screen = SDL_GetPrimaryDisplay();
        var mode = SDL_GetDesktopDisplayMode(screen);
        SDL_Rect free;
        if (mode == null || !SDL_GetDisplayUsableBounds(screen, &free)) return 1;
        float fits = Math.Min((float)free.w / width, (float)free.h / height);
        if (fits < 1 || mode->pixel_density > 1) return Math.Min(1, fits); // other systems use larger units on such screens
        return Math.Min(most, Math.Max(1, Math.Min(SDL_GetDisplayContentScale(screen), Room * fits)));
    }

    /// <summary>Saves the window's size, as it is when not maximised.</summary>
    void KeepSize()
    {
        var flags = SDL_GetWindowFlags(window);
        if ((flags & (SDL_WindowFlags.SDL_WINDOW_FULLSCREEN | SDL_WindowFlags.SDL_WINDOW_MINIMIZED)) != 0) return;
        bool isMaximised = (flags & SDL_WindowFlags.SDL_WINDOW_MAXIMIZED) != 0;
        Preferences.SetInt(MaximisedKey, isMaximised ? 1 : 0);
        if (isMaximised) return;
        int width, height;
        SDL_GetWindowSize(window, &width, &height);
        Preferences.SetInt(WidthKey, width);
        Preferences.SetInt(HeightKey, height);
    }

    /// <summary>The game remembers this for its next start.</summary>
    void ToggleFullscreen()
    {
        bool isFull = (SDL_GetWindowFlags(window) & SDL_WindowFlags.SDL_WINDOW_FULLSCREEN) != 0;
        if (SDL_SetWindowFullscreen(window, !isFull)) Preferences.SetInt(FullscreenKey, isFull ? 0 : 1);
    }

    /// <summary>Does the same as the close button of the window.</summary>
    public static void Close()
    {
        var close = new SDL_Event { type = (uint)SDL_EventType.SDL_EVENT_QUIT };
        SDL_PushEvent(&close);
    }

    /// <summary>Shows a message, for players who see no console.</summary>
    public static void Tell(string message) =>
        SDL_ShowSimpleMessageBox(SDL_MessageBoxFlags.SDL_MESSAGEBOX_ERROR, "Kestrava", message, null);

    /// <summary>
    /// While the player drags or resizes the window, Windows and macOS block <see cref="ReadEvents"/>. Meanwhile <paramref name="frame"/> runs the game, so
    /// that the connection to the room does not time out.
    /// </summary>
    public void GoesOnWhileHeld(Action frame)
    {
        whileHeld = () =>
        {
            SDL_Event e;
            while (SDL_PeepEvents(&e, 1, SDL_EventAction.SDL_GETEVENT, (uint)SDL_EventType.SDL_EVENT_FIRST, (uint)SDL_EventType.SDL_EVENT_LAST) > 0) Handle(e);
            ReadSticks();
            frame();
        };
        SDL_AddEventWatch(&HearHold, 0);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static SDLBool HearHold(nint data, SDL_Event* e)
    {
        if ((SDL_EventType)e->type == SDL_EventType.SDL_EVENT_WINDOW_EXPOSED && e->window.data1 == 1) whileHeld!();
        return true;
    }

    /// <summary>Waits for the screen's next refresh before showing a picture.</summary>
    public bool VerticalSync { set => SDL_GL_SetSwapInterval(value ? 1 : 0); }

    /// <summary>For the libraries that look up graphics functions themselves.</summary>
    public static nint GetProcAddress(string name) => SDL_GL_GetProcAddress(name);

    public string Clipboard
    {
        get => SDL_GetClipboardText() ?? "";
        set => SDL_SetClipboardText(value);
    }

    public void Show()
    {
        if (!IsMinimised) SDL_GL_SwapWindow(window);
    }

    /// <summary>Waits until the next frame is due, for a steady frame rate. 0 does not wait.</summary>
    public void KeepBeat(int framesPerSecond)
    {
        if (framesPerSecond <= 0) return;
        ulong beat = 1_000_000_000ul / (ulong)framesPerSecond, now = SDL_GetTicksNS();
        nextBeat = Math.Max(nextBeat + beat, now); // a late frame is not caught up
        if (nextBeat > now) SDL_DelayPrecise(nextBeat - now);
    }

    void Measure()
    {
        int width, height;
        SDL_GetWindowSizeInPixels(window, &width, &height);
        (Width, Height) = (Math.Max(1, width), Math.Max(1, height));
    }

    /// <summary>Call this once before each frame.</summary>
    public void ReadEvents()
    {
        if (Devices.IsPointerLocked != isPointerLocked)
        {
            SDL_SetWindowRelativeMouseMode(window, isPointerLocked = Devices.IsPointerLocked);
            isPointerPlaced = true;
        }
        bool mayType = Devices.IsTyping || Devices.MayType;
        if (mayType != isTyping)
        {
            isTyping = mayType;
            if (isTyping) SDL_StartTextInput(window);
            else SDL_StopTextInput(window);
            isComposing = false;
        }
        if (isTyping && Devices.TypingAt != typingAt) PlaceTyping();

        SDL_Event e;
        while (SDL_PollEvent(&e)) Handle(e);
        ReadSticks();
    }

    void PlaceTyping()
    {
        var (from, to) = typingAt = Devices.TypingAt;
        (from, to) = (from / SDL_GetWindowPixelDensity(window), to / SDL_GetWindowPixelDensity(window));
        var area = new SDL_Rect { x = (int)from.X, y = (int)from.Y, w = (int)(to.X - from.X), h = (int)(to.Y - from.Y) };
        SDL_SetTextInputArea(window, &area, 0);
    }

    /// <summary>
    /// With several gamepads, the stick that is moved furthest counts, so that an unused one that trembles does no harm. While another window has the focus,
    /// all are at rest.
    /// </summary>
    void ReadSticks()
    {
        bool hasFocus = (SDL_GetWindowFlags(window) & SDL_WindowFlags.SDL_WINDOW_INPUT_FOCUS) != 0;
        for (int i = 0; i < sticks.Length; i++)
        {
            float furthest = 0;
            foreach (nint pad in pads.Values)
            {
                float value = Math.Max(SDL_GetGamepadAxis((SDL_Gamepad*)pad, (SDL_GamepadAxis)i) / 32767f, -1);
                if (hasFocus && MathF.Abs(value) > MathF.Abs(furthest)) furthest = value;
            }
            if (furthest == sticks[i]) continue;
            sticks[i] = furthest;
            Devices.ReportPad((PadAxis)i, (PadAxis)i is PadAxis.LeftY or PadAxis.RightY ? -furthest : furthest);
        }
    }

    void Handle(in SDL_Event e)
    {
        float density = SDL_GetWindowPixelDensity(window);
        switch ((SDL_EventType)e.type)
        {
            case SDL_EventType.SDL_EVENT_QUIT:
                WantsToClose = true;
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_CLOSE_REQUESTED:
                // Command+W closes a window on a Mac, and drivers press it by accident: the thumb slips off the handbrake while W accelerates
                WantsToClose |= !OperatingSystem.IsMacOS() || (SDL_GetModState() & SDL_Keymod.SDL_KMOD_GUI) == 0;
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
                Measure();
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_RESIZED:
                KeepSize();
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_FOCUS_LOST or SDL_EventType.SDL_EVENT_WINDOW_FOCUS_GAINED:
                bool hasFocus = (SDL_EventType)e.type == SDL_EventType.SDL_EVENT_WINDOW_FOCUS_GAINED;
                Devices.ReportFocus(hasFocus);
                isComposing = false;
                StickyKeys.MayAsk(!hasFocus);
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_MINIMIZED:
                GameLoop.Pause(true);
                break;
            case SDL_EventType.SDL_EVENT_WINDOW_RESTORED:
                GameLoop.Pause(false);
                break;

            case SDL_EventType.SDL_EVENT_KEY_DOWN when e.key.scancode == SDL_Scancode.SDL_SCANCODE_RETURN && (e.key.mod & SDL_Keymod.SDL_KMOD_ALT) != 0:
                if (!e.key.repeat) ToggleFullscreen();
                break;
            case SDL_EventType.SDL_EVENT_KEY_DOWN when isComposing: // Enter accepts the word, and must not send the line yet
                break;
            case SDL_EventType.SDL_EVENT_KEY_DOWN or SDL_EventType.SDL_EVENT_KEY_UP:
                if (!KeyCodes.ByScancode.TryGetValue(e.key.scancode, out var key)) break;
                if (e.key.repeat) Devices.ReportKeyRepeat(key);
                else Devices.ReportKey(key, e.key.down);
                break;
            case SDL_EventType.SDL_EVENT_KEYMAP_CHANGED:
                ReadKeycaps();
                break;
            case SDL_EventType.SDL_EVENT_TEXT_EDITING:
                isComposing = *e.edit.text != 0;
                break;
            case SDL_EventType.SDL_EVENT_TEXT_INPUT:
                isComposing = false;
                Devices.ReportText(Marshal.PtrToStringUTF8((nint)e.text.text) ?? "");
                break;

            case SDL_EventType.SDL_EVENT_MOUSE_MOTION:
                if (e.motion.which == SDL_TOUCH_MOUSEID) break;
                var move = isPointerPlaced ? Vector2.Zero : new Vector2(e.motion.xrel, e.motion.yrel) * density;
                isPointerPlaced = false;
                Devices.ReportMouse(new Vector2(e.motion.x, e.motion.y) * density, move);
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN or SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP:
                if (e.button.which == SDL_TOUCH_MOUSEID) break;
                Devices.ReportMouse(new Vector2(e.button.x, e.button.y) * density, Vector2.Zero);
                if (e.button.button is 1 or 2 or 3)
                    Devices.ReportMouse(e.button.button switch { 1 => MouseButton.Left, 2 => MouseButton.Middle, _ => MouseButton.Right }, e.button.down);
                break;
            case SDL_EventType.SDL_EVENT_MOUSE_WHEEL:
                Devices.ReportWheel(e.wheel.y);
                break;

            case SDL_EventType.SDL_EVENT_FINGER_DOWN:
                ReportFinger(e.tfinger, TouchPhase.Began);
                break;
            case SDL_EventType.SDL_EVENT_FINGER_MOTION:
                ReportFinger(e.tfinger, TouchPhase.Moved);
                break;
            case SDL_EventType.SDL_EVENT_FINGER_UP:
                ReportFinger(e.tfinger, TouchPhase.Ended);
                break;
            case SDL_EventType.SDL_EVENT_FINGER_CANCELED:
                ReportFinger(e.tfinger, TouchPhase.Cancelled);
                break;

            case SDL_EventType.SDL_EVENT_GAMEPAD_ADDED:
                pads[e.gdevice.which] = (nint)SDL_OpenGamepad(e.gdevice.which);
                ReadPadcaps(e.gdevice.which);
                break;
            case SDL_EventType.SDL_EVENT_GAMEPAD_REMOVED:
                if (pads.Remove(e.gdevice.which, out nint pad)) SDL_CloseGamepad((SDL_Gamepad*)pad);
                if (pads.Count == 0) Devices.ReportPadsGone();
                break;
            case SDL_EventType.SDL_EVENT_GAMEPAD_BUTTON_DOWN or SDL_EventType.SDL_EVENT_GAMEPAD_BUTTON_UP:
                ReadPadcaps(e.gbutton.which);
                if (e.gbutton.button <= (int)PadButton.Right) Devices.ReportPad((PadButton)e.gbutton.button, e.gbutton.down);
                break;
        }
    }

    /// <summary>Keyboards with other scripts also have Latin letters, and report those.</summary>
    static void ReadKeycaps()
    {
        Keycaps.Reset();
        foreach (var (place, key) in KeyCodes.ByScancode)
            Keycaps.Report(key, SDL_GetKeyName(SDL_GetKeyFromScancode(place, SDL_Keymod.SDL_KMOD_NONE, true)) ?? "");
    }

    void ReadPadcaps(SDL_JoystickID which)
    {
        if (!pads.TryGetValue(which, out nint pad)) return;
        Padcaps.Face = SDL_GetGamepadButtonLabel((SDL_Gamepad*)pad, SDL_GamepadButton.SDL_GAMEPAD_BUTTON_SOUTH) switch
        {
            SDL_GamepadButtonLabel.SDL_GAMEPAD_BUTTON_LABEL_CROSS => PadFace.Shapes,
            SDL_GamepadButtonLabel.SDL_GAMEPAD_BUTTON_LABEL_B => PadFace.MirroredLetters,
            _ => PadFace.Letters,
        };
    }

    void ShakePads(float strength, float seconds)
    {
        ushort force = (ushort)(ushort.MaxValue * Math.Clamp(strength, 0, 1));
        foreach (nint pad in pads.Values) SDL_RumbleGamepad((SDL_Gamepad*)pad, force, force, (uint)(1000 * seconds));
    }

    /// <summary>Macs also report fingers on the trackpad. These are ignored, because its corners are not those of the screen.</summary>
    void ReportFinger(in SDL_TouchFingerEvent finger, TouchPhase phase)
    {
        if (finger.touchID == SDL_MOUSE_TOUCHID || SDL_GetTouchDeviceType(finger.touchID) != SDL_TouchDeviceType.SDL_TOUCH_DEVICE_DIRECT) return;
        Devices.ReportTouch((long)finger.fingerID, phase, new(finger.x * Width, finger.y * Height));
    }

    public void Dispose()
    {
        StickyKeys.MayAsk(true);
        SDL_RemoveEventWatch(&HearHold, 0);
        Devices.Shaken -= ShakePads;
        foreach (nint pad in pads.Values) SDL_CloseGamepad((SDL_Gamepad*)pad);
        if (context != null) SDL_GL_DestroyContext(context);
        if (window != null) SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_VIDEO | SDL_InitFlags.SDL_INIT_GAMEPAD);
    }
}

/// <summary>Why there is no window, in one sentence for the player.</summary>
public sealed class WindowException(string message) : Exception(message);
