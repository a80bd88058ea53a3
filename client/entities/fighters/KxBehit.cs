/*
 * Turns a hit on an entity into effect events, and tracks the collider that stands for the
 * entity's hit area. When a model arrives, its capsule becomes that collider; a custom box can
 * replace it until the model is detached. Each replacement goes through one method, which also
 * raises the event for the change.
 */
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Com;

/// <summary>Shows the effects of hits and keeps the collider with which the entity can be hit.</summary>
public sealed class KxBehit() : ModelObjectComponent(COM_BEHIT), IBehit
{
    private Color mBehitColor = GetDefaultColor();
    private Collider? mBehitCollider;
    /// <summary>The collider that <see cref="UpdateCollider"/> has added, or null.</summary>
    private BoxCollider? mCustomCollider;

    public bool enabled => mBehitCollider != null && mBehitCollider.Enabled;
    /// <summary>
    /// Unlike enabled, this doesn't check whether the collider is active: a disabled one still
    /// gives its bounds.
    /// </summary>
    public Bounds bound => mBehitCollider != null ? mBehitCollider.Bounds : default;

    /// <summary>Shows the effects of a hit. There are none if the hit has no row or the entity isn't visible.</summary>
    public void HandleEffects(long attackerId, HitBoxStruct? hitBox)
    {
        if (hitBox is null || !inView || inHide)
            return;
        // The hit effect and the colour are sent for each hit that gets here; shake, flash and
        // blur need their own parameters in the row.
        SendEvent(ComEvent.EFFECT_CREATE_EVENT, hitBox.hitEffectId, attackerId, (int)BindType.Behit);
        float time = ConfigHelper.GetParamConfig()?.GetFloat("behitColorTime") ?? 0;
        SendSpecialEffect(SpecialEffect.BehitColor, attackerId, mBehitColor, time);
        if (hitBox.shakeParams is { } shake)
            SendSpecialEffect(SpecialEffect.ShakeCamera, attackerId, shake.id, false);
        if (hitBox.flickParams is { } flick)
            SendSpecialEffect(SpecialEffect.WhiteScreen, attackerId, flick.duration);
        if (hitBox.blurParams is { } blur)
            SendSpecialEffect(SpecialEffect.RadialBlur, attackerId, blur.duration, blur.dist, blur.strength);
    }

    public void SetBehitColor(Color color) => mBehitColor = color;

    public void UpdateCollider(Vector3 center, Vector3 size)
    {
        // Without a model the box isn't stored, so the call has to be repeated once there is one.
        if (mOriginObject == null)
            return;
        EngineObject.Destroy(mCustomCollider);
        mCustomCollider = mOriginObject.AddComponent<BoxCollider>();
        mCustomCollider.Center = center;
        mCustomCollider.Size = size;
        SetCollider(mCustomCollider);
    }

    protected override void OnUpdateComponent() => SetCollider(mOriginObject!.GetComponent<CapsuleCollider>());

    protected override void DetachFromModel()
    {
        // Only the added box is destroyed. The capsule came with the model, so just the reference
        // is dropped.
        EngineObject.Destroy(mCustomCollider);
        mCustomCollider = null;
        mBehitCollider = null;
    }

    private static Color GetDefaultColor() =>
        Color.TryParse(ConfigHelper.GetParamConfig()?.GetValue("behitColorPlayer") ?? "", out Color color)
            ? color
            : KxColor.red;

    private void SetCollider(Collider? collider)
    {
        mBehitCollider = collider;
        SendEvent(ComEvent.BEHIT_BOX_UPDATE_EVENT, 0);
    }

    /// <summary>
    /// Puts the effect and attacker before the values: a blur sends five arguments, ending with
    /// duration, dist and strength.
    /// </summary>
    private void SendSpecialEffect(SpecialEffect effect, long attackerId, params ReadOnlySpan<object?> values) =>
        SendEvent(ComEvent.SPECIAL_EFFECT_CREATE_EVENT, [effect, attackerId, .. values]);
}
