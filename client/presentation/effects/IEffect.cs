using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>The effects that play on one entity.</summary>
public interface IEffect : IComponent
{
    void MoveStateChange(bool isMoving);
    /// <summary>Ends the effect of the last hit. False when none plays.</summary>
    bool CheckBehitEffect();
    /// <param name="useCache">Take one of the same kind that is there already.</param>
    /// <param name="isLoadWait">Wait for a template that is late instead of giving up.</param>
    /// <param name="tagId">What it is for. What two want at once plays twice, and ends with each of them.</param>
    BaseEffect? AddEffect(
        string path, EffectConfig config, bool useCache, bool isLoadWait, bool isHeroEffect, int tagId = 0);
    [Given] void RemoveTagList(EffectType tag);
    void RemoveByTagID(int tagId);
    void Pause(bool isPause, EffectType tag);
    [Given] void RemoveAll();
    void Remove(long effectId);
    /// <summary>What the entity wears or holds looks as it does, also what comes later.</summary>
    /// <param name="effectType">One of <see cref="KxMaterial.EffectType"/>.</param>
    void SetMaterialEffect(int effectType, object?[] args);
    /// <summary>The entity has turned.</summary>
    void AdjustPosRot();
}
