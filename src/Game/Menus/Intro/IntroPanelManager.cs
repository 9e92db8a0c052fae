/*
 * Runs the two steps in which a player sets name, picture, model and colours, and saves the
 * result. BeginFlow or BeginEditProfileFlow loads the saved state into the working fields and
 * shows a step. The name step leads to the looks step, whose finish routine sends name and picture
 * to the server if needed, saves everything and invokes the completion callback. On a first run
 * the server's stored profile may arrive in between and replace an untouched proposal. While the
 * flow is visible, the preview takes the place of the car and becomes the orbit camera's target;
 * hiding gives both back.
 */
using System.Net;
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Backend;
using Kestrava.Game.Cameras;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Menus.Intro;

/// <summary>
/// Asks for the player's name and picture, then for their looks. New players see it at the first start, and their answers are kept; everybody
/// else opens it from the profile, and can leave without changes.
/// </summary>
public sealed class IntroPanelManager : Component, IMenuInternalBackHandler
{
    /// <summary>
    /// FirstTimeSetup also saves after the first step, logs analytics and accepts the server's
    /// prefill. EditProfile saves nothing before the second step is finished, which is why it can
    /// be left without changes.
    /// </summary>
    public enum IntroMode { FirstTimeSetup, EditProfile }

    const float TopOfFirstRun = 34, TopBelowBackButton = 84; // units

    [Needed] public SceneObject nicknameSelectionPanel = null!, characterCustomizationPanel = null!;
    [Needed] public IntroNicknameSelectionPanel nicknamePanelController = null!;
    [Needed] public IntroCharacterCustomizationPanel customizationPanelController = null!;
    [Needed] public PreviewCharacter Preview = null!;
    [Needed] public Area[] Sheets = null!; // the columns of both steps
    [Needed] public Text[] Steps = null!;
    [Needed] public Group Looks = null!;   // the second step; disabled while the server checks the profile, because what was sent can no longer change

    /// <summary>
    /// Loaded when a flow begins and replaced when it is finished; in between, the customization
    /// panel mixes in an array of its own.
    /// </summary>
    readonly NetworkColor[] _regionColors = new NetworkColor[CharacterPalettes.Regions];
    /// <summary>
    /// The _startupManaged values remember what was proposed to a new player, so that a comparison
    /// can tell whether the player changed it. An empty name means that nothing was proposed.
    /// </summary>
    string _nickname = "", _startupManagedNickname = "", _ftueStartingNickname = "";
    int _profilePictureId, _characterModelId, _startupManagedProfilePictureId;
    Action? _onCompleted, _onCancelled;
    IntroMode _currentMode;
    /// <summary>
    /// Set when the player leaves the first step with "Next". The server's prefill is then ignored
    /// until another flow begins.
    /// </summary>
    bool _startupProfileCommittedThisSession;
    double _ftueFlowStartedAt;
    /// <summary>
    /// Also tells whether the camera is on the preview: it is set on showing and null again after
    /// hiding.
    /// </summary>
    Transform? seenBefore; // the camera's previous target

    static ProfilePictureDatabase? Pictures => References.ProfilePictureDatabase;

    /// <summary>
    /// Both steps are children of one screen and are switched by activating one of them. They share
    /// a single preview: the manager shows and hides it, and the second panel dresses it.
    /// </summary>
    public static void Build(Area screen)
    {
        var preview = new SceneObject("Person on the stage").Add<PreviewCharacter>();
        var name = screen.Child("Name").Fill();
        var looks = screen.Child("Looks").Fill();
        var (nameSheet, nameStep) = BuildSheet(name, "Who is driving?");
        var (looksSheet, looksStep) = BuildSheet(looks, "Choose your look");
        var first = IntroNicknameSelectionPanel.Build(name, nameSheet);
        var second = IntroCharacterCustomizationPanel.Build(looks, looksSheet, preview);
        screen.Object.Add<IntroPanelManager>(intro =>
        {
            (intro.nicknameSelectionPanel, intro.characterCustomizationPanel) = (name.Object, looks.Object);
            (intro.nicknamePanelController, intro.customizationPanelController, intro.Preview) = (first, second, preview);
            (intro.Sheets, intro.Steps, intro.Looks) = ([nameSheet, looksSheet], [nameStep, looksStep], looks.Object.Add<Group>());
        });
    }

    static (Area Sheet, Text Step) BuildSheet(Area screen, string title)
    {
        var sheet = screen.SideSheet(top: TopOfFirstRun);
        var head = sheet.Column(8);
        // Empty for now, because the number of steps depends on the mode; Begin writes the text.
        var step = head.Text("", Letters.Label, Ink.Soft);
        head.Text(title, Letters.Headline).SmallestSize = 22;
        return (sheet, step);
    }

    protected override void Created()
    {
        nicknamePanelController.OnNextPressed += HandleNicknameNext;
        customizationPanelController.OnFinishPressed += (model, colors) => StartRoutine(HandleCustomizationFinish(model, colors));
        customizationPanelController.OnRandomizeRequested += HandleRandomizeRequested;
        customizationPanelController.OnBackPressed += () => HandleBackButton();
        customizationPanelController.OnModelStepped += CycleCharacterModel;
        // These two events are static and outlive the screen, so Destroyed must remove the
        // handlers. Otherwise a destroyed manager would stay referenced and still be called.
        APIManager.OnStartupProfilePrefillAvailable += HandleStartupProfilePrefillAvailable;
        APIManager.OnNameRefused += HandleNameRefused;
    }

    protected override void Destroyed()
    {
        APIManager.OnStartupProfilePrefillAvailable -= HandleStartupProfilePrefillAvailable;
        APIManager.OnNameRefused -= HandleNameRefused;
    }

    /// <summary>A wait for the server ends with the screen, so the second step must be enabled again.</summary>
    protected override void Disabled()
    {
        Looks.IsInteractable = true;
        // Unlike Hide, this keeps the callbacks, so ComeBack can resume the flow.
        SetIntroVisible(false);
    }

    // ---- begin and end

    public void BeginFlow(Action? onCompleted, IntroFlowStep startStep, Action? onCancelled)
    {
        Begin(IntroMode.FirstTimeSetup, onCompleted, onCancelled);
        GameAnalytics.LogFtueStart((int)startStep);
        if (startStep < IntroFlowStep.Character) ShowNicknameStep();
        else ShowCharacterStep();
        // A proposed name exists only if ProposeProfile had an APIManager, hence the "!". The
        // starting name is read after this call, so a profile that arrives during the call does
        // not count as a change made by the player.
        if (_startupManagedNickname.Length > 0) APIManager.Instance!.RegisterStartupSeededProfile(); // last, because the server may answer at once
        (_ftueFlowStartedAt, _ftueStartingNickname) = (Clock.UnscaledTime, _nickname);
    }

    public void BeginEditProfileFlow(Action? onCompleted, Action? onCancelled)
    {
        Begin(IntroMode.EditProfile, onCompleted, onCancelled);
        ShowNicknameStep();
    }

    void Begin(IntroMode mode, Action? onCompleted, Action? onCancelled)
    {
        (_currentMode, _onCompleted, _onCancelled) = (mode, onCompleted, onCancelled);
        // Needs the new mode, which decides between the saved profile and a proposed one.
        InitializeWorkingStateFromSaved();
        SetIntroVisible(true);
        // White in every region is treated as "no colours yet". The preset must be filled in
        // before Setup, which copies the colours into the panel.
        if (AreAllWhite(_regionColors)) customizationPanelController.FillRandomPreset(_regionColors);
        customizationPanelController.Setup(_characterModelId, _regionColors);
        float top = mode == IntroMode.EditProfile ? TopBelowBackButton : TopOfFirstRun;
        foreach (var sheet in Sheets) sheet.OffsetMax = sheet.OffsetMax with { Y = -top };
        // The first step reads "Step 1 of 2" when editing and "Step 1 of 3" on a first run.
        int last = mode == IntroMode.EditProfile ? Steps.Length : Steps.Length + 1; // plus the choice of the first car
        for (int i = 0; i < Steps.Length; i++) Steps[i].Content = $"Step {i + 1} of {last}";
    }

    public void Cancel()
    {
        // Read before Hide, which clears it, and invoked after Hide, so that a flow begun by the
        // callback is not hidden again.
        var cancelled = _onCancelled;
        Hide();
        cancelled?.Invoke();
    }

    public void Hide()
    {
        SetIntroVisible(false);
        (_onCompleted, _onCancelled) = (null, null);
    }

    /// <summary>Shows the character on the stage instead of the car, or the car again.</summary>
    public void SetIntroVisible(bool visible)
    {
        if (!visible) Preview.Leave();
        Preview.Object.SetActive(visible);
        MenuVehicleManager.Instance?.SetHidden(visible);
        // The last test returns if the camera is already as requested: visible with a remembered
        // target, or hidden without one. Without it, a second call with true, such as ComeBack
        // after Begin, would remember the preview itself as the previous target.
        if (References.vehicleOrbitMode is not VehicleOrbitMode orbit || orbit == null || visible == seenBefore is not null) return;
        if (visible)
        {
            seenBefore = orbit.target;
            orbit.SetTarget(Preview.Transform);
            UnifiedCameraSystem.Instance?.SetMode(orbit, 0);
            orbit.ApplyStateConfig(orbit.GetConfigForState(MenuState.EditProfile));
        }
        else
        {
            orbit.SetTarget(seenBefore);
            seenBefore = null;
        }
    }

    /// <summary>
    /// True during the second step, where "back" leads to the name instead of out of the flow.
    /// </summary>
    public bool HasInternalBack => characterCustomizationPanel.IsActive;
    public string InternalBackLabel => "Back";

    /// <summary>Goes back from the looks to the name, unless the profile is being sent. What was chosen is kept.</summary>
    public bool HandleBackButton()
    {
        if (!HasInternalBack) return false;
        // While the profile is being sent nothing happens, but the result is still true, so the
        // caller takes the press as handled.
        if (Looks.IsInteractable) ShowNicknameStep();
        return true;
    }

    /// <summary>The player is back from the store, which can be opened from the balances.</summary>
    public void ComeBack()
    {
        SetIntroVisible(true);
        // Hiding made the preview leave, so the model has to be shown again. The panel still has
        // the colours that were being mixed.
        customizationPanelController.SetCharacterModel(_characterModelId);
    }

    void ShowNicknameStep()
    {
        GameLog.Info("[Screen] Nickname");
        characterCustomizationPanel.SetActive(false);
        nicknameSelectionPanel.SetActive(true);
        // Fills the step from the working fields, so a player who comes back from the looks finds
        // the name and picture accepted before.
        nicknamePanelController.Setup(Pictures, _nickname, _profilePictureId);
        // Must follow the switch of panels, because HasInternalBack depends on which one is
        // active.
        MenuTransitionManager.Instance?.RefreshBackButtonState();
    }

    void ShowCharacterStep()
    {
        GameLog.Info("[Screen] Looks");
        nicknameSelectionPanel.SetActive(false);
        characterCustomizationPanel.SetActive(true);
        // Setup is not called here, since it would replace the mixed colours with those from the
        // beginning of the flow.
        customizationPanelController.BuildUISections();
        MenuTransitionManager.Instance?.RefreshBackButtonState();
    }

    // ---- the saved profile

    void InitializeWorkingStateFromSaved()
    {
        (_startupManagedNickname, _startupManagedProfilePictureId, _startupProfileCommittedThisSession) = ("", 0, false);
        var details = UserDetails.Instance;
        var account = APIManager.Instance;
        // A profile is proposed only on a first run with an APIManager, no details file at boot
        // and a saved step not beyond Nickname. If there are no details, the comparison with null
        // is false, so they do not prevent a proposal.
        if (_currentMode == IntroMode.EditProfile || account == null || account.HadSavedUserDetailsFileAtBoot
            || details?.IntroFlowStep > IntroFlowStep.Nickname)
        {
            _nickname = details?.Account.Username ?? "";
            _profilePictureId = Pictures?.ResolveInitialSelection(details?.SelectedProfilePictureId ?? 0) ?? 0;
        }
        else ProposeProfile(account, details);

        // Model and colours come from the saved details in both cases; a proposal covers just the
        // name and picture.
        _characterModelId = ResolveInitialCharacterModelId(details?.SelectedCharacterModelId ?? 0);
        var saved = details?.SelectedCharacterRegionColors;
        // Saved colours are used if there is exactly one for each region. Any other count gives
        // white throughout, which Begin then replaces with a preset.
        for (int region = 0; region < _regionColors.Length; region++)
            _regionColors[region] = saved?.Count == _regionColors.Length ? new(saved[region]) : NetworkColor.White;
    }

    /// <summary>For a new player on a new device: proposes a generated name and picture, until the server sends saved ones.</summary>
    void ProposeProfile(APIManager account, UserDetails? details)
    {
        _nickname = _startupManagedNickname = RandomNameGenerator.GenerateFromSeed(account.DeviceId);
        int seeded = RandomNameGenerator.GenerateSeededProfilePictureId(account.DeviceId);
        // The proposal is remembered after the database has resolved it, because the first step
        // will show that id and the prefill compares with what is shown.
        _profilePictureId = _startupManagedProfilePictureId = Pictures?.ResolveInitialSelection(seeded) ?? seeded;
        if (details is not null) (details.Account.Username, details.SelectedProfilePictureId) = (_nickname, _profilePictureId);
    }

    /// <summary>
    /// Prefers the requested model if the registry knows it, then the first listed one with a
    /// positive id, and gives 0 if there is none. Null entries in the list are skipped.
    /// </summary>
    static int ResolveInitialCharacterModelId(int requested) =>
        requested > 0 && CharacterRegistryHolder.TryGetCharacterById(requested, out _) ? requested
            : CharacterRegistryHolder.GetCharacterList().Find(static model => model?.characterId > 0)?.characterId ?? 0;

    /// <summary>
    /// An array that is null or too short counts as white, so that it is handled like missing
    /// colours.
    /// </summary>
    public static bool AreAllWhite(NetworkColor[]? colors) =>
        colors is null || colors.Length < CharacterPalettes.Regions || colors.All(static color => color == NetworkColor.White);

    /// <summary>Uses the server's name and picture only if the player has not changed the proposed ones.</summary>
    void HandleStartupProfilePrefillAvailable(string nickname, int profilePictureId)
    {
        if (_currentMode == IntroMode.EditProfile || _startupProfileCommittedThisSession) return;
        bool isAsking = nicknameSelectionPanel.IsActive;
        // During the first step the newest input is in the widgets, and the working fields get it
        // with "Next". Once that step is closed, the working fields are what counts.
        string shownName = isAsking ? nicknamePanelController.GetCurrentNicknameText().Trim() : _nickname;
        int shownPicture = isAsking ? nicknamePanelController.GetCurrentProfilePictureId() : _profilePictureId;
        if (shownName != _startupManagedNickname || shownPicture != _startupManagedProfilePictureId) return;
        // The remembered proposal moves along with the name, so that a further prefill is compared
        // with this one and can still be applied.
        _nickname = _startupManagedNickname = nickname;
        _profilePictureId = _startupManagedProfilePictureId = Pictures?.ResolveInitialSelection(profilePictureId) ?? profilePictureId;
        APIManager.Instance!.ConfirmStartupServerProfileApplied(_nickname, _profilePictureId);
        if (isAsking) nicknamePanelController.ApplyPrefill(_nickname, _profilePictureId);
    }

    /// <summary>The player has already been told, so "Done" must not send the refused name again.</summary>
    void HandleNameRefused(string refused, string kept)
    {
        if (_nickname == refused) _nickname = kept;
    }

    // ---- end of the first step

    void HandleNicknameNext(string nickname, int profilePictureId)
    {
        // Set before anything is saved, so that a prefill can no longer replace what the player
        // has just confirmed.
        _startupProfileCommittedThisSession = true;
        APIManager.Instance?.MarkStartupProfileCommitted();
        (_nickname, _profilePictureId) = (nickname, profilePictureId);
        SaveNicknameStepToUserDetails();
        if (_currentMode == IntroMode.FirstTimeSetup)
            GameAnalytics.LogFtueNicknameDone(HasChangedName, GameAnalytics.GetProfilePictureId(_profilePictureId, Pictures), SecondsOfFlow);
        ShowCharacterStep();
    }

    /// <summary>The server receives it with the second step, or at the next login if the player quits before that.</summary>
    void SaveNicknameStepToUserDetails()
    {
        // The unsent mark also makes HandleCustomizationFinish send both name and picture, without
        // comparing them with the server's profile.
        if (_currentMode != IntroMode.EditProfile) SaveToUserDetails(IntroFlowStep.Character, saveColors: false, isUnsent: true);
    }

    bool HasChangedName => _ftueStartingNickname.Trim() != _nickname.Trim();
    /// <summary>
    /// Unscaled time also runs while the game's time is slowed or stopped. The result is rounded to
    /// whole seconds and is at least 0.
    /// </summary>
    int SecondsOfFlow => Math.Max(0, Maths.RoundToInt((float)(Clock.UnscaledTime - _ftueFlowStartedAt)));

    // ---- changing the model

    void CycleCharacterModel(int direction)
    {
        int count = CharacterRegistryHolder.GetCharacterCount();
        if (count < 2) return;
        // A current model that is not in the list is treated as if it were at index 0.
        int index = Math.Max(0, CharacterRegistryHolder.FindCharacterIndexById(_characterModelId));
        // Goes round the list once at most, so a list without a usable model ends the search and
        // changes nothing.
        for (int tries = 0; tries < count; tries++)
        {
            // Adding the count keeps the index from going negative: one step back from 0 among 5
            // models is (0 - 1 + 5) % 5 = 4.
            index = (index + direction + count) % count;
            if (CharacterRegistryHolder.GetCharacterData(index) is not { characterId: > 0 } model) continue;
            TakeModel(model.characterId);
            return;
        }
    }

    void HandleRandomizeRequested()
    {
        // The current model is left out, so the button changes the model whenever there is another
        // one. If there is none, just the colours change.
        int[] others = [.. CharacterRegistryHolder.GetCharacterList().Select(static model => model?.characterId ?? 0)
            .Where(id => id > 0 && id != _characterModelId)];
        if (others.Length > 0) TakeModel(others[Random.Shared.Next(others.Length)]);
        customizationPanelController.ApplyRandomPreset();
    }

    /// <summary>
    /// Keeps the id here equal to the one in the panel: ComeBack uses this one, while "Done"
    /// reports the panel's.
    /// </summary>
    void TakeModel(int characterModelId)
    {
        _characterModelId = characterModelId;
        customizationPanelController.SetCharacterModel(characterModelId);
    }

    // ---- end of the second step

    IEnumerator<Wait> HandleCustomizationFinish(int characterModelId, NetworkColor[] regionColors)
    {
        _characterModelId = characterModelId;
        regionColors.AsSpan().CopyTo(_regionColors);

        bool isUnsent = !APIManager.IsLoggedIn;
        // With unsent changes the server's profile is no basis for comparison. Null then makes the
        // code below send both values.
        var known = UserDetails.Instance is { Account.HasUnsentProfile: true } ? null : APIManager.CurrentUserProfile;
        // Null stands for "unchanged" in the update. If the name is the same and the picture goes
        // from 3 to 5, the call is SendProfileAsync(null, 5). If both are the same, nothing is
        // sent.
        if (!isUnsent && (known is null || (_nickname, _profilePictureId) != (known.Username, known.SelectedProfilePictureId)))
        {
            // send only what was changed here: the rest may be newer on another device
            var update = APIManager.Instance!.SendProfileAsync(_nickname == known?.Username ? null : _nickname,
                _profilePictureId == known?.SelectedProfilePictureId ? null : _profilePictureId);
            // Blocks the controls and the way back during the wait, so the name and picture in the
            // working fields stay those that were sent.
            Looks.IsInteractable = false;
            yield return Wait.Until(() => update.IsCompleted);
            Looks.IsInteractable = true;
            // Read after completion, so it does not block the game. A refusal puts the old values
            // back and leaves isUnsent false, so the refused name is not sent later; on success
            // the server's version of the values is taken over.
            var (answer, refusal) = update.Result;
            if (answer.StatusCode == 0) isUnsent = true; // no answer, so it is sent later
            else if (refusal is not null || !answer.IsSuccess) Refuse(refusal ?? answer);
            else if (answer.Data is { } accepted) (_nickname, _profilePictureId) = (accepted.Username ?? _nickname, accepted.SelectedProfilePictureId);
        }
        // Logged after the answer, so the report has the name and picture that were finally kept.
        if (_currentMode == IntroMode.FirstTimeSetup)
        {
            GameAnalytics.LogFtueCustomize(HasChangedName, GameAnalytics.GetProfilePictureId(_profilePictureId, Pictures),
                GameAnalytics.GetCharacterModelId(_characterModelId), SecondsOfFlow);
        }
        // Runs after every outcome above, including a refusal, so model and colours are saved even
        // if the name was not accepted.
        SaveToUserDetails(IntroFlowStep.FirstCar, saveColors: true, isUnsent);
        // Hide clears the callback, so it is read first; it is invoked when the stage is already
        // back to normal.
        var completed = _onCompleted;
        Hide();
        completed?.Invoke();
    }

    /// <summary>The server keeps the old name, and so does the game. New players are told, because they never chose that name and go on to the cars.</summary>
    void Refuse(APIManager.ApiResponse<APIManager.ProfileUpdateResponse> refusal)
    {
        Log.Error($"Failed to update profile: {refusal.Reason}");
        // Happens before the toast, because its text contains the name that is kept. The server's
        // profile comes first, and the saved details are used if there is none.
        if (APIManager.CurrentUserProfile is { } known) (_nickname, _profilePictureId) = (known.Username ?? _nickname, known.SelectedProfilePictureId);
        else if (UserDetails.Instance is { } saved) (_nickname, _profilePictureId) = (saved.Account.Username ?? _nickname, saved.SelectedProfilePictureId);
        bool isTaken = refusal.StatusCode == (long)HttpStatusCode.Conflict;
        InfoToast.Show(isTaken ? $"Your name is taken. Others know you as {PlayerText.HarmlessName(_nickname)}." : refusal.Reason);
    }

    /// <summary>
    /// Creates the details if there are none yet. Without saveColors the stored colours stay as
    /// they were, because in the first step the player has not confirmed any.
    /// </summary>
    void SaveToUserDetails(IntroFlowStep introFlowStep, bool saveColors, bool isUnsent)
    {
        var details = UserDetails.Instance ??= new();
        details.Account.HasUnsentProfile = isUnsent;
        details.Account.Username = _nickname;
        (details.SelectedCharacterModelId, details.SelectedProfilePictureId) = (_characterModelId, _profilePictureId);
        // Moves forward only: a player who is already beyond FirstCar and edits the profile is not
        // sent back to it.
        if (introFlowStep > details.IntroFlowStep) details.IntroFlowStep = introFlowStep;
        // Stored as hex text in region order, one entry for each region, which is the count that
        // InitializeWorkingStateFromSaved requires.
        if (saveColors) details.SelectedCharacterRegionColors = [.. _regionColors.Select(static color => color.ToHex())];
        UserDetailsJsonHandler.SaveUserDetails(details);
    }
}
