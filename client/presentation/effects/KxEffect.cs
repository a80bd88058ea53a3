using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>Owns the effects that play on one entity, or freely in the scene.</summary>
public sealed class KxEffect() : KxComponent(COM_EFFECT), IEffect
{
    /// <summary>The tag id of the effect that shows the last hit.</summary>
    public const int BEHIT_TAG = 999999;

    public void MoveStateChange(bool isMoving) => throw new NotImplementedException();
    public bool CheckBehitEffect() => throw new NotImplementedException();
    public BaseEffect? AddEffect(
        string path, EffectConfig config, bool useCache, bool isLoadWait, bool isHeroEffect) =>
        throw new NotImplementedException();
    public void RemoveTagList(EffectType tag) => throw new NotImplementedException();
    public void RemoveByTagID(int tagId) => throw new NotImplementedException();
    public void Pause(bool isPause, EffectType tag) => throw new NotImplementedException();
    public void RemoveAll() => throw new NotImplementedException();
    public void Remove(long effectId) => throw new NotImplementedException();
    public void AdjustPosRot() => throw new NotImplementedException();

    public void Remove(EffectType tag) => throw new NotImplementedException();
    public void RemoveById(long effectId) => throw new NotImplementedException();
    public void RemoveSceneEffect(int effectId, int tagId) => throw new NotImplementedException();
    public void Sample(float time, EffectType tag) => throw new NotImplementedException();
}
