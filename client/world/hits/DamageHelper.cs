using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>The client's own idea of damage, for fights without a server.</summary>
public static class DamageHelper
{
    /// <summary>From here on the servers count their seconds: the end of July 2016.</summary>
    private const double TIME = 1469980800;

    private const float BASE_PERCENT = 0.0001f;

    /// <summary>Ten-thousandths of his life that a blow costs whoever has no figure of his own.</summary>
    public const int USUAL_SHARE = 5;

    /// <summary>Chance adds less than this.</summary>
    public const int MAX_CHANCE = 50;

    public static int serverTime => (int)(GlobalContext.protoManager.serverTimeSeconds - TIME);
    public static int randomseed => RandomHelper.RandomInt(serverTime);

    /// <summary>The target's size decides, not who hits him.</summary>
    public static int CalcDamage(FightData hitter, FightData target)
    {
        bool isMonster = target.coreData.etype == EntityType.Monster;
        int share = isMonster && target.config is MonsterConfig monster ? monster.clientConsumeHp : USUAL_SHARE;
        long life = target.propertyData.GetLongProp(PropDefine.hpMax);
        return CalcDamage(life, share, target.scene.Draw(MAX_CHANCE));
    }

    /// <param name="share">Ten-thousandths of the target's life that a blow costs it.</param>
    /// <param name="chance">What chance adds.</param>
    public static int CalcDamage(long life, int share, int chance) =>
        chance + (int)MathF.Floor(life * share * BASE_PERCENT);
}
