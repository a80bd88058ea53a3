using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Com;

/// <summary>Makes of a blow all that is seen of it, and knows where the body can be hit.</summary>
public sealed class KxBehit() : BodyComponent(COM_BEHIT), IBehit
{
    private Color mBehitColor = GetUsualColor();
    private Collider? mBehitCollider;
    /// <summary>Somebody gave the body this one.</summary>
    private BoxCollider? mExtraCollider;

    public bool enabled => mBehitCollider != null && mBehitCollider.Enabled;
    public Bounds bound => mBehitCollider != null ? mBehitCollider.Bounds : default;

    /// <summary>Nobody sees anything of a blow without a row, nor of one to somebody out of view.</summary>
    public void HandleEffects(long hitterId, HitBoxStruct? hitBox)
    {
        if (hitBox is null || !inView || inHide)
            return;
        SendEvent(ComEvent.EFFECT_CREATE_EVENT, hitBox.hitEffectId, hitterId, (int)BindType.Behit);
        float time = ConfigHelper.GetParamConfig()?.GetFloat("behitColorTime") ?? 0;
        Show(SpecialEffect.BehitColor, hitterId, mBehitColor, time);
        if (hitBox.shakeParams is { } shake)
            Show(SpecialEffect.ShakeCamera, hitterId, shake.id, false);
        if (hitBox.flickParams is { } flick)
            Show(SpecialEffect.WhiteScreen, hitterId, flick.duration);
        if (hitBox.blurParams is { } blur)
            Show(SpecialEffect.RadialBlur, hitterId, blur.duration, blur.dist, blur.strength);
    }

    public void SetBehitColor(Color color) => mBehitColor = color;

    public void UpdateCollider(Vector3 center, Vector3 size)
    {
        if (mOriginObject == null)
            return;
        EngineObject.Destroy(mExtraCollider);
        mExtraCollider = mOriginObject.AddComponent<BoxCollider>();
        mExtraCollider.Center = center;
        mExtraCollider.Size = size;
        UseCollider(mExtraCollider);
    }

    protected override void OnUpdateComponent() => UseCollider(mOriginObject!.GetComponent<CapsuleCollider>());

    protected override void OnLeaveBody()
    {
        EngineObject.Destroy(mExtraCollider);
        mExtraCollider = null;
        mBehitCollider = null;
    }

    private static Color GetUsualColor() =>
        Color.TryParse(ConfigHelper.GetParamConfig()?.GetValue("behitColorPlayer") ?? "", out Color color)
            ? color
            : KxColor.red;

    private void UseCollider(Collider? collider)
    {
        mBehitCollider = collider;
        SendEvent(ComEvent.BEHIT_BOX_UPDATE_EVENT, 0);
    }

    private void Show(SpecialEffect effect, long hitterId, params ReadOnlySpan<object?> values) =>
        SendEvent(ComEvent.SPECIAL_EFFECT_CREATE_EVENT, [effect, hitterId, .. values]);
}
