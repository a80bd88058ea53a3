using System.Numerics;

namespace Kestrun.Test;

/// <summary>
/// Sends many small records to the scripts at once, and repeats this. Parameters: the number of records, the frames
/// between two repetitions, and 1 if each record also contains an object.
/// </summary>
public sealed class TestDataToLuaCase : BaseCase
{
    public enum State { Init, Create, Wait }

    private State mCurState;
    private int waitCount;
    private int WAIT_FRAME = 30;
    private int CREATE_COUNT = 100;
    private bool isAysnObj;

    public override void Enter(string[] param)
    {
        CREATE_COUNT = ParseInt(param, 0);
        WAIT_FRAME = ParseInt(param, 1);
        isAysnObj = ParseInt(param, 2) == 1;
    }

    public override void Exit() { }

    public override void Update()
    {
        switch (mCurState)
        {
            case State.Init:
                mCurState = State.Create;
                break;
            case State.Create:
                StepCreateEffect();
                break;
            case State.Wait:
                StepWaitSeconds();
                break;
        }
    }

    public override bool CanQuit() => false;

    /// <summary>Sends all records to the scripts.</summary>
    private void StepCreateEffect()
    {
        // The step has the same name as in the other cases, but it creates no effects.
        for (int i = 0; i < CREATE_COUNT; i++)
        {
            KxListValue list = KxKeyValuePool.GetListValue();
            list.AddValue("levelId", 0);
            list.AddValue("dungeonId", 0);
            if (isAysnObj)
                list.AddValue("Vect", Vector3.Zero);
            GlobalContext.sceneManager.SendToScripts(KxDataType.None, list.GetList());
            list.Destory();
        }
        if (WAIT_FRAME > 0)
            mCurState = State.Wait;
    }

    private void StepWaitSeconds()
    {
        waitCount++;
        if (waitCount <= WAIT_FRAME)
            return;
        waitCount = 0;
        mCurState = State.Create;
    }
}
