using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.World;

namespace Kestrava.Game.Social.Emoji;

/// <summary>An emoji that rises, grows and fades above its sender. It moves with them: from a fast car it would be out of sight at once.</summary>
public sealed class EmojiBillboardParticle : Component, IWorldShiftListener
{
    const int Units = 64;
    const float Drag = 0.98f; // share of the speed kept each frame

    float _lifetime = 1, _age, _startScale = 1, _endScale = 1;
    Vector3 _velocity; // relative to the sender
    Vector3 senderWas; // in the last frame
    CharacterManager? sender; // may leave
    WorldCanvas canvas = null!;

    public static EmojiBillboardParticle New(int spriteIndex, Vector3 position, CharacterManager sender)
    {
        var emoji = new SceneObject("EmojiParticle");
        emoji.Transform.Position = position;
        var canvas = emoji.Add<WorldCanvas>(canvas =>
            (canvas.Size, canvas.UnitsPerMetre, canvas.PixelsPerUnit, canvas.FacesCamera, canvas.PaintsEvery) = (new(Units), Units, 3, true, WorldCanvas.Once));
        canvas.IsOnTop = canvas.Shines = true; // like name tags, which are in the same place
        canvas.Area.Child<EmojiSign>("Picture", sign => (sign.Index, sign.Size) = (spriteIndex, Units * 0.9f)).Area.Fill();
        return emoji.Add<EmojiBillboardParticle>(particle =>
            (particle.canvas, particle.sender, particle.senderWas) = (canvas, sender, sender.Transform.Position));
    }

    public void Initialize(float lifetime, Vector3 velocity, float startScale, float endScale)
    {
        (_lifetime, _velocity) = (MathF.Max(lifetime, 0.1f), velocity);
        (_startScale, _endScale) = (MathF.Max(startScale, 0.01f), MathF.Max(endScale, 0.01f));
        Show();
    }

    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    public void OnWorldShifted(Vector3 delta)
    {
        Transform.Position -= delta;
        senderWas -= delta;
    }

    protected override void LateFrame()
    {
        _age += Clock.FrameTime;
        Transform.Position += _velocity * Clock.FrameTime;
        if (sender != null)
        {
            Transform.Position += sender.Transform.Position - senderWas;
            senderWas = sender.Transform.Position;
        }
        _velocity *= Drag;
        Show();
        if (_age >= _lifetime) Object.Destroy();
    }

    void Show()
    {
        float part = Math.Clamp(_age / _lifetime, 0, 1);
        canvas.Alpha = 1 - part;
        Transform.LocalScale = new(_startScale + (_endScale - _startScale) * part);
    }
}
