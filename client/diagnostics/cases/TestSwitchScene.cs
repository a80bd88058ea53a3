namespace Kestrun.Test;

/// <summary>
/// Changes the scene repeatedly. Parameters: the seconds in each scene, and the IDs of two scenes between which the case
/// alternates. If the first ID is 0, every scene is opened once.
/// </summary>
public sealed class TestSwitchScene : TourCase
{
    private const int FRAMES_PER_SECOND = 30;

    private int WAIT_FRAME = 3;
    private int sceneID1, sceneID2;

    public override void Enter(string[] param)
    {
        WAIT_FRAME = ParseInt(param, 0) * FRAMES_PER_SECOND;
        sceneID1 = ParseInt(param, 1);
        sceneID2 = ParseInt(param, 2);
        if (sceneID1 > 0)
        {
            mSceneList.Enqueue(sceneID1);
            mSceneList.Enqueue(sceneID2);
        }
        else
        {
            AddAllScenes();
        }
        LogSceneCount();
    }

    public override void Exit() { }
    public override bool CanQuit() => mSceneList.Count == 0;

    protected override void UpdateTour()
    {
        switch (mCurState)
        {
            case State.Init:
                mCurState = State.Wait;
                break;
            case State.Wait:
                waitCount++;
                if (waitCount > WAIT_FRAME)
                    SetState(State.ChangeScene);
                break;
            case State.ChangeScene:
                StepChangeScene();
                break;
        }
    }

    private void StepChangeScene()
    {
        if (!mSceneList.TryDequeue(out int scene))
            return;
        // Two alternating scenes stay in the queue.
        if (sceneID1 > 0)
            mSceneList.Enqueue(scene);
        OpenScene(scene, logSuffix: "");
    }
}
