/*
 * Connects a slider, two buttons and an optional text. The slider holds the only copy of the
 * value: a button sets it one step away, and the slider's Changed event then updates the text and
 * raises onValueChanged. Handlers are attached in Created and removed in Destroyed.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>A slider with a button for less and one for more.</summary>
public sealed class StepperSlider : Component
{
    [Needed] public Slider slider = null!;
    [Needed] public Button incrementButton = null!, decrementButton = null!;
    public Text? valueText;
    public float step = 1;
    public string valueFormat = "F0", suffix = "";

    public event Action<float>? onValueChanged;

    protected override void Created()
    {
        slider.Changed += HandleSliderValueChanged;
        incrementButton.Clicked += IncrementValue;
        decrementButton.Clicked += DecrementValue;
    }

    protected override void Destroyed()
    {
        slider.Changed -= HandleSliderValueChanged;
        incrementButton.Clicked -= IncrementValue;
        decrementButton.Clicked -= DecrementValue;
    }

    public void Initialize(float minValue, float maxValue, float currentValue, string suffix)
    {
        // The range is set before the value, so that the value is applied to the new range and not
        // the previous one.
        slider.SetRange(minValue, maxValue);
        this.suffix = suffix;
        SetValue(currentValue, notify: false);
    }

    public void SetValue(float value, bool notify = true)
    {
        if (notify) slider.Value = value;
        else
        {
            slider.SetWithoutNotifying(value);
            // The handler that normally writes the text is bypassed here, so it is written
            // directly, from the value that the slider now holds.
            UpdateValueText(slider.Value);
        }
    }

    public void IncrementValue() => SetValue(slider.Value + step);
    public void DecrementValue() => SetValue(slider.Value - step);

    void HandleSliderValueChanged(float value)
    {
        UpdateValueText(value);
        onValueChanged?.Invoke(value);
    }

    void UpdateValueText(float value)
    {
        if (valueText != null) valueText.Content = value.ToString(valueFormat, CultureInfo.InvariantCulture) + suffix;
    }
}
