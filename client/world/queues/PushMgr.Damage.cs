using Kestrun.Config;

namespace Kestrun.Data;

/// <content>
/// Shows the damage that the server reports. Each hit is shown at the moment at which it lands in the motion of the
/// attack.
/// </content>
public sealed partial class PushMgr
{
    /// <summary>
    /// The styles of the damage numbers for hits between players. The index is one less than
    /// <see cref="DamageInfo.pvpAttr"/>, the attribute that made the hit stronger.
    /// </summary>
    private static readonly DamageType[] mPvpTypes =
    [
        DamageType.HH_HURT, DamageType.CQ_HURT, DamageType.HD_HURT, DamageType.SB_HURT, DamageType.ZM_HURT,
        DamageType.QK_HURT, DamageType.WX_HURT,
    ];

    /// <summary>The last argument of <see cref="MgrEvent.OnRoleDamage"/> for all hits that the server reports.</summary>
    private const bool CONCERNS_HERO = true;

    private readonly List<DamageInfo> mDamageList = [];
    private readonly Queue<DamageInfo> mDamagePool = [];

    public DamageInfo GetDamageData() => mDamagePool.TryDequeue(out DamageInfo? free) ? free : new DamageInfo();

    public void DestoryDamageData(DamageInfo hit)
    {
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Info($"{hit.eid}'s  damage = {hit.damage} revenge = {hit.revenge} is done");
        mDamagePool.Enqueue(hit);
    }

    /// <summary>
    /// Shows the hits that are due. Loops backwards, because finished hits are removed. The list can also be cleared
    /// meanwhile, because showing a hit may end the scene.
    /// </summary>
    public void HandlerDamagePack()
    {
        int i = mDamageList.Count - 1;
        while (i >= 0)
        {
            DamageInfo hit = mDamageList[i];
            hit.curCount++;
            bool isFinished = ShowHitIfDue(hit);
            // Showing the hit may have cleared the list.
            bool isStillListed = i < mDamageList.Count;
            if (isFinished && isStillListed)
            {
                mDamageList.RemoveAt(i);
                DestoryDamageData(hit);
            }
            i = Math.Min(i, mDamageList.Count) - 1;
        }
    }

    /// <summary>Shows a hit if it is due.</summary>
    /// <returns>True if there is nothing more to show.</returns>
    public bool HandlerOneDamagePack(DamageInfo hit)
    {
        // The result true means that the hit is finished, false that it must be handled again in the next frame.
        if (mScene.GetEntityData(hit.eid) is not FightData target)
            return true;
        bool isHeroHit = hit.eid == mScene.GetHeroID();
        // "Revenge" is returned damage. A positive number heals the target, so it is shown as healing.
        if (hit.revenge != 0)
        {
            DamageType hurtType = isHeroHit ? DamageType.HERO_HURT : DamageType.HURT;
            DamageType revengeType = hit.revenge > 0 ? DamageType.CURE : hurtType;
            int revenge = hit.revenge;
            // The returned damage is shown at once, and only once.
            hit.revenge = 0;
            mScene.SendEvent(MgrEvent.OnRoleDamage, hit.hitId, hit.eid, revenge, (int)revengeType, CONCERNS_HERO);
        }

        // Without a hit box, the client doesn't know when the hit lands, and doesn't show it.
        if (hit.hitBox is not { } hitBox)
            return true;
        if (hit.curCount < hitBox.GetDelayCount())
            return false;
        if (hit.isDodge)
            mScene.SendEvent(MgrEvent.OnRoleDamage, hit.hitId, hit.eid, 0, (int)DamageType.DODGE, CONCERNS_HERO);
        else if (hit.damage > 0)
        {
            ShowNumber(hit, isHeroHit ? DamageType.HERO_HURT : GetDamageType(hit));
            if (hit.isBlock)
                ShowNumber(hit, DamageType.BLOCK);
            ShowReaction(target.coreData.behitBox, hit.hitId, hitBox);
        }
        return true;
    }

    /// <summary>
    /// Calls <see cref="HandlerOneDamagePack"/>, and logs its errors. A hit with an error counts as finished, so that it
    /// isn't tried again.
    /// </summary>
    /// <returns>True if the hit can be removed from the list.</returns>
    private bool ShowHitIfDue(DamageInfo hit)
    {
        try
        {
            return HandlerOneDamagePack(hit);
        }
        catch (Exception e)
        {
            EventReader.LogError($"PushMgr: the damage to {hit.eid} can't be shown", e);
            // Count the hit as finished. Otherwise it would fail again in every frame.
            return true;
        }
    }

    /// <summary>Handles the damage of an attack, which is divided among the hits of the attack.</summary>
    private void OnEntityDamage(SpObject record)
    {
        if (mScene.oldAsynMode)
            return;
        long hitterId = record.GetRequired("eid").AsLong();
        int exprId = record["exprId"]?.AsInt() ?? 0;
        int step = record["step"]?.AsInt() ?? 0;
        int bullet = record["bullet"]?.AsInt() ?? 0;
        int modelId = record["modelId"]?.AsInt() ?? 0;
        if (GlobalConstant.IS_DEBUG_FIGHT)
            LogHelper.Warning(
                $"attacker: {hitterId} exprId = {exprId} step = {step} bullet = {bullet} modelId = {modelId}");
        List<HitBoxStruct> boxes = EntityUtil.GetHitBoxList(step, exprId, bullet, modelId);
        foreach (SpObject entry in ProtoHelper.ToRecords(record["list"]))
        {
            long targetId = entry.GetRequired("eid").AsLong();
            if (mScene.GetEntityData(targetId) is not FightData)
                continue;
            DamageInfo hit = GetDamageData();
            hit.Parse(hitterId, targetId, entry);
            QueueDamageParts(hit, boxes);
        }
    }

    /// <summary>Adds a hit to the list. If the attack has several hit boxes, each gets its part of the damage.</summary>
    private void QueueDamageParts(DamageInfo hit, List<HitBoxStruct> boxes)
    {
        if (boxes.Count < 2)
        {
            hit.hitBox = boxes.Count == 0 ? null : boxes[0];
            mDamageList.Add(hit);
            return;
        }
        long remaining = hit.damage;
        foreach (HitBoxStruct box in boxes)
        {
            DamageInfo part = GetDamageData();
            hit.Copy(part);
            // All parts together must not exceed the total damage.
            part.damage = Math.Min(remaining, (long)(hit.damage * box.hurtRate));
            remaining -= part.damage;
            part.hitBox = box;
            mDamageList.Add(part);
        }
        DestoryDamageData(hit);
    }

    private static DamageType GetDamageType(DamageInfo hit)
    {
        if (hit.pvpAttr > 0 && hit.pvpAttr <= mPvpTypes.Length)
            return mPvpTypes[hit.pvpAttr - 1];
        return (hit.isCrit, hit.isRout) switch
        {
            (true, true) => DamageType.ROUT_CRIT,
            (true, false) => DamageType.CRIT,
            (false, true) => DamageType.ROUT,
            _ => DamageType.HURT,
        };
    }

    /// <summary>Shows the damage as a number. The event needs an array here, because the damage is a 64-bit number.</summary>
    private void ShowNumber(DamageInfo hit, DamageType type)
    {
        long attacker = hit.hitId, target = hit.eid;
        mScene.SendEvent(MgrEvent.OnRoleDamage, [attacker, target, hit.damage, (int)type, CONCERNS_HERO]);
    }

    /// <summary>Makes the target react to a hit whose number is already shown.</summary>
    private void ShowReaction(BeHitBoxData box, long hitterId, HitBoxStruct hitBox)
    {
        box.hitId = hitterId;
        box.belongType = mScene.GetEntityData(hitterId)?.coreData.etype ?? EntityType.None;
        box.hitBoxConfig = hitBox;
        box.isShowDamage = false;
        box.isShowBehitEffect = true;
        box.DirtyData();
    }
}
