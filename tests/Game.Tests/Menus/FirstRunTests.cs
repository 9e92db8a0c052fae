using Kestrava.Engine.Content;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Foundation;
using Kestrava.Game.Menus.Intro;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Saves;
using Kestrava.Game.Tests.Saves;

namespace Kestrava.Game.Tests.Menus;

/// <summary>The whole game without a screen, from a fresh start to the menu.</summary>
public sealed class FirstRunTests : SaveFolder
{
    void StartGame()
    {
        Storage.DataFolder = Folder;
        GameLoop.Begin();
        GameStart.Begin();
        Until(() => LoadingScreenSingleton.Instance != null && !LoadingScreenSingleton.Instance.isVisible && GameState.IsInMenu, "something to see");
    }

    static void Until(Func<bool> isTrue, string what)
    {
        for (double end = Clock.SinceStart + 60; !isTrue(); GameLoop.Step(1f / 30))
        {
            Assert.True(Clock.SinceStart < end, $"Waited in vain for {what}");
            Thread.Sleep(1);
        }
    }

    static T Find<T>() where T : Component
    {
        var found = new List<T>();
        SceneLoader.FindAll(found);
        return found.Single(component => component.Object.IsActive);
    }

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
        looks.colorSections[4].FindSwatch(2).Button.Press();
        looks.finishButton.Press();
        Until(() => UserDetails.Instance!.IntroFlowStep >= IntroFlowStep.FirstCar, "the end of the questions");

        var player = UserDetails.Instance!;
        Assert.Equal(("MaxPower", 7, 2), (player.Account.Username, player.SelectedProfilePictureId, player.SelectedCharacterModelId));
        Assert.Equal("#315778FF", player.SelectedCharacterRegionColors[4]);
        GameLoop.Quit();

        StartGame();
        Assert.Equal("MaxPower", UserDetails.Instance!.Account.Username);
        var intros = new List<IntroNicknameSelectionPanel>();
        SceneLoader.FindAll(intros);
        Assert.DoesNotContain(intros, panel => panel.Object.IsActive);
    }
}
