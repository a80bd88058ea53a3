namespace Kestrun.Com;

/// <summary>The look of a model's surfaces.</summary>
public interface IMaterial : IComponent
{
    /// <param name="effectType">One of <see cref="KxMaterial.EffectType"/>.</param>
    /// <param name="args">The values that the effect needs.</param>
    void SetMaterialEffect(int effectType, params object?[] args);

    /// <summary>
    /// By default the hero and what belongs to him are found behind walls. What comes with such looks and is another's
    /// loses them.
    /// </summary>
    void ShowThroughWalls(bool isHero);
}
