/*
 * Keeps the newest log lines in memory and shows the last of them in a panel with a command field.
 * Log.Written feeds the queue through Keep, possibly from other threads, so the queue is only
 * touched under its lock. Frame opens the panel, Run looks up what was submitted in Commands, and
 * the end of writing hides the panel again.
 */
using System.Text;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Interface.Dialogs;

/// <summary>Shows the log. Ctrl and the key below Escape open it. "logs" turns the game's own lines on or off, "copylogs" and "savelogs" export them.</summary>
public sealed class DebugConsole : Component
{
    const int MostLines = 2000, ShownLines = 24;

    [Needed] public SceneObject panel = null!;
    [Needed] public Text shownLines = null!;
    [Needed] public InputField command = null!;

    /// <summary>The commands, in lower case. Other code can add its own.</summary>
    public readonly Dictionary<string, Action> Commands = [];

    readonly Queue<string> lines = []; // written to by any thread

    public static DebugConsole Build(Area screen)
    {
        var console = screen.VeilPanel("Console", gap: 8).Band(1, 420);
        console.Object.Add<FocusPanel>();
        var lines = console.Text("", Letters.Micro);
        (lines.IsLiteral, lines.Area.Grow) = (true, 1);
        var command = console.Field("logs, copylogs, savelogs, logmotion");
        command.Allows = char.IsAsciiLetter; // keeps out the key that opens the console
        console.Object.SetActive(false);
        return screen.Object.Add<DebugConsole>(made => (made.panel, made.shownLines, made.command) = (console.Object, lines, command));
    }

    protected override void Created()
    {
        (Commands["logs"], Commands["copylogs"], Commands["savelogs"]) = (SwitchLogs, CopyLogs, SaveLogs);
        command.Submitted += Run;
        command.Ended += _ => panel.SetActive(false);
        Log.Written += Keep;
    }

    /// <summary>
    /// Log would otherwise go on calling Keep and hold on to the destroyed console.
    /// </summary>
    protected override void Destroyed() => Log.Written -= Keep;

    /// <summary>
    /// At 2000 lines the oldest makes room for the new one, so the queue never grows beyond
    /// MostLines.
    /// </summary>
    void Keep(LogLevel level, string line)
    {
        lock (lines)
        {
            if (lines.Count == MostLines) lines.Dequeue();
            lines.Enqueue(line);
        }
    }

    /// <summary>
    /// Joins the newest lines, oldest first, into a string that can be used after the lock is
    /// released. If there are fewer than asked for, it takes them all.
    /// </summary>
    string Collect(int newest = MostLines)
    {
        lock (lines) return string.Join('\n', lines.TakeLast(newest));
    }

    protected override void Frame()
    {
        if (panel.IsActive || !Devices.WasPressed(Key.Backquote) || !Devices.IsModifierHeld(Key.LeftCtrl)) return; // Ctrl, because Escape is next to the key
        // The text is taken once on opening; lines logged later appear when the console is opened
        // again.
        shownLines.Content = Collect(ShownLines);
        command.SetWithoutNotifying("");
        panel.SetActive(true);
        command.BeginWriting();
    }

    /// <summary>
    /// Input is lowered before the lookup, so "CopyLogs" finds "copylogs", but a key added with
    /// capitals would never be found. Unknown names do nothing.
    /// </summary>
    public void Run(string name)
    {
        if (Commands.TryGetValue(name.ToLowerInvariant(), out var act)) act();
    }

    static void SwitchLogs()
    {
        BuildLoggingRuntime.LogsEnabled = !BuildLoggingRuntime.LogsEnabled;
        Log.Info($"The game's own lines are {(BuildLoggingRuntime.LogsEnabled ? "on" : "off")}");
    }

    void CopyLogs()
    {
        // Collected before the message below is logged, so the copy does not contain it.
        Clipboard.Text = Collect();
        Log.Info("All logs copied to clipboard!");
    }

    void SaveLogs()
    {
        // The name is exact to the second, in UTC; two saves within one second get the same path.
        string path = Path.Combine(Storage.DataFolder, $"logs-{Clock.UtcNow:yyyyMMdd-HHmmss}.txt");
        Storage.WriteAtomically(path, Encoding.UTF8.GetBytes(Collect()));
        Log.Info($"Logs saved to {path}");
    }
}
