/*
 * Cuts a template at its braces once and joins the pieces with current values whenever the text is
 * wanted. Setting Template runs TakeApart; SetValue then stores values, and only Populate brings
 * them to the text and repaints the canvas. So set the template first, then the values, then
 * populate.
 */
using System.Text;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Events.Entrances;

/// <summary>
/// A sign whose text changes. Its template has placeholders in braces; it is split only once, and later only the values are inserted between the pieces.
/// </summary>
public sealed class HologramMergedText : Component
{
    static readonly StringBuilder Builder = new(256);

    string[] literals = [], values = [], slotNames = [];
    int[] slots = [];
    string template = """
        <size=2.5><color=#FFFFFFFF>{Title}</color></size>
        <line-height=82%><size=2.1><color=#FFFFFFFF>{Subtitle}</color></size>
        <line-height=95%><size=1.5><color=#FFFFFFFF>{Label}</color></size>
        <size=2.8><color=#FF9900FF>{Value}</color></size>
        """;

    public Text? targetText;
    public WorldCanvas? canvas; // repainted after each change
    public bool applyOnEnable;

    public string Template
    {
        get => template;
        set
        {
            template = value;
            TakeApart();
        }
    }

    void TakeApart()
    {
        var (pieces, places, names) = (new List<string>(), new List<int>(), new List<string>());
        int from = 0;
        // "LEVEL {a} pays {c}" gives the literals "LEVEL ", " pays " and "", and the slots 0 and
        // 1: there is one literal more than slots. A repeated name shares its index, and a brace
        // that is never closed stays plain text.
        for (int open; (open = template.IndexOf('{', from)) >= 0 && template.IndexOf('}', open) is var close and >= 0; from = close + 1)
        {
            pieces.Add(template[from..open]);
            string name = template[(open + 1)..close];
            if (!names.Contains(name)) names.Add(name);
            places.Add(names.IndexOf(name));
        }
        pieces.Add(template[from..]);
        (literals, slots, slotNames) = ([.. pieces], [.. places], [.. names]);
        // A new template drops all earlier values; a slot still null adds nothing to the text.
        values = new string[names.Count];
    }

    protected override void Enabled()
    {
        if (applyOnEnable) Populate();
    }

    public string GeneratedText
    {
        get
        {
            // Until Template is set there are no pieces, so the default comes back with its
            // braces.
            if (literals.Length == 0) return template;
            Builder.Clear();
            for (int i = 0; i < slots.Length; i++)
            {
                Builder.Append(literals[i]);
                if ((uint)slots[i] < (uint)values.Length) Builder.Append(values[slots[i]]);
            }
            return Builder.Append(literals[^1]).ToString();
        }
    }

    public void SetValue(string slotName, string value) => SetValue(Array.IndexOf(slotNames, slotName), value);

    public void SetValue(int slotIndex, string value)
    {
        // As uint, the -1 of an unknown name becomes huge and fails the test.
        if ((uint)slotIndex < (uint)values.Length) values[slotIndex] = value;
    }

    public void Populate()
    {
        if (targetText != null) targetText.Content = GeneratedText;
        if (canvas != null) canvas.Repaint();
    }
}
