using Kestrun.Config;

namespace Kestrun.Data;

/// <content>
/// Plays back the damage that the server reports: each blow shows in the moment of the attack in which it lands.
/// </content>
public sealed partial class PushMgr
{
    /// <summary>How a blow among players looks, by what it owes its strength to.</summary>
    private static readonly DamageType[] mPvpTypes =
    [
        DamageType.HH_HURT, DamageType.CQ_HURT, DamageType.HD_HURT, DamageType.SB_HURT, DamageType.ZM_HURT,
        DamageType.QK_HURT, DamageType.WX_HURT,
    ];

    private readonly List<DamageInfo> mDamageList = [];
    private readonly Queue<DamageInfo> mDamagePool = [];

    public DamageInfo GetDamageData() => mDamagePool.TryDequeue(out DamageInfo? free) ? free : new DamageInfo();

    public void DestoryDamageData(DamageInfo blow)
    {
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Info($"{blow.eid}'s  damage = {blow.damage} revenge = {blow.revenge} is done");
        mDamagePool.Enqueue(blow);
    }

    /// <summary>From the end, for what is done goes. Showing a blow may end the scene, and empty the list.</summary>
    public void HandlerDamagePack()
    {
        for (int i = mDamageList.Count - 1; i >= 0; i = Math.Min(i, mDamageList.Count) - 1)
        {
            DamageInfo blow = mDamageList[i];
            blow.curCount++;
            if (!IsDone(blow) || i >= mDamageList.Count)
                continue;
            mDamageList.RemoveAt(i);
            DestoryDamageData(blow);
        }
    }

    /// <returns>There is nothing more to show of it.</returns>
    public bool HandlerOneDamagePack(DamageInfo blow)
    {
        if (mScene.GetEntityData(blow.eid) is not FightData target)
            return true;
        DamageType hurt = blow.eid == mScene.GetHeroID() ? DamageType.HERO_HURT : DamageType.HURT;
        if (blow.revenge != 0)
        {
            int kind = (int)(blow.revenge > 0 ? DamageType.CURE : hurt), revenge = blow.revenge;
            blow.revenge = 0;
            mScene.SendEvent(MgrEvent.OnRoleDamage, blow.hitId, blow.eid, revenge, kind, true);
        }
        if (blow.hitBox is not { } hitBox)
            return true;
        if (blow.curCount < hitBox.GetDelayCount())
            return false;
        if (blow.isDodge)
            mScene.SendEvent(MgrEvent.OnRoleDamage, blow.hitId, blow.eid, 0, (int)DamageType.DODGE, true);
        else if (blow.damage > 0)
        {
            Show(blow, hurt == DamageType.HERO_HURT ? hurt : GetKind(blow));
            if (blow.isBlock)
                Show(blow, DamageType.BLOCK);
            React(target.coreData.behitBox, blow.hitId, hitBox);
        }
        return true;
    }

    private bool IsDone(DamageInfo blow)
    {
        try
        {
            return HandlerOneDamagePack(blow);
        }
        catch (Exception e)
        {
            EventList.Report($"PushMgr: the damage to {blow.eid} can't be shown", e);
            return true;
        }
    }

    /// <summary>The server's word on an attack. It is divided among the moments in which the attack lands.</summary>
    private void OnEntityDamage(SpObject record)
    {
        if (mScene.oldAsynMode)
            return;
        long hitterId = record.Need("eid").AsLong();
        int exprId = record["exprId"]?.AsInt() ?? 0, step = record["step"]?.AsInt() ?? 0;
        int bullet = record["bullet"]?.AsInt() ?? 0, modelId = record["modelId"]?.AsInt() ?? 0;
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Warning(
                $"attacker: {hitterId} exprId = {exprId} step = {step} bullet = {bullet} modelId = {modelId}");
        List<HitBoxStruct> boxes = EntityUtil.GetHitBoxList(step, exprId, bullet, modelId);
        foreach (SpObject entry in ProtoHelper.ToRecords(record["list"]))
        {
            long targetId = entry.Need("eid").AsLong();
            if (mScene.GetEntityData(targetId) is not FightData)
                continue;
            DamageInfo blow = GetDamageData();
            blow.Parse(hitterId, targetId, entry);
            Split(blow, boxes);
        }
    }

    private void Split(DamageInfo blow, List<HitBoxStruct> boxes)
    {
        if (boxes.Count < 2)
        {
            blow.hitBox = boxes.Count == 0 ? null : boxes[0];
            mDamageList.Add(blow);
            return;
        }
        long left = blow.damage;
        foreach (HitBoxStruct box in boxes)
        {
            DamageInfo share = GetDamageData();
            blow.Copy(share);
            // Together they show no more than he suffers.
            share.damage = Math.Min(left, (long)(blow.damage * box.hurtRate));
            left -= share.damage;
            share.hitBox = box;
            mDamageList.Add(share);
        }
        DestoryDamageData(blow);
    }

    private static DamageType GetKind(DamageInfo blow)
    {
        if (blow.pvpAttr > 0 && blow.pvpAttr <= mPvpTypes.Length)
            return mPvpTypes[blow.pvpAttr - 1];
        return (blow.isCrit, blow.isRout) switch
        {
            (true, true) => DamageType.ROUT_CRIT,
            (true, false) => DamageType.CRIT,
            (false, true) => DamageType.ROUT,
            _ => DamageType.HURT,
        };
    }

    private void Show(DamageInfo blow, DamageType kind) =>
        mScene.SendEvent(MgrEvent.OnRoleDamage, [blow.hitId, blow.eid, blow.damage, (int)kind, true]);

    /// <summary>The number has been shown already.</summary>
    private void React(BeHitBoxData box, long hitterId, HitBoxStruct hitBox)
    {
        box.hitId = hitterId;
        box.belongType = mScene.GetEntityData(hitterId)?.coreData.etype ?? EntityType.None;
        box.hitBoxConfig = hitBox;
        box.isShowDamage = false;
        box.isShowBehitEffect = true;
        box.DirtyData();
    }
}
