namespace Kestrun.Com;

/// <summary>The appearance of a model's materials.</summary>
public interface IMaterial : IComponent
{
    /// <param name="effectType">One of <see cref="KxMaterial.EffectType"/>.</param>
    /// <param name="args">The parameters of the effect.</param>
    void SetMaterialEffect(int effectType, params object?[] args);

    /// <summary>
    /// Sets whether the model is visible behind walls, which is the case for the hero and its effects. This must also
    /// be called for the effects of other entities, because their models may come from the pool with this look.
    /// </summary>
    void SetVisibleThroughWalls(bool isVisible);
}
