using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>Computes the damage of fights that the client simulates.</summary>
public static class DamageHelper
{
    /// <summary>The start of the server's time, in seconds since 1970: the end of July 2016.</summary>
    private const double TIME = 1469980800;

    private const float BASE_PERCENT = 0.0001f;

    /// <summary>
    /// The damage of a hit in ten-thousandths of the target's maximum health. Monsters have a value of their own in the
    /// tables.
    /// </summary>
    public const int DEFAULT_DAMAGE_SHARE = 5;

    /// <summary>The random part of the damage is always less than this.</summary>
    public const int MAX_RANDOM_DAMAGE = 50;

    public static int serverTime => (int)(GlobalContext.protoManager.serverTimeSeconds - TIME);
    public static int randomseed => RandomHelper.RandomInt(serverTime);

    /// <summary>Returns the damage of a hit. It depends on the target's maximum health, not on the attacker.</summary>
    public static int CalcDamage(FightData hitter, FightData target)
    {
        bool isMonster = target.coreData.etype == EntityType.Monster;
        int share = isMonster && target.config is MonsterConfig monster ? monster.clientConsumeHp : DEFAULT_DAMAGE_SHARE;
        long maxHealth = target.propertyData.GetLongProp(PropDefine.hpMax);
        return CalcDamage(maxHealth, share, target.scene.GetRandom(MAX_RANDOM_DAMAGE));
    }

    /// <summary>Returns the damage of a hit.</summary>
    /// <param name="share">The damage in ten-thousandths of the target's maximum health.</param>
    /// <param name="randomDamage">The random part of the damage.</param>
    public static int CalcDamage(long maxHealth, int share, int randomDamage) =>
        randomDamage + (int)MathF.Floor(maxHealth * share * BASE_PERCENT);
}
