using Engine;

namespace Kestrun.Test;

/// <summary>Visits every scene once. In each, one beast shows up to a hundred models of the table "model" in turn.</summary>
public sealed class TestSceneCase : TourCase
{
    private const int WAIT_MODEL_FRAME = 3;
    private const int WAIT_SCENE_FRAME = 100;
    private const int MAX_ENTITY = 100;
    private const int FIRST_SCENE = 1904;
    /// <summary>One doesn't go there.</summary>
    private const int LEFT_OUT = 1010;

    private ModelParade? mParade;
    private int mEntityCount;

    public override void Enter(string[] param)
    {
        AddAllScenes();
        TellCount();
        mParade = new ModelParade();
        Log.Plain($"It's Have {mParade.Left} models ");
        Scene.ChangeScene(FIRST_SCENE, default, 0, 0);
    }

    public override void Exit() => StepDestoryEntity();
    public override bool CanQuit() => mSceneList.Count == 0 && mParade!.Left == 0;

    public override void AfterChangeScene()
    {
        base.AfterChangeScene();
        StepDestoryEntity();
    }

    protected override void Advance()
    {
        switch (mCurState)
        {
            case State.Init:
                mCurState = State.Wait;
                break;
            case State.ChangeScene:
                StepChangeScene();
                break;
            case State.CreateEntity:
                StepCreateEntity();
                break;
            case State.Wait:
                StepWaitSeconds();
                break;
        }
    }

    private void StepWaitSeconds()
    {
        bool hasModels = mParade!.Left > 0;
        if (++waitCount > (hasModels ? WAIT_MODEL_FRAME : WAIT_SCENE_FRAME))
            TurnTo(hasModels && mEntityCount < MAX_ENTITY ? State.CreateEntity : State.ChangeScene);
    }

    private void StepChangeScene()
    {
        if (!mSceneList.TryDequeue(out int scene))
            return;
        if ((scene == LEFT_OUT || scene == Scene.GetSceneData().levelId) && !mSceneList.TryDequeue(out scene))
            return;
        GoTo(scene, $" , model left {mParade!.Left}");
    }

    private void StepCreateEntity()
    {
        if (!mParade!.ShowNext(Scene.GetSpawnPos()))
            return;
        mEntityCount++;
        TurnTo(State.Wait);
    }

    private void StepDestoryEntity()
    {
        mEntityCount = 0;
        mParade?.End();
    }
}
