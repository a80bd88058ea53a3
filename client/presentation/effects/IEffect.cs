using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>Manages the effects that play on one entity.</summary>
public interface IEffect : IComponent
{
    void MoveStateChange(bool isMoving);
    /// <summary>Stops the effect that shows the last hit.</summary>
    /// <returns>False if no such effect was playing.</returns>
    bool CheckBehitEffect();
    /// <param name="useCache">True to play an existing effect of the same kind again, instead of a new one.</param>
    /// <param name="isLoadWait">True to wait until the template is loaded, instead of ending the effect.</param>
    /// <param name="tagId">
    /// The purpose of the effect. With different tags the same effect can play twice, and each can be removed by its tag.
    /// </param>
    BaseEffect? AddEffect(
        string path, EffectConfig config, bool useCache, bool isLoadWait, bool isHeroEffect, int tagId = 0);
    [Given] void RemoveTagList(EffectType tag);
    void RemoveByTagID(int tagId);
    void Pause(bool isPause, EffectType tag);
    [Given] void RemoveAll();
    void Remove(long effectId);
    /// <summary>
    /// Applies a material effect (for example another colour) to all effects that are parts of the entity's body or
    /// clothes, including those that are added later.
    /// </summary>
    /// <param name="effectType">The kind of the material effect: one of <see cref="KxMaterial.EffectType"/>.</param>
    void SetMaterialEffect(int effectType, object?[] args);
    /// <summary>Updates the position and rotation of all effects after the entity has turned.</summary>
    void AdjustPosRot();
}
