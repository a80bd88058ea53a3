namespace Kestrun.Data;

/// <summary>The box of an attack, and the damage that each target has yet to take.</summary>
public sealed class HitBoxData() : BaseBoxData(DataDefine.AttackBox)
{
    /// <summary>The type of the attacker.</summary>
    public int belongType;
    public readonly List<long> damageList = [];
    private readonly Dictionary<long, HurtData> damageDic = [];

    /// <summary>Adds a target with its damage. A target that the attack already has keeps its first damage.</summary>
    public void AddDamage(long targetId, int damage, bool isCrit, bool isRout, bool isBlock, int pvpAttr)
    {
        if (damageDic.TryAdd(targetId, new(damage, isCrit, isRout, isBlock, pvpAttr)))
            damageList.Add(targetId);
    }

    public HurtData? GetDamage(long targetId) => damageDic.GetValueOrDefault(targetId);

    /// <summary>Ends the attack: all targets take the rest of their damage at once.</summary>
    public void ClearDamage()
    {
        // The owner of a bullet counts as the attacker.
        bool isBullet = belongType is EntityType.Bullet or EntityType.HeroBullet;
        long hitterId = isBullet && parent is BulletCoreData bullet ? bullet.belongID : id;
        // The box is a part of the attacker's core data, which is a part of its entity data.
        var hitter = parent?.parent as EntityData;
        bool isHitterHide = hitter?.isInHide ?? true;
        // A target may strike back at once and change this list, so the loop removes one target at a time.
        while (damageList.Count > 0)
        {
            long targetId = damageList[0];
            damageList.RemoveAt(0);
            damageDic.Remove(targetId, out HurtData? hurt);
            // The target takes at once what the hits of this attack haven't done yet.
            if (!hurt!.IsHaveDamage() || scene.GetEntityData(targetId) is not FightData target)
                continue;
            target.coreData.behitBox.Damage(hitterId, hurt.GetRestHurt(), hurt.isCrit, hurt.isRout, hurt.isBlock,
                hurt.pvpAttr, isShake: true, hitBox: null, hitterType: EntityType.None, isHitterHide, isShowEffect: false);
        }
    }
}
