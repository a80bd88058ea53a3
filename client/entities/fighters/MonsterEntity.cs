using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

public sealed class MonsterEntity(SceneManager scene) : FightEntity(scene)
{
    private MonsterData mMonsterData = null!;
    private MonsterConfig mMonsterConfig = null!;

    protected override void InitComponent()
    {
        base.InitComponent();
        AddComponents(new MonsterSM());
    }

    protected override void GenEntityConfig()
    {
        mMonsterData = (MonsterData)mEntityData;
        mMonsterConfig = GetRow<MonsterConfig>(ResourceDefine.MonsterCfg) ??
            throw new InvalidOperationException("A monster needs its row.");
        mConfigData = mMonsterConfig;
        mMonsterData.camp = mMonsterConfig.monsterCamp is -1 or 0 ? Camp.Monster : (Camp)mMonsterConfig.monsterCamp;
    }
}
