using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;

namespace Kestrava.Game.Menus.Intro;

/// <summary>The person on the menu's stage. Of several wishes the newest wins, and colours wait for whoever is still on the way.</summary>
public sealed class PreviewCharacter : Component
{
    AssetHandle<SceneObject>? loading;
    CharacterPaintManager? paint;
    int shownModel = -1;
    NetworkColor[]? waitingColors;

    /// <summary>The stage is lit for cars; whoever stands there in person wants to see a face and clothes.</summary>
    protected override void Created()
    {
        AddLamp(new(-2.1f, 2.5f, 3.2f), new(1, 0.90f, 0.80f), 4);
        AddLamp(new(2.6f, 1.7f, 2.6f), new(0.62f, 0.74f, 1), 2);
    }

    void AddLamp(Vector3 place, Vector3 color, float strength)
    {
        var lamp = new SceneObject("Lamp for a person", Object);
        lamp.Transform.SetLocalPose(place, Maths.LookRotation(new Vector3(0, 1.1f, 0) - place));
        lamp.Add<Lamp>(beam => (beam.Color, beam.Strength, beam.Range, beam.Angle) = (color, strength, 9, 56));
    }

    public void Show(int modelId, NetworkColor[] colors)
    {
        waitingColors = colors;
        if (modelId == shownModel && loading is { IsValid: true })
        {
            ApplyColors();
            return;
        }
        Leave();
        if (!CharacterRegistryHolder.TryGetCharacterById(modelId, out var model) || string.IsNullOrEmpty(model.addressKey)) return;
        shownModel = modelId;
        loading = Assets.Instantiate(model.addressKey, Object);
        loading.Completed += handle => Arrive(handle.Result);
    }

    void Arrive(SceneObject? person)
    {
        if (person == null) return;
        person.Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
        if (person.FindInChildren<SkinnedRenderer>() is SkinnedRenderer body) body.IsFocus = true; // with a face, whatever it costs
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
        for (int region = 0; region < colors.Length; region++) colors[region] = waitingColors[region].ToColor();
        paint.ApplyRegionColors(colors);
        waitingColors = null;
    }

    public void Leave()
    {
        Assets.Release(loading);
        (loading, paint, shownModel) = (null, null, -1);
    }

    protected override void Destroyed() => Leave();
}
