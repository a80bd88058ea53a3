namespace Kestrun.Data;

/// <summary>Effects that are more than a picture in the scene.</summary>
public enum SpecialEffect
{
    None = 0,
    BehitColor = 1,
    WhiteScreen = 4,
    RadialBlur = 5,
    ShakeCamera = 7,
    Fade = 8,
    UIPlayer = 9,
}

/// <summary>Through this node anybody asks for a special effect around an entity.</summary>
public sealed class EffectData() : KxData(DataDefine.Effect, true, false)
{
    private const int PARAM_COUNT = 6;

    public int entityType;
    public SpecialEffect type;
    /// <summary>What the effect needs to know, by kind. Values that a request leaves out are those of the last one.</summary>
    public object?[] dataParams = [];
    public long targetID;
    /// <summary>The owner of a pet, a follower or a bullet.</summary>
    public long belongID;

    public override void OnCreate()
    {
        base.OnCreate();
        if (parent is EntityData data)
            entityType = data.coreData.etype;
    }

    public bool IsHero() => IsHeroOrItsBullet || scene.IsHero(targetID);

    public bool IsHeroPet() => scene.IsHeroPet(id) || scene.IsHeroPet(targetID) || scene.IsHeroPet(belongID);

    /// <summary>The screen belongs to the hero, so only what concerns him shakes, blurs or whitens it.</summary>
    /// <param name="args">A <see cref="SpecialEffect"/>, the id of its target, and up to six values.</param>
    public void Trigger(params object?[] args)
    {
        type = (SpecialEffect)Convert.ToInt32(args[0]);
        targetID = Convert.ToInt64(args[1]);
        if (!IsMeant(args))
            return;
        if (dataParams.Length == 0)
            dataParams = [1, 2, 3, 4, 5, 6];
        for (int i = 2; i < Math.Min(args.Length, PARAM_COUNT + 2); i++)
            dataParams[i - 2] = args[i];
        DirtyData();
    }

    private bool IsHeroOrItsBullet => entityType is EntityType.Hero or EntityType.HeroBullet;

    private bool IsMeant(object?[] args) => type switch
    {
        SpecialEffect.WhiteScreen or SpecialEffect.RadialBlur => IsHero(),
        SpecialEffect.BehitColor => IsHero() || IsHeroPet(),
        SpecialEffect.ShakeCamera => args is [_, _, _, true, ..] || IsHero(),
        _ => true,
    };
}
