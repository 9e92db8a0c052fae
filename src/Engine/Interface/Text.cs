namespace Kestrava.Engine.Interface;

/// <summary>A text on an element, in the middle of its height unless set otherwise. Its tags are those of <see cref="RichText"/>.</summary>
public sealed class Text : Graphic, IContent
{
    string content = "";
    TextStyle style = new(15);
    float align, smallest;
    bool isLiteral, keepsWords, wraps, cuts;
    TextBlock? natural, shown;
    (float Width, float Height) shownFor;
    int wording; // version of the language for which the text was laid out

    public string Content { get => content; set => Set(ref content, value ?? ""); }
    public TextStyle Style { get => style; set => Set(ref style, value); }

    /// <summary>For text written by players: tags are shown, not applied.</summary>
    public bool IsLiteral { get => isLiteral; set => Set(ref isLiteral, value); }

    /// <summary>For players' text into which the game has put tags: these work, but nothing is translated.</summary>
    public bool KeepsWords { get => keepsWords; set => Set(ref keepsWords, value); }

    /// <summary>0 begins at the left, 0.5 is in the middle, 1 ends at the right.</summary>
    public float Align { get => align; set => Set(ref align, value); }

    /// <summary>0 is at the top, 0.5 in the middle, 1 at the bottom.</summary>
    public float AlignDown { get; set; } = 0.5f;

    /// <summary>Continues in the next line when the element is too narrow.</summary>
    public bool Wraps { get => wraps; set => Set(ref wraps, value); }

    /// <summary>Ends in "…" when the element is too narrow, after shrinking as far as <see cref="SmallestSize"/> allows.</summary>
    public bool Cuts { get => cuts; set => Set(ref cuts, value); }

    /// <summary>Shrinks down to this size to fit into the element. 0: never.</summary>
    public float SmallestSize { get => smallest; set => Set(ref smallest, value); }

    /// <summary>For text directly on the picture of the world.</summary>
    public bool HasShadow { get; set; }

    void Set<T>(ref T field, T value)
    {
        if (EqualityComparer<T>.Default.Equals(field, value)) return;
        field = value;
        natural = shown = null;
    }

    string Worded => isLiteral || keepsWords ? content : Wording.Of(content);

    TextBlock Natural
    {
        get
        {
            if (wording != Wording.Version) (wording, natural, shown) = (Wording.Version, null, null);
            return natural ??= new(Worded, style, isLiteral, align: align);
        }
    }

    public float NaturalWidth => content.Length == 0 ? 0 : MathF.Ceiling(Natural.Width * 4) / 4;
    public float HeightAt(float width) => content.Length == 0 ? 0 : Fitted(width, float.PositiveInfinity).Height;

    TextBlock Fitted(float width, float height)
    {
        if (Natural.Width <= width + 0.01f && Natural.Height <= height + 0.01f || !wraps && !cuts && smallest <= 0) return Natural;
        bool isFitted = shownFor == (width, height) || shownFor.Width == width && shownFor.Height > height && shown?.Height <= height + 0.01f;
        if (shown is not null && isFitted) return shown;
        shownFor = (width, height);
        float room = wraps || cuts && smallest <= 0 ? width : float.PositiveInfinity, size = style.Size;
        shown = new(Worded, style, isLiteral, room, align, cuts && !wraps);
        while (smallest > 0 && size > smallest && (shown.Width > width + 0.01f || shown.Height > height + 0.01f))
        {
            size = MathF.Max(smallest, wraps ? size * 0.94f : MathF.Min(size * width / shown.Width, size - 0.25f));
            shown = new(Worded, style with { Size = size }, isLiteral, room, align, cuts && !wraps);
        }
        if (cuts && !wraps && shown.Width > width + 0.01f) shown = new(Worded, style with { Size = size }, isLiteral, width, align, cuts: true);
        return shown;
    }

    protected override void Draw(Pen pen)
    {
        if (content.Length == 0) return;
        var block = Fitted(pen.Width, smallest > 0 ? pen.Height : float.PositiveInfinity);
        pen.Text(block, (pen.Width - block.Width) * align, (pen.Height - block.Height) * AlignDown, Color, HasShadow);
    }
}
