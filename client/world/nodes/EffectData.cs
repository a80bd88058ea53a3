namespace Kestrun.Data;

/// <summary>Special effects, which change the screen or an entity instead of adding an object to the scene.</summary>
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

/// <summary>A node through which any code requests a special effect for an entity.</summary>
public sealed class EffectData() : KxData(DataDefine.Effect, isAtOnce: true, isUpNotify: false)
{
    /// <summary>The maximum number of arguments that an effect can have.</summary>
    private const int PARAM_COUNT = 6;

    /// <summary>The index of the first argument in a request. The type and the target come before it.</summary>
    private const int FIRST_PARAM = 2;

    public int entityType;
    public SpecialEffect type;
    /// <summary>
    /// The arguments of the effect, which depend on its type. Arguments that a request leaves out keep their last
    /// values.
    /// </summary>
    public object?[] dataParams = [];
    public long targetID;
    /// <summary>The owner, if the entity is a pet, a bullet or an item that follows its owner.</summary>
    public long belongID;

    public override void OnCreate()
    {
        base.OnCreate();
        if (parent is EntityData data)
            entityType = data.coreData.etype;
    }

    public bool IsHero() => IsHeroOrItsBullet || scene.IsHero(targetID);

    public bool IsHeroPet() => scene.IsHeroPet(id) || scene.IsHeroPet(targetID) || scene.IsHeroPet(belongID);

    /// <summary>Requests an effect. Effects on the whole screen are shown only if they concern the hero.</summary>
    /// <param name="args">A <see cref="SpecialEffect"/>, the ID of the target, and up to six arguments.</param>
    public void Trigger(params object?[] args)
    {
        type = (SpecialEffect)Convert.ToInt32(args[0]);
        targetID = Convert.ToInt64(args[1]);
        if (!IsShownToPlayer(args))
            return;

        // Handlers always receive six arguments. Those that a request leaves out keep their last values, at first 1 to 6.
        if (dataParams.Length == 0)
            dataParams = [1, 2, 3, 4, 5, 6];
        int count = Math.Min(args.Length - FIRST_PARAM, PARAM_COUNT);
        for (int i = 0; i < count; i++)
            dataParams[i] = args[FIRST_PARAM + i];
        DirtyData();
    }

    private bool IsHeroOrItsBullet => entityType is EntityType.Hero or EntityType.HeroBullet;

    private bool IsShownToPlayer(object?[] args) => type switch
    {
        SpecialEffect.WhiteScreen or SpecialEffect.RadialBlur => IsHero(),
        SpecialEffect.BehitColor => IsHero() || IsHeroPet(),
        // The elements are the effect, the target, and the arguments of the effect. If the second argument of a shake is
        // true, it is shown even if it doesn't concern the hero.
        SpecialEffect.ShakeCamera => args is [_, _, _, true, ..] || IsHero(),
        _ => true,
    };
}
