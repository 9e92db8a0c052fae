/*
 * Plays the first run of the game through its panels: nickname and picture, then looks, then the
 * first car. A test starts the game, presses buttons or reports keys to Devices, and lets frames
 * pass with Steps or Until before it looks at the result. The outcome is read from UserDetails and
 * from IsChoosingCar, which tells whether the cars have been reached. Restart separates what was
 * saved from what was merely held in memory.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Backend;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Garage;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Intro;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Tests.Menus;

public sealed class FirstRunTests : WholeGame
{
    [Fact]
    public void The_first_run_questions_are_asked_once_and_their_answers_are_saved()
    {
        StartGame();
        var name = Find<IntroNicknameSelectionPanel>();
        // The space and the exclamation mark are dropped, so this is expected back as MaxPower.
        name.nicknameInput.Text = "Max Power!";
        name.SelectPictureId(7);
        name.nextButton.Press();

        var looks = Find<IntroCharacterCustomizationPanel>();
        looks.backButton.Press(); // each step can be taken back
        Assert.Equal(("MaxPower", 7), (name.GetCurrentNicknameText(), name.GetCurrentProfilePictureId()));
        name.nextButton.Press();
        looks.nextCharacterButton.Press();
        looks.colorSections.First(static row => row.Region == 4).FindSwatch(2).Button.Press();
        looks.finishButton.Press();
        Until(IsChoosingCar, "the end of the questions");
        PersistentMenuBackButton.Instance!.HandlePrimaryPressed();
        Until(() => looks.Object.IsActive, "the way back from the first car");
        Assert.False(IsChoosingCar());
        looks.finishButton.Press();
        Until(IsChoosingCar, "the cars again");

        var player = UserDetails.Instance!;
        Assert.Equal(("MaxPower", 7, 2), (player.Account.Username, player.SelectedProfilePictureId, player.SelectedCharacterModelId));
        Assert.Equal("#315778FF", player.SelectedCharacterRegionColors[4]);
        Restart();
        Assert.Equal("MaxPower", UserDetails.Instance!.Account.Username);
        var intros = new List<IntroNicknameSelectionPanel>();
        SceneLoader.FindAll(intros);
        Assert.DoesNotContain(intros, panel => panel.Object.IsActive);
    }

    [Fact]
    public void The_intro_suggests_the_name_and_picture_known_to_the_server()
    {
        // The candidate is queued during the start, before the name panel is looked up, and this
        // has to wait until APIManager exists.
        StartGame(static () =>
        {
            Until(static () => APIManager.Instance != null, "the account");
            APIManager.Instance!.QueueStartupServerProfileCandidate("Max", 7);
        });
        var name = Find<IntroNicknameSelectionPanel>();
        Assert.Equal(("Max", 7), (name.GetCurrentNicknameText(), name.GetCurrentProfilePictureId()));
    }

    /// <summary>The first car is bought without a question: an impatient player would own the cheapest one without having seen the others.</summary>
    [Theory]
    [InlineData(3, 3)]
    [InlineData(6, 20)]
    [InlineData(24, 6)]
    public void Pressing_Enter_repeatedly_in_the_intro_does_not_buy_a_car(int frames, int presses)
    {
        StartGame();
        Find<IntroNicknameSelectionPanel>().nextButton.Press();
        Steps(60);
        // Even rounds press the key and odd ones release it: 20 presses take 40 rounds, 240 frames
        // at 6 frames each. The first presses also have to carry the player past the looks panel.
        for (int i = 0; i < 2 * presses; i++)
        {
            Devices.ReportKey(Key.Enter, i % 2 == 0);
            Steps(frames);
        }
        Steps(30);
        // Owning no car would also hold if Enter had never led to the cars, so both are compared.
        Assert.Equal((true, 0), (IsChoosingCar(), UserDetails.Instance!.OwnedCarKeys.Count));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)] // while the game still loads
    public void Pressing_Enter_after_a_restart_does_not_buy_the_first_car(bool isHasty)
    {
        StartGame();
        Find<IntroNicknameSelectionPanel>().nextButton.Press();
        Find<IntroCharacterCustomizationPanel>().finishButton.Press();
        Until(static () => IsChoosingCar() && MenuVehicleManager.Instance!.carManager != null, "the first car");
        Restart();
        if (!isHasty) Steps(120);
        for (int i = 0; i < 4; i++)
        {
            Devices.ReportKey(Key.Enter, i % 2 == 0);
            Steps(60);
        }
        Assert.Equal((true, 0), (IsChoosingCar(), UserDetails.Instance!.OwnedCarKeys.Count));
    }

    /// <summary>After a long time without input on a car that the player cannot afford, the first one is shown again, with its price.</summary>
    [Theory]
    [InlineData("does nothing", true)]
    [InlineData("turns the wheel", false)]
    [InlineData("goes on with the arrows", false)]
    public void The_car_selection_returns_to_the_first_car_only_without_input(string does, bool isTakenBack)
    {
        StartGame();
        Find<IntroNicknameSelectionPanel>().nextButton.Press();
        Find<IntroCharacterCustomizationPanel>().finishButton.Press();
        Until(IsChoosingCar, "the cars");
        int dearest = CarRegistryHolder.GetCarCount() - 1;
        Find<CarsPanelManager>().OnNewCarSelected(dearest);
        // Twelve rounds of 60 frames, 720 in all. The cases with input give some in every round,
        // so the wait starts over before it runs out.
        for (int second = 0; second < 12; second++)
        {
            // The cases are told apart by words in their text, so rewording one can silently
            // change its input.
            if (does.Contains("wheel")) Devices.ReportWheel(1);
            // Right and Left alternate, six of each, so the moves are expected to cancel out on
            // the dearest car.
            var arrow = second % 2 == 0 ? Key.Right : Key.Left;
            if (does.Contains("arrows")) Devices.ReportKey(arrow, true);
            Steps(30);
            // Also released where it was never pressed, which must not count as input.
            Devices.ReportKey(arrow, false);
            Steps(30);
        }
        Assert.Equal(isTakenBack ? 0 : dearest, MenuVehicleManager.Instance!.GetSpawnedCarScriptableData().Index);
    }

    /// <summary>
    /// Throws instead of returning false while the menu's managers are missing, so call it after
    /// the game has started.
    /// </summary>
    static bool IsChoosingCar() => MenuTransitionManager.Instance!.CarGarageManager!.IsInitialCarSelection;
}
