/*
 * Seats the character models one after another in the first seat of a supercar, lets each pose
 * settle for a second and checks that the hair stays below the roof.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Tests.Characters;

public class SittingTests
{
    [Fact]
    public void Every_character_fits_under_the_lowest_car_roof()
    {
        const float Metal = 0.03f; // m
        GameLoop.Begin();
        var models = new GameContent().Cars;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models);
        RoomRunner.StartAlone("ann");
        var car = RoomRunner.Spawn(CarTemplate.NameOf("supercar")).Object;
        var (root, places, _) = car.FindInChildren<CarSeats>()!.Seats[0];
        for (int id = 1; id <= CharacterContent.Count; id++)
        {
            var person = CharacterTemplate.Build(id, root.Object);
            // The body is assigned while the component is being added, so SetIK already finds it.
            person.Object.Add<CharacterIKManager>(held => held.fullBodyIK = person.FullBodyIK).SetIK(places);
            person.Sitting = true;
            for (int i = 0; i < 60; i++) person.Step(1 / 60f);
            var model = CharacterContent.Person(id);
            // The height of the hair over the eyes, from the model at rest. It is added to the
            // eyes of the seated body, whose own mesh is not measured.
            float hair = model.GetLevels()[0].Rest.Bounds.Max.Y - model.Eyes.Y;
            float top = car.Transform.InverseTransformPoint(person.EyeAnchor!.Position).Y + hair;
            // The upper limit leaves room for the metal of the roof. The lower one catches a body
            // that has sunk into the seat.
            Assert.InRange(top, 0.8f, CarContent.Car("supercar").High.Y - Metal);
        }
    }
}
