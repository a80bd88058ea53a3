namespace Kestrun.Data;

/// <summary>Where an attack strikes, whom it has hit, and how hard.</summary>
public sealed class HitBoxData() : BaseBoxData(DataDefine.AttackBox)
{
    /// <summary>The kind of entity that attacks.</summary>
    public int belongType;
    public readonly List<long> damageList = [];
    private readonly Dictionary<long, HurtData> damageDic = [];

    /// <summary>The first damage that a target takes counts.</summary>
    public void AddDamage(long targetId, int damage, bool isCrit, bool isRout, bool isBlock, int pvpAttr)
    {
        if (damageDic.TryAdd(targetId, new(damage, isCrit, isRout, isBlock, pvpAttr)))
            damageList.Add(targetId);
    }

    public HurtData? GetDamage(long targetId) => damageDic.GetValueOrDefault(targetId);

    /// <summary>The attack is over: everybody takes at once what he hasn't taken yet.</summary>
    public void ClearDamage()
    {
        bool isBullet = belongType is EntityType.Bullet or EntityType.HeroBullet;
        long hitterId = isBullet && parent is BulletCoreData bullet ? bullet.belongID : id;
        bool isHidden = (parent?.parent as EntityData)?.isInHide ?? true;
        // Whoever is hit may strike back at once, and so change this box.
        while (damageList.Count > 0)
        {
            long targetId = damageList[0];
            damageList.RemoveAt(0);
            damageDic.Remove(targetId, out HurtData? hurt);
            if (hurt!.IsHaveDamage() && scene.GetEntityData(targetId) is FightData target)
                target.coreData.behitBox.Damage(hitterId, hurt.GetRestHurt(), hurt.isCrit, hurt.isRout, hurt.isBlock,
                    hurt.pvpAttr, true, null, EntityType.None, isHidden, false);
        }
    }
}
