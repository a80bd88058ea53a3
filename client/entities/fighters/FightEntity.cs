using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Somebody who fights: he uses skills, his blows find their targets, and he feels those of others.</summary>
public abstract partial class FightEntity(SceneManager scene) : BaseEntity(scene)
{
    protected IAttack mAttack = null!;
    /// <summary>Bullets can't be hit.</summary>
    protected IBehit? mBehit;

    /// <summary>The data as that of a fighter.</summary>
    protected FightData? mFightData;
    /// <summary>The skill in use.</summary>
    protected ExpreSkillConfig? mSkillConfig;
    /// <summary>The target of that skill; -1 without one.</summary>
    protected long mNeerTargetID = -1;

    protected override void InitComponent()
    {
        AddComponents(new KxBehit(), new KxAttack());
        base.InitComponent();
    }

    protected override void AddComponent(IComponent component)
    {
        base.AddComponent(component);
        if (component is IAttack attack)
            mAttack = attack;
        else if (component is IBehit behit)
            mBehit = behit;
    }

    public override void InitData(EntityData data)
    {
        base.InitData(data);
        mFightData = data as FightData;
    }
}
