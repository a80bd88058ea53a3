using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// A bullet of the player's own hero. It finds its targets on this client, even if the server computes the damage.
/// </summary>
public sealed class HeroBulletEntity(SceneManager scene) : BulletEntity(scene)
{
    /// <summary>
    /// True if the bullet has found a target that can be hit, so that its next hit lands. Only used if the server
    /// computes the damage.
    /// </summary>
    private bool mHasFoundTarget;

    /// <summary>True if this client computes the damage, which it also does online in the old mode.</summary>
    private bool isComputedHere => !mIsNetwork || scene.oldAsynMode;

    public override void Uninit()
    {
        base.Uninit();
        mHasFoundTarget = false;
    }

    protected override void OnMotionKey(long type, int index)
    {
        if (mBulletConfig is not { } bullet || mFightData is null)
            return;
        switch ((KeyFrameType)type)
        {
            case KeyFrameType.AUDIO:
                if (GetKeyFrameEntry(bullet.audios, index) is { } sound)
                    PlayAudio(sound.audioId);
                break;
            // At this key frame, the bullet hits the targets that it has found.
            case KeyFrameType.HIT_BOX:
                if (GetKeyFrameEntry(bullet.hitBox, index) is not { } hitBox)
                    break;
                // If the server computes the damage, the hit only affects the bullet here, which may disappear.
                if (isComputedHere)
                    ActiveAttackBox(hitBox);
                else if (mHasFoundTarget)
                    OnAttack(hitBox);
                break;
            // At this key frame, the bullet finds its targets, even if the server computes the damage.
            case KeyFrameType.CHECK_BOX:
                if (GetKeyFrameEntry(bullet.checkBox, index) is { } box)
                {
                    ActiveCheckBox(box, index, bullet.isCheckOneTime);
                    OnCheckBox(box, index);
                }
                break;
            default:
                base.OnMotionKey(type, index);
                break;
        }
    }

    protected override void OnCheckBox(CheckBoxStruct box, int step)
    {
        if (GetFightData() is not { isDead: false } owner || owner.IsSoulState())
            return;
        AoiSkillData record = FindTargets(box);
        // The server counts check boxes from 1.
        record.step = step + 1;
        mHasFoundTarget = box.hurtRate != 0 && record.targetList?.Exists(target => CanHit(owner, target)) == true;
        if (mIsNetwork && record.targetList is { Count: > 0 })
        {
            // Store the bullet by its seed. If the server refuses the attack, its reply contains only the seed.
            EntityUtil.AddBullet(record.seed, mBulletId);
            ProtoHelper.SendAttackData(record);
            EntityUtil.LogSkill(" [ bullet ] send skill ", record);
        }
        if (isComputedHere)
            base.OnCheckBox(box, step);
    }

    private bool CanHit(FightData owner, long targetId) =>
        scene.GetEntityData(targetId) is FightData target && owner.IsEnemy(target) && !target.isInvincible;
}
