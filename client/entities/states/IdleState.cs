using Engine;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>
/// Who stands about for a while shows something now and then, unless he rides or fights. A player who may be talking with
/// somebody keeps his weapon still.
/// </summary>
public sealed class IdleState() : EntityState(State.STAND)
{
    private const int ALWAYS = 100;
    private const int NEVER = -1;
    /// <summary>Metres to whom he talks with, and somewhat more.</summary>
    private const float TALKING = 3;

    private double mStandTime;
    private float mShowInterval = 10;
    /// <summary>In percent; 0 and less for never.</summary>
    private int mShowPro = NEVER;

    /// <summary>Whoever gets the machine out of the pool keeps what was drawn for the first one.</summary>
    public override void Init(StateMachine fsm)
    {
        if (GetData(fsm) is not { config: { } config })
            return;
        (mShowInterval, mShowPro) = config switch
        {
            MonsterConfig monster => (RandomHelper.RandomFloat(8, 5), monster.showProbability),
            NpcConfig npc => (RandomHelper.RandomFloat(8, 5), npc.showProbability),
            PetConfig pet => (RandomHelper.RandomFloat(8, 5), pet.showProbability),
            PlayerConfig => (RandomHelper.RandomFloat(12, 6), ALWAYS),
            _ => (mShowInterval, mShowPro),
        };
    }

    public override void EnterState(StateMachine fsm)
    {
        mStandTime = Time.ExactNow;
        fsm.SetParamValue(ParamConst.B_LOCK_MOVE, false);
        fsm.SetParamValue(ParamConst.B_RIGIDITY, false);
        fsm.SetParamValue(ParamConst.B_RIGIDITY_SLIGHT, false);
        // Whatever held him before, a hero whose stick is still held walks on. Earlier he couldn't.
        (GetData(fsm) as HeroData)?.WalkOn();
    }

    public override void Excute(StateMachine fsm)
    {
        if (mShowPro <= 0 || Time.ExactNow - mStandTime < mShowInterval || !IsAtLeisure(GetData(fsm)))
            return;
        mStandTime = Time.ExactNow;
        if (GetData(fsm) is PlayerData player && player.scene.IsNear<NpcData>(player, TALKING))
            return;
        // One in a hundred more than the table says, and so it stays.
        if (mShowPro == ALWAYS || RandomHelper.RandomInt(100) <= mShowPro)
            fsm.SetParamValue(ParamConst.B_SHOW, true);
    }

    private static bool IsAtLeisure(EntityData? data) => data switch
    {
        null or PlayerData { isRide: true } => false,
        FightData fighter => !fighter.IsFightState(),
        _ => true,
    };
}
