/*
 * Keeps an index into a list of options, which button clicks move through Step and callers through
 * SetOptions or SetSelection, all ending in Show so that index and text change together.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Workshop.Panels;

/// <summary>Steps through a few options and wraps around at the ends.</summary>
public sealed class SelectionPanelController : Component
{
    [Needed] public Text selectionText = null!;
    [Needed] public Button previousButton = null!, nextButton = null!;

    string[] options = [];
    int currentIndex;

    public event Action<int, string>? OnSelectionChanged;

    protected override void Created()
    {
        previousButton.Clicked += () => Step(-1);
        nextButton.Clicked += () => Step(1);
    }

    public int GetCurrentIndex() => currentIndex;
    public string GetCurrentValue() => currentIndex < options.Length ? options[currentIndex] : "";

    /// <summary>
    /// Null or empty input keeps the previous options. The array is stored without copying, and
    /// OnSelectionChanged is not raised.
    /// </summary>
    public void SetOptions(string[]? newOptions, int startIndex)
    {
        if (newOptions is not { Length: > 0 })
        {
            GameLog.Warn("[SelectionPanelController] Cannot set empty or null options.");
            return;
        }
        options = newOptions;
        Show(Math.Clamp(startIndex, 0, options.Length - 1));
    }

    public void SetSelection(int index, bool silent)
    {
        // Clamping comes before the comparison: with 3 options, index 9 becomes 2, and nothing is
        // raised if 2 is already shown.
        if (options.Length == 0 || Math.Clamp(index, 0, options.Length - 1) is var wanted && wanted == currentIndex) return;
        Show(wanted);
        if (!silent) OnSelectionChanged?.Invoke(currentIndex, GetCurrentValue());
    }

    void Step(int by)
    {
        if (options.Length < 2) return;
        // Adding the length avoids a negative remainder: back from 0 of 3 gives (0 - 1 + 3) % 3 =
        // 2.
        Show((currentIndex + by + options.Length) % options.Length);
        OnSelectionChanged?.Invoke(currentIndex, GetCurrentValue());
    }

    void Show(int index) => selectionText.Content = options[currentIndex = index];
}
