/*
 * Puts one person on the menu stage and paints them. Show keeps the colours and starts a load,
 * Arrive swaps the loaded person for the one standing there, and ApplyColors paints once both the
 * paint manager and the colours are present. The newest request is in loading and the person on
 * stage in standing; after an arrival both hold the same handle. Leave empties the stage, also
 * when Show gets a model that it cannot find.
 */
using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;

namespace Kestrava.Game.Menus.Intro;

/// <summary>
/// The character on the menu's stage. It stays until the next one has loaded. Of several requests the newest wins, and colours are kept until their
/// model has arrived.
/// </summary>
public sealed class PreviewCharacter : Component
{
    AssetHandle<SceneObject>? loading, standing;
    CharacterPaintManager? paint;
    int shownModel = -1;
    NetworkColor[]? waitingColors;

    /// <summary>Adds light for face and clothes, because the stage is lit for cars.</summary>
    protected override void Created()
    {
        AddLamp(new(-2.1f, 2.5f, 3.2f), new(1, 0.90f, 0.80f), 4);
        AddLamp(new(2.6f, 1.7f, 2.6f), new(0.62f, 0.74f, 1), 2);
    }

    void AddLamp(Vector3 place, Vector3 color, float strength)
    {
        var lamp = new SceneObject("Lamp for a person", Object);
        // Aims at a point 1.1 above the stage's origin, where Arrive places the person.
        lamp.Transform.SetLocalPose(place, Maths.LookRotation(new Vector3(0, 1.1f, 0) - place));
        lamp.Add<Lamp>(beam => (beam.Color, beam.Strength, beam.Range, beam.Angle) = (color, strength, 9, 56));
    }

    public void Show(int modelId, NetworkColor[] colors)
    {
        waitingColors = colors;
        // The same model is not loaded twice. If it is still on its way, ApplyColors returns at
        // once and Arrive paints it with these newer colours.
        if (modelId == shownModel && loading is { IsValid: true })
        {
            ApplyColors();
            return;
        }
        // Equal handles mean that the last request is already on stage, and it must stay there
        // until its successor arrives. Only an unfinished request is dropped here.
        if (loading != standing) Assets.Release(loading);
        (paint, shownModel) = (null, modelId);
        if (!CharacterRegistryHolder.TryGetCharacterById(modelId, out var model) || string.IsNullOrEmpty(model.addressKey))
        {
            Leave();
            return;
        }
        // Starts inactive, so that the new person is not seen beside the old one before Arrive.
        loading = Assets.Instantiate(model.addressKey, Object, static person => person.SetActive(false));
        loading.Completed += Arrive;
    }

    void Arrive(AssetHandle<SceneObject> arrived)
    {
        Assets.Release(standing);
        standing = arrived;
        var person = arrived.Result;
        if (person == null) return;
        person.SetActive(true);
        person.Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
        if (person.FindInChildren<SkinnedRenderer>() is SkinnedRenderer body) body.IsFocus = true; // in full detail, even on slow machines
        paint = person.FindInChildren<CharacterPaintManager>();
        if (paint == null)
        {
            Engine.Log.Error($"[PreviewCharacter] Spawned preview '{person.Name}' for model {shownModel} but could not find CharacterPaintManager.");
            return;
        }
        if (paint.fullBodyIK != null) paint.fullBodyIK.IsEnabled = false;
        ApplyColors();
    }

    void ApplyColors()
    {
        if (paint == null || waitingColors is null) return;
        Span<Vector4> colors = stackalloc Vector4[CharacterPalettes.Regions];
        // Needs at least CharacterPalettes.Regions entries in the array given to Show; a shorter
        // one throws here.
        for (int region = 0; region < colors.Length; region++) colors[region] = waitingColors[region].ToColor();
        paint.ApplyRegionColors(colors);
        waitingColors = null;
    }

    public void Leave()
    {
        Assets.Release(loading);
        Assets.Release(standing);
        (loading, standing, paint, shownModel) = (null, null, null, -1);
    }

    protected override void Destroyed() => Leave();
}
