using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A bullet of the player's own hero. It finds its targets here, also where the server decides what they suffer.</summary>
public sealed class HeroBulletEntity(SceneManager scene) : BulletEntity(scene)
{
    /// <summary>Its last box has found somebody whom its next blow strikes, though the server says how hard.</summary>
    private bool mHasMet;

    private bool isLocal => !mIsNetwork || scene.oldAsynMode;

    public override void Uninit()
    {
        base.Uninit();
        mHasMet = false;
    }

    protected override void OnMotionKey(long type, int index)
    {
        if (mBulletConfig is not { } bullet || mFightData is null)
            return;
        switch ((KeyFrameType)type)
        {
            case KeyFrameType.AUDIO:
                if (GetEntry(bullet.audios, index) is { } sound)
                    PlayAudio(sound.audioId);
                break;
            case KeyFrameType.HIT_BOX:
                if (GetEntry(bullet.hitBox, index) is not { } hitBox)
                    break;
                if (isLocal)
                    ActiveAttackBox(hitBox);
                else if (mHasMet)
                    OnAttack(hitBox);
                break;
            case KeyFrameType.CHECK_BOX:
                if (GetEntry(bullet.checkBox, index) is { } box)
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
        record.step = step + 1;
        mHasMet = box.hurtRate != 0 && record.targetList?.Exists(target => IsStruck(owner, target)) == true;
        if (mIsNetwork && record.targetList is { Count: > 0 })
        {
            // The server may refuse it, and then tells only the seed.
            EntityUtil.AddBullet(record.seed, mBulletId);
            ProtoHelper.SendAttackData(record);
            EntityUtil.LogSkill(" [ bullet ] send skill ", record);
        }
        if (isLocal)
            base.OnCheckBox(box, step);
    }

    private bool IsStruck(FightData owner, long target) => scene.GetEntityData(target) is FightData found && owner.IsEnemy(found) &&
        !found.isInvincible;
}
