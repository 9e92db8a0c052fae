/*
 * Lets the player step through character models and mix a colour for each region, with the result
 * shown on a preview character. Build lays out the widgets, Created connects their events, and
 * Setup then loads a model with its colours. The rows, the presets and the preview work on one
 * colour array, so a change goes into the array first and is shown afterwards. The choice of model
 * belongs to the owner: arrows and random button raise events, and the owner answers with
 * SetCharacterModel and ApplyRandomPreset.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus.Intro;

/// <summary>The second step: a character model and its colours. The preview on the stage shows each colour while it is still being mixed.</summary>
public sealed class IntroCharacterCustomizationPanel : Component
{
    const int Legs = 6;

    /// <summary>
    /// This is the order on the sheet, not that of the colour array. The number beside each name is
    /// the index into the array, which is why 4 can stand before 3.
    /// </summary>
    static readonly (string Name, int Region)[] regions = // names that fit all clothes: "Top" may be a T-shirt or a jacket, "Second color" its collar
        [("Eyes", 0), ("Skin", 1), ("Hair", 2), ("Top", 4), ("Second color", 3), ("Details", 5), ("Bottom", Legs), ("Shoes", 7)];

    [Needed] public Button finishButton = null!, backButton = null!, randomPresetButton = null!, previousCharacterButton = null!, nextCharacterButton = null!;
    [Needed] public ColorRow[] colorSections = null!;
    [Needed] public PreviewCharacter Preview = null!;

    public event Action<int, NetworkColor[]>? OnFinishPressed;
    public event Action? OnRandomizeRequested, OnBackPressed;
    public event Action<int>? OnModelStepped;

    /// <summary>
    /// Setup copies into this array and OnFinishPressed hands out a copy, so mixing colours does
    /// not change the owner's array.
    /// </summary>
    readonly NetworkColor[] _workingColors = new NetworkColor[CharacterPalettes.Regions];
    int _currentModelId, _lastPresetIndex = -1;

    public static IntroCharacterCustomizationPanel Build(Area screen, Area sheet, PreviewCharacter preview)
    {
        var list = sheet.List(4);
        Area.Of(list).Grow = 1;
        ColorRow[] rows = [.. regions.Select(region => ColorRow.New(list.Content, region.Name, region.Region))];
        var buttons = sheet.Row();
        var back = buttons.IconButton(Icons.Back, 56);
        back.AddEscape();
        var finish = buttons.MainButton("Done", Icons.Next);
        (finish.Area.SizeDelta, finish.Area.Grow) = (new(0, 56), 1);

        var models = screen.Row(10, name: "Models").Hang(At.Bottom, x: 232, y: Surfaces.Margin); // below the preview
        var previous = models.IconButton(Icons.Back, 48);
        var random = models.Button("Random", Icons.Recover);
        random.Area.SizeDelta = new(150, 48);
        var next = models.IconButton(Icons.Next, 48);
        return screen.Object.Add<IntroCharacterCustomizationPanel>(panel =>
        {
            (panel.finishButton, panel.backButton, panel.randomPresetButton) = (finish, back, random);
            (panel.previousCharacterButton, panel.nextCharacterButton) = (previous, next);
            (panel.colorSections, panel.Preview) = (rows, preview);
        });
    }

    protected override void Created()
    {
        finishButton.Clicked += () => OnFinishPressed?.Invoke(_currentModelId, [.. _workingColors]);
        backButton.Clicked += () => OnBackPressed?.Invoke();
        previousCharacterButton.Clicked += () => OnModelStepped?.Invoke(-1);
        nextCharacterButton.Clicked += () => OnModelStepped?.Invoke(1);
        randomPresetButton.Clicked += () =>
        {
            CloseColorPickers();
            OnRandomizeRequested?.Invoke();
        };
        foreach (var row in colorSections)
        {
            row.Chosen += color => Paint(row, color);
            // Closes the pickers of all rows, the raising one included, so that none stays open in
            // another row.
            row.ColorPickerOpened += CloseColorPickers;
        }
    }

    public void Setup(int characterModelId, NetworkColor[]? initialColors)
    {
        // The colours must be in place before SetCharacterModel, which already draws the preview
        // with them. A null or too short array is replaced as a whole by the model's own colours;
        // a longer one is cut.
        if (initialColors is { Length: >= CharacterPalettes.Regions }) initialColors.AsSpan(0, CharacterPalettes.Regions).CopyTo(_workingColors);
        else TakeModelColors(characterModelId);
        CloseColorPickers();
        SetCharacterModel(characterModelId);
        BuildUISections();
    }

    /// <summary>
    /// Gives white for every region if the registry does not know the model.
    /// </summary>
    void TakeModelColors(int characterModelId)
    {
        CharacterRegistryHolder.TryGetCharacterById(characterModelId, out var model);
        for (int region = 0; region < _workingColors.Length; region++)
            _workingColors[region] = model is null ? NetworkColor.White : new(region switch
            {
                0 => model.color0, 1 => model.color1, 2 => model.color2, 3 => model.color3,
                4 => model.color4, 5 => model.color5, 6 => model.color6, _ => model.color7,
            });
    }

    public void SetCharacterModel(int characterModelId)
    {
        _currentModelId = characterModelId;
        // An unknown model counts as having legs. For a model in an overall just the row is
        // hidden: the colour at index 6 stays in the array and is there again for the next model
        // with legs.
        bool hasLegs = !CharacterRegistryHolder.TryGetCharacterById(characterModelId, out var model) || !model.isInOverall;
        foreach (var row in colorSections)
            if (row.Region == Legs) row.Object.SetActive(hasLegs);
        ShowOnStage();
    }

    void ShowOnStage() => Preview.Show(_currentModelId, _workingColors);

    void Paint(ColorRow row, NetworkColor color)
    {
        _workingColors[row.Region] = color;
        row.Show(color);
        ShowOnStage();
    }

    /// <summary>
    /// The rows do not follow the array by themselves, so this has to run after a change that did
    /// not come from a row.
    /// </summary>
    public void BuildUISections()
    {
        foreach (var row in colorSections) row.Show(_workingColors[row.Region]);
    }

    void CloseColorPickers()
    {
        foreach (var row in colorSections) row.CloseColorPicker();
    }

    // ---- random colours

    public bool FillRandomPreset(NetworkColor[]? targetColors)
    {
        // Works on the caller's array and leaves the panel's own colours alone, but the drawn
        // preset still counts as the last one.
        if (targetColors is null || targetColors.Length < CharacterPalettes.Regions) return false;
        CharacterPalettes.ApplyPresetToColors(PickRandomPresetIndex(), targetColors);
        return true;
    }

    /// <summary>Never picks the same preset twice in a row.</summary>
    public int PickRandomPresetIndex()
    {
        // A repeated draw moves on to the next preset and wraps: with 5 presets, 4 picked last and
        // 4 drawn again, (4 + 1) % 5 gives 0. The starting value -1 matches no draw. If there is a
        // single preset, the result is 0 each time.
        int count = CharacterPalettes.PresetIndexCombos.Length, drawn = Random.Shared.Next(count);
        return _lastPresetIndex = drawn == _lastPresetIndex ? (drawn + 1) % count : drawn;
    }

    public void ApplyRandomPreset()
    {
        CharacterPalettes.ApplyPresetToColors(PickRandomPresetIndex(), _workingColors);
        CloseColorPickers();
        ShowOnStage();
        BuildUISections();
    }
}
