namespace Kestrun.Test;

/// <summary>
/// Changes the scene again and again. Its values: seconds in each, and the two scenes between which to go to and fro; 0 for
/// every scene once.
/// </summary>
public sealed class TestSwitchScene : TourCase
{
    private const int FRAMES_A_SECOND = 30;

    private int WAIT_FRAME = 3;
    private int sceneID1, sceneID2;

    public override void Enter(string[] param)
    {
        WAIT_FRAME = ToInt(param, 0) * FRAMES_A_SECOND;
        (sceneID1, sceneID2) = (ToInt(param, 1), ToInt(param, 2));
        if (sceneID1 > 0)
        {
            mSceneList.Enqueue(sceneID1);
            mSceneList.Enqueue(sceneID2);
        }
        else
            AddAllScenes();
        TellCount();
    }

    public override void Exit() { }
    public override bool CanQuit() => mSceneList.Count == 0;

    protected override void Advance()
    {
        switch (mCurState)
        {
            case State.Init:
                mCurState = State.Wait;
                break;
            case State.Wait when ++waitCount > WAIT_FRAME:
                TurnTo(State.ChangeScene);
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
        if (sceneID1 > 0)
            mSceneList.Enqueue(scene);
        GoTo(scene, "");
    }
}
