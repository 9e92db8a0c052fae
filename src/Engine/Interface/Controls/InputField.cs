using System.Globalization;
using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Time;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>An editable line of text, with caret, selection and clipboard. While the player writes in it, the driving keys are off.</summary>
public sealed class InputField : Control, IPointerDrag, IPointerClick
{
    const double DoubleClick = 0.4; // seconds

    static readonly char[] wordEnds = [' ', '-', '.', ',', '/', '_'];

    string text = "";
    int caret, anchor;
    double blinkStart, entered;
    float scroll; // units of text that are hidden beyond the left edge
    bool isWriting;
    long opened = -1; // the frame in which a key opened the field: what was typed in that frame is not part of the text

    /// <summary>Where the text begins and ends inside the element.</summary>
    public Padding Padding = new(12, 0);
    public TextStyle Style = new(15);
    public string Placeholder = "";

    /// <summary>0: any length.</summary>
    public int LongestText;

    /// <summary>Returns whether a character may be written. If null, all but control characters.</summary>
    public Func<char, bool>? Allows;

    /// <summary>A player who returns to the field continues at the end of the text. Otherwise the text is selected, and typing replaces it.</summary>
    public bool KeepsText;

    /// <summary>Shows dots instead of characters.</summary>
    public bool IsSecret;

    public event Action<string>? Changed;

    /// <summary>The player wrote something that is not allowed, or too long.</summary>
    public event Action? Refused;

    /// <summary>Enter was pressed.</summary>
    public event Action<string>? Submitted;

    /// <summary>The player has left the field, in whatever way.</summary>
    public event Action<string>? Ended;

    public string Text
    {
        get => text;
        set
        {
            if (!SetWithoutNotifying(value)) return;
            Changed?.Invoke(text);
        }
    }

    public bool SetWithoutNotifying(string? value)
    {
        value = Clean(value ?? "");
        if (LongestText > 0) value = value[..WholeBefore(value, LongestText)];
        if (value == text) return false;
        text = value;
        caret = anchor = Math.Clamp(caret, 0, text.Length);
        return true;
    }

    public bool IsWriting => isWriting;

    /// <summary>The number of characters before the caret.</summary>
    public int Caret
    {
        get => caret;
        set => PutCaret(value, keepsAnchor: false);
    }

    public (int Start, int End) Selection => (Math.Min(caret, anchor), Math.Max(caret, anchor));
    public bool ShowsCaret => isWriting && (Clock.UnscaledTime - blinkStart) % 1 < 0.5;
    internal string Shown => IsSecret ? new('•', text.Length) : text;

    public void Select(int start, int end)
    {
        anchor = WholeBefore(text, start);
        PutCaret(end, keepsAnchor: true);
    }

    // ---- focus

    protected internal override void Act() => BeginWriting();

    protected internal override void FocusLost() => EndWriting();

    protected internal override void Disabled()
    {
        EndWriting();
        base.Disabled();
    }

    public void BeginWriting()
    {
        if (isWriting || !IsUsable) return;
        Focus.Set(this);
        isWriting = true;
        entered = Clock.UnscaledTime;
        opened = Devices.WasPressed(Key.Enter) || Devices.WasPressed(Key.Space) || Devices.WasTyped(Key.Tab) ? Clock.Frame : -1;
        Focus.BeginTyping();
        Select(KeepsText ? text.Length : 0, text.Length);
    }

    public void EndWriting()
    {
        if (!isWriting) return;
        isWriting = false;
        Focus.EndTyping();
        anchor = caret;
        Ended?.Invoke(text);
    }

    // ---- pointer

    public override void PointerDown(PointerEvent e)
    {
        base.PointerDown(e);
        bool wasWriting = isWriting;
        BeginWriting();
        if (!KeepsText && (!wasWriting || Clock.UnscaledTime - entered < DoubleClick)) return; // a double click selects all, like a single one
        PutCaret(CharacterAt(e.Position), Devices.IsModifierHeld(Key.LeftShift));
    }

    public void PointerClicked(PointerEvent e) { }
    public void DragBegan(PointerEvent e) => PutCaret(CharacterAt(e.PressedAt), keepsAnchor: false);
    public void Dragged(PointerEvent e) => PutCaret(CharacterAt(e.Position), keepsAnchor: true);
    public void DragEnded(PointerEvent e) { }

    int CharacterAt(Vector2 pixels) => TextBlock.Of(Shown, Style).CharacterAt(Area.PartAt(pixels).X * Area.Width - Padding.Left + scroll);

    // ---- keys

    protected internal override void Frame()
    {
        if (isWriting) Devices.TypingAt = (Area.ScreenPoint(new(0, 1)), Area.ScreenPoint(new(1, 0)));
        if (opened == Clock.Frame) return;
        for (int i = 0; isWriting && i < Devices.Typed.Count; i++)
        {
            var stroke = Devices.Typed[i];
            if (stroke.Text is null) Obey(stroke);
            else if (!stroke.WithCtrl) Write(stroke.Text);
        }
    }

    void Obey(in Keystroke stroke)
    {
        var (start, end) = Selection;
        bool byWord = stroke.WithCtrl, selects = stroke.WithShift, goesToSelection = !selects && end > start;
        var key = stroke.WithCtrl ? Keycaps.ByLetter(stroke.Key) : stroke.Key;
        switch (key)
        {
            case Key.Left: PutCaret(goesToSelection ? start : Beside(-1, byWord), selects); break;
            case Key.Right: PutCaret(goesToSelection ? end : Beside(1, byWord), selects); break;
            case Key.Home: PutCaret(0, selects); break;
            case Key.End: PutCaret(text.Length, selects); break;
            case Key.Backspace: Erase(Beside(-1, byWord)); break;
            case Key.Delete: Erase(Beside(1, byWord)); break;
            case Key.Enter:
                EndWriting();
                Focus.UseUpKey();
                Submitted?.Invoke(text); // a handler that rejects the text may open the field again
                break;
            case Key.Escape: EndWriting(); break;
            case Key.Tab: Focus.LeaveFor(this, selects ? -1 : 1); break;
            case Key.A when stroke.WithCtrl: Select(0, text.Length); break;
            case Key.V when stroke.WithCtrl: Write(Clipboard.Text.Trim('\r', '\n').ReplaceLineEndings(" ")); break; // keeps the words of two lines apart
            case Key.C or Key.X when stroke.WithCtrl && end > start && !IsSecret:
                Clipboard.Text = text[start..end];
                if (key == Key.X) Write("");
                break;
        }
    }

    /// <summary>Puts text in place of the selection.</summary>
    public void Write(string wanted)
    {
        var (start, end) = Selection;
        string added = Clean(wanted);
        if (LongestText > 0) added = added[..WholeBefore(added, LongestText - text.Length + end - start)];
        if (added.Length < wanted.Length) Refused?.Invoke();
        if (added.Length == 0 && (start == end || wanted.Length > 0)) return;
        text = string.Concat(text.AsSpan(0, start), added, text.AsSpan(end));
        PutCaret(start + added.Length, keepsAnchor: false);
        Changed?.Invoke(text);
    }

    void Erase(int to)
    {
        if (caret == anchor) anchor = to;
        Write("");
    }

    string Clean(string raw)
    {
        foreach (char letter in raw)
            if (!IsAllowed(letter))
                return string.Concat(raw.SelectMany(letter => IsAllowed(letter) ? $"{letter}" : Wording.WithoutAccent(letter)).Where(IsAllowed));
        return raw;
    }

    bool IsAllowed(char letter) => !char.IsControl(letter) && (Allows is null || Allows(letter));

    int Beside(int direction, bool byWord)
    {
        int at = direction < 0 ? WholeBefore(text, caret - 1) : caret + StringInfo.GetNextTextElementLength(text, caret);
        while (byWord && at > 0 && at < text.Length && !wordEnds.Contains(text[direction < 0 ? at - 1 : at])) at += direction;
        return at;
    }

    void PutCaret(int at, bool keepsAnchor)
    {
        caret = WholeBefore(text, at);
        if (!keepsAnchor) anchor = caret;
        blinkStart = Clock.UnscaledTime;
    }

    /// <summary>The last position up to this one that splits no emoji and no accented letter.</summary>
    static int WholeBefore(string text, int place)
    {
        if (place >= text.Length) return text.Length;
        int whole = 0;
        for (int next = 0; next <= place; next += StringInfo.GetNextTextElementLength(text, next)) whole = next;
        return whole;
    }

    // ---- drawing

    /// <summary>Draws text, selection and caret, scrolled so that the caret is always visible.</summary>
    public void DrawText(Pen pen, SKColor letters, SKColor faint, SKColor selected)
    {
        var block = TextBlock.Of(Shown, Style);
        float room = pen.Width - Padding.Across, middle = pen.Height / 2, half = Style.Size * 0.72f, at = block.EdgeBefore(caret);
        scroll = Math.Clamp(scroll, at - room, at);
        scroll = Math.Clamp(scroll, 0, MathF.Max(0, block.Width - room));

        pen.Canvas.Save();
        pen.Canvas.ClipRect(new(Padding.Left - 1, 0, pen.Width - Padding.Right + 2, pen.Height));
        float left = Padding.Left - scroll;
        if (isWriting && caret != anchor)
        {
            float from = block.EdgeBefore(anchor);
            pen.Box(new(left + MathF.Min(from, at), middle - half, left + MathF.Max(from, at), middle + half), selected, 2);
        }
        if (text.Length == 0 && !isWriting) pen.Text(Placeholder, Padding.Left, middle, Style, faint);
        else pen.Text(block, left, middle - block.Height / 2, letters, shadow: false); // as the player wrote it: not translated
        if (ShowsCaret) pen.Box(SKRect.Create(left + at - 0.75f, middle - half, 1.5f, half * 2), letters);
        pen.Canvas.Restore();
    }
}
