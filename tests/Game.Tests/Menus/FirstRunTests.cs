using Kestrava.Engine.Scenes;
using Kestrava.Game.Backend;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Intro;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Tests.Menus;

public sealed class FirstRunTests : WholeGame
{
    [Fact]
    public void A_new_player_is_asked_once_and_finds_everything_again()
    {
        StartGame();
        var name = Find<IntroNicknameSelectionPanel>();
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
    public void Whom_the_server_knows_is_asked_with_his_own_name()
    {
        StartGame(static () =>
        {
            Until(static () => APIManager.Instance != null, "the account");
            APIManager.Instance!.QueueStartupServerProfileCandidate("Max", 7);
        });
        var name = Find<IntroNicknameSelectionPanel>();
        Assert.Equal(("Max", 7), (name.GetCurrentNicknameText(), name.GetCurrentProfilePictureId()));
    }

    static bool IsChoosingCar() => MenuTransitionManager.Instance!.CarGarageManager!.IsInitialCarSelection;
}
