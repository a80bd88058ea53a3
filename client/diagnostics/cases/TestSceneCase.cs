/*
 * Tours the queued scenes with a small state machine that UpdateTour advances by one step per
 * call. Enter fills the queue and opens the first scene directly; from then on Wait leads either
 * to CreateEntity, which shows one model and returns to Wait, or to ChangeScene, which takes the
 * next scene from the queue. The model preview lives across scenes, so each scene continues with
 * the models that remain.
 */
using Engine;

namespace Kestrun.Test;

/// <summary>
/// Opens every scene once. In each scene, one monster shows up to 100 different models of the table "model".
/// </summary>
public sealed class TestSceneCase : TourCase
{
    private const int WAIT_MODEL_FRAME = 3;
    private const int WAIT_SCENE_FRAME = 100;
    private const int MAX_ENTITY = 100;
    private const int FIRST_SCENE = 1904;
    /// <summary>A scene that this case doesn't open.</summary>
    private const int SKIPPED_SCENE = 1010;

    private ModelPreview? mModelPreview;
    private int mEntityCount;

    public override void Enter(string[] param)
    {
        AddAllScenes();
        LogSceneCount();
        mModelPreview = new ModelPreview();
        Log.Info($"It's Have {mModelPreview.RemainingCount} models ");
        Scene.ChangeScene(FIRST_SCENE, scenePos: default, type: 0, dungeonId: 0);
    }

    public override void Exit() => StepDestoryEntity();
    public override bool CanQuit() => mSceneList.Count == 0 && mModelPreview!.RemainingCount == 0;

    public override void AfterChangeScene()
    {
        base.AfterChangeScene();
        StepDestoryEntity();
    }

    protected override void UpdateTour()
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
        bool hasModels = mModelPreview!.RemainingCount > 0;
        int waitFrames = hasModels ? WAIT_MODEL_FRAME : WAIT_SCENE_FRAME;
        waitCount++;
        // With a limit of 3, the first three counted frames return here and the fourth goes on.
        if (waitCount <= waitFrames)
            return;
        bool canShowModel = hasModels && mEntityCount < MAX_ENTITY;
        SetState(canShowModel ? State.CreateEntity : State.ChangeScene);
    }

    private void StepChangeScene()
    {
        if (!mSceneList.TryDequeue(out int scene))
            return;
        // A skipped scene is replaced by the next one in the same call; if the queue is then
        // empty, nothing opens.
        bool isSkipped = scene == SKIPPED_SCENE || scene == Scene.GetSceneData().levelId;
        if (isSkipped && !mSceneList.TryDequeue(out scene))
            return;
        OpenScene(scene, $" , model left {mModelPreview!.RemainingCount}");
    }

    private void StepCreateEntity()
    {
        bool isModelShown = mModelPreview!.ShowNext(Scene.GetSpawnPos());
        // The state stays CreateEntity here, so the next update tries again, and the failed
        // attempt doesn't count towards MAX_ENTITY.
        if (!isModelShown)
            return;
        mEntityCount++;
        SetState(State.Wait);
    }

    private void StepDestoryEntity()
    {
        // Without this reset, a scene after one that reached 100 models would show none.
        mEntityCount = 0;
        mModelPreview?.RemoveMonster();
    }
}
