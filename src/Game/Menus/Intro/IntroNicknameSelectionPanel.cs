/*
 * Asks for a nickname and a profile picture and passes both to the owner through OnNextPressed.
 * Setup fills the field, builds the picture buttons and selects one; ApplyPrefill can replace that
 * proposal later. The field's own check limits the characters, while the shortest length is
 * enforced when editing ends and again when going on. The selected picture is an index into the
 * database's sprites, and the buttons keep the same order.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Menus.Intro;

/// <summary>The first step: a name and a picture. If the name is too short, the proposed one is used.</summary>
public sealed class IntroNicknameSelectionPanel : Component
{
    public const int ShortestName = 3, LongestName = 16;
    public const string Rule = "Latin letters, digits, - . and _, 3 to 16.";

    const int PictureRows = 4; // only a few, so that arrow keys soon get past them
    const float PictureSize = 54, PictureFrame = 2, PictureGap = 8; // a strip of the next column shows that there are more

    [Needed] public InputField nicknameInput = null!;
    [Needed] public Button nextButton = null!;
    [Needed] public Avatar selectedProfilePictureImage = null!;
    [Needed] public Area profilePictureContainer = null!;
    public int minNicknameLength = ShortestName, maxNicknameLength = LongestName;

    public event Action<string, int>? OnNextPressed;

    readonly List<Button> pictures = [];
    ProfilePictureDatabase? _database;
    int _selectedPictureId;
    /// <summary>
    /// The last usable name from the owner, already sanitised. While it is empty, a generated name
    /// takes the place of one that is too short.
    /// </summary>
    string _fallbackNickname = "";

    public static IntroNicknameSelectionPanel Build(Area screen, Area sheet)
    {
        var you = sheet.Row(20);
        var picture = you.Avatar("", isYou: true, 84);
        var name = you.Column(6);
        name.Grow = 1;
        var field = AddName(name, sheet);
        sheet.Line();
        // The height holds four rows: 4 * (54 + 8) + 8 = 256.
        var table = sheet.PulledRow(PictureRows * (PictureSize + PictureGap) + PictureGap).Child("Pictures");
        table.Object.Add<Grid>(grid => (grid.CellWidth, grid.CellHeight, grid.Gap, grid.Padding) = (PictureSize, PictureSize, PictureGap, new(PictureGap / 2)));
        sheet.Spring();
        var next = sheet.MainButton("Next", Icons.Next);
        next.Area.SizeDelta = new(0, 56);
        return screen.Object.Add<IntroNicknameSelectionPanel>(panel =>
            (panel.nicknameInput, panel.nextButton, panel.selectedProfilePictureImage, panel.profilePictureContainer) = (field, next, picture, table));
    }

    /// <summary>Adds a field for a name, and below it the rules for names.</summary>
    public static InputField AddName(Area column, Area below)
    {
        column.Text("Your name", Letters.Label, Ink.Soft);
        var field = column.Field("", longest: LongestName);
        field.Allows = AllowsNicknameChar;
        var rule = below.Text(Rule, Letters.Label, Ink.Soft);
        // The rule is shown in the warning colour after a refusal, until editing ends.
        field.Refused += () => rule.Color = Ink.Warning;
        field.Ended += _ => rule.Color = Ink.Soft;
        return field;
    }

    protected override void Created()
    {
        nicknameInput.LongestText = maxNicknameLength;
        nicknameInput.Ended += written => nicknameInput.SetWithoutNotifying(BuildFinalNickname(written));
        nicknameInput.Submitted += _ => GoOn();
        nextButton.Clicked += GoOn;
    }

    /// <summary>
    /// Applies the length rule itself, so the result does not depend on whether the handler of
    /// Ended has run before.
    /// </summary>
    void GoOn() => OnNextPressed?.Invoke(BuildFinalNickname(nicknameInput.Text), _selectedPictureId);

    public void Setup(ProfilePictureDatabase? database, string? initialNickname, int initialPictureId)
    {
        _database = database;
        // Drops what the field would not allow: "Jörg K" becomes "JrgK".
        _fallbackNickname = SanitizeNicknameInput(initialNickname);
        nicknameInput.SetWithoutNotifying(_fallbackNickname.Length > 0 ? _fallbackNickname : GenerateNickname());
        // The buttons must exist before a picture is proposed, because that marks one of them and
        // scrolls to it.
        ShowPictures();
        ProposePicture(initialPictureId);
    }

    /// <summary>Shows the name and picture that the server has for this player.</summary>
    public void ApplyPrefill(string? nickname, int profilePictureId)
    {
        // A name without a single allowed character is ignored, and the earlier fallback is shown
        // instead.
        if (SanitizeNicknameInput(nickname) is { Length: > 0 } known) _fallbackNickname = known;
        nicknameInput.SetWithoutNotifying(_fallbackNickname);
        ProposePicture(profilePictureId);
    }

    public string GetCurrentNicknameText() => nicknameInput.Text;
    public int GetCurrentProfilePictureId() => _selectedPictureId;

    void ShowPictures()
    {
        // An equal count is taken to mean that the buttons are already built, so returning to this
        // step keeps them.
        if (_database is null || pictures.Count == _database.Sprites.Count) return;
        profilePictureContainer.Clear();
        pictures.Clear();
        // Rounds up, so that a partly filled column counts too: 10 sprites give (10 + 3) / 4 = 3
        // columns.
        profilePictureContainer.Object.Get<Grid>()!.Columns = (_database.Sprites.Count + PictureRows - 1) / PictureRows;
        for (int i = 0; i < _database.Sprites.Count; i++)
        {
            // The click handler runs after the loop and needs its own copy; the loop variable
            // would have its final value by then.
            int id = i;
            var button = profilePictureContainer.Pressable("Picture", PressGround.Card, PictureFrame);
            button.Clicked += () => SelectPictureId(id);
            var picture = button.Area.Avatar("", size: PictureSize - 2 * PictureFrame);
            picture.Picture = _database.Sprites[i];
            picture.Object.Add<CheckOnPicture>(check => (check.Control, check.Rim) = (button, PictureFrame));
            pictures.Add(button);
        }
    }

    public void SelectPictureId(int pictureId)
    {
        // Without a database the id is kept as it is, and no picture is shown for it.
        _selectedPictureId = _database?.ResolveInitialSelection(pictureId) ?? pictureId;
        selectedProfilePictureImage.Picture = _database?.GetSpriteOrDefault(_selectedPictureId);
        for (int i = 0; i < pictures.Count; i++) pictures[i].IsChosen = i == _selectedPictureId;
    }

    /// <summary>
    /// Also scrolls, which a click does not need: a proposed picture may lie outside the visible
    /// strip.
    /// </summary>
    void ProposePicture(int pictureId)
    {
        SelectPictureId(pictureId);
        if (_selectedPictureId < pictures.Count && profilePictureContainer.Object.FindInParents<ScrollView>() is ScrollView list)
            list.Show(pictures[_selectedPictureId].Area, isCentred: true);
    }

    // ---- names

    public static bool AllowsNicknameChar(char character) => char.IsAsciiLetterOrDigit(character) || character is '-' or '.' or '_';

    /// <summary>
    /// Filters before cutting, so dropped characters do not use up the allowed length. Null gives
    /// an empty string.
    /// </summary>
    public string SanitizeNicknameInput(string? value) => string.Concat((value ?? "").Where(AllowsNicknameChar).Take(maxNicknameLength));

    /// <summary>
    /// Looks at the length alone: with a minimum of 3, "Al" gives way to the fallback and "Ali"
    /// stays.
    /// </summary>
    public string BuildFinalNickname(string raw) =>
        raw.Length >= minNicknameLength ? raw : _fallbackNickname.Length > 0 ? _fallbackNickname : GenerateNickname();

    static string GenerateNickname() => RandomNameGenerator.GenerateFromSeed(UserDetails.Instance?.Account.DeviceId ?? "");
}
