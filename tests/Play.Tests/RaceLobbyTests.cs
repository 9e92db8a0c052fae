/*
 * Plays the entrance and lobby of an online race three times with keys alone, and follows the
 * player's cash. On the first visit one unit is missing, so the lobby must stay shut; on the next
 * two the fee is taken on entering and given back on leaving. Each visit starts with the cash the
 * one before it left, so a missing refund would also stop the third.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Input;
using Kestrava.Game.Economy;
using Kestrava.Game.Events;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Hud;
using Kestrava.Game.World;

namespace Kestrava.Play.Tests;

/// <summary>The way into a race against others, with keys.</summary>
[Collection(BlindGame.Alone)]
public sealed class RaceLobbyTests : WholeGame
{
    static OnlineEventUIController Screens => OnlineEventUIController.Instance!;

    [Fact]
    public void A_race_lobby_can_be_reopened_and_leaving_it_refunds_the_fee()
    {
        StartGame();
        DriveOut();
        var race = EventPlaces.Load().Plans.First(static plan => plan.Mode.IsOnline());
        var entrance = MapRegistry.ActiveLayout!.Holograms.OfType<EventHologram>().Single(light => light.EventKey == race.Name);
        CurrencyManager.Cash = race.Fee - 1;
        for (int visit = 0; visit < 3; visit++)
        {
            // The player is moved 60 units away and back, so that each visit arrives at the
            // entrance anew.
            Put(entrance.Transform.LocalPosition + new Vector3(60, 0, 0), 0);
            Put(entrance.Transform.LocalPosition, 0);
            Until(static () => Screens.entranceView.IsVisible, "the entrance");
            for (int frame = 0; frame < 20; frame++) GameLoop.Step(1 / 60f); // no player reads faster
            // J flips between the free race and the pot. The first visit starts on the free race
            // and needs one press; later ones start on the pot and flip twice. All three thus
            // press Enter with the pot chosen.
            foreach (bool isPot in (bool[])(visit == 0 ? [true] : [false, true])) // without a mouse too; who cannot pay finds the free race chosen
            {
                Tap(Key.J);
                Assert.Equal(isPot, Screens.entranceView.UsePotPrizeMode);
            }
            Tap(Key.Enter);
            if (visit == 0) // the player cannot pay, and the course stays free
            {
                Assert.False(Screens.lobbyView.IsVisible);
                CurrencyManager.Cash = race.Fee;
                Tap(Key.Escape); // closes the card, and no more
                Assert.False(Screens.entranceView.IsVisible);
                Assert.True(CanvasElementsManager.Instance!.ShowsRoad, "The game pauses");
                continue;
            }
            Until(static () => Screens.lobbyView.IsVisible, "the lobby", 10);
            // The player had exactly the fee, so paying it leaves nothing.
            Assert.Equal(0, CurrencyManager.Cash);
            for (int frame = 0; frame < 60; frame++) GameLoop.Step(1 / 60f);
            Tap(Key.Escape);
            Until(static () => !Screens.lobbyView.IsVisible, "the way out", 5);
            // The whole fee is back, which also pays for the next visit.
            Assert.Equal(race.Fee, CurrencyManager.Cash);
        }
    }
}
