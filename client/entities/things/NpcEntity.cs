/*
 * Runs an NPC through its own state machine, starting in STAND, and plays the run motion whenever
 * it enters RUN or its move handler is called.
 */
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>A character of the game that doesn't fight.</summary>
public sealed class NpcEntity(SceneManager scene) : BaseEntity(scene)
{
    protected override void InitComponent()
    {
        base.InitComponent();
        AddComponents(new NpcSM());
    }

    protected override void GenEntityConfig() => mConfigData = GetRow<NpcConfig>(ResourceDefine.NpcCfg);

    public override void Init()
    {
        base.Init();
        SetCurState(State.STAND);
    }

    protected override void OnStateChange(long state)
    {
        base.OnStateChange(state);
        // The handler is called directly here, so that the run motion starts together with the
        // state.
        if (state == State.RUN)
            OnMoveHandler();
    }

    protected override void OnMoveHandler()
    {
        PlayRunMotion();
        base.OnMoveHandler();
    }
}
