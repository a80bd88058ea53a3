using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Test;

/// <summary>
/// The base class of cases that open many scenes one after the other, to test how each is loaded and drawn.
/// </summary>
public abstract class TourCase : BaseCase
{
    protected enum State { Init, ChangeScene, CreateEntity, Wait }

    protected readonly Queue<int> mSceneList = new();
    protected State mCurState;
    protected int waitCount;

    private HeroData? mHeroData;

    protected static SceneManager Scene => GlobalContext.sceneManager;

    protected TourCase() => destoryChangeScene = false;

    /// <summary>
    /// Runs the next step. Waits while the hero doesn't exist or the scene is changing, because the game would refuse
    /// another change.
    /// </summary>
    public sealed override void Update()
    {
        if (mHeroData is null)
            mHeroData = Scene.GetHeroData();
        else if (!GlobalContext.flowManager.isRunning)
            UpdateTour();
    }

    public override void AfterChangeScene() => SetState(State.Wait);

    protected abstract void UpdateTour();

    protected void SetState(State state)
    {
        mCurState = state;
        waitCount = 0;
    }

    /// <summary>
    /// Adds all scenes of the game. If several table rows open the same scene, only the first one is added.
    /// </summary>
    protected void AddAllScenes()
    {
        IEnumerable<(int Id, int SceneId)> rows = [
            .. ConfigHelper.GetConfigs(ResourceDefine.WorldCfg).OfType<WorldConfig>().Select(row => (row.id, row.sceneId)),
            .. ConfigHelper.GetConfigs(ResourceDefine.LevelCfg).OfType<LevelConfig>().Select(row => (row.id, row.sceneId))];
        foreach ((int id, _) in rows.DistinctBy(row => row.SceneId))
            mSceneList.Enqueue(id);
    }

    protected void LogSceneCount() => Log.Info($"It's Have {mSceneList.Count} scenes ");

    /// <param name="logSuffix">A text that is added to the line in the log.</param>
    protected void OpenScene(int scene, string logSuffix)
    {
        LogHelper.Info($"{GetType().Name} ChangeTo {scene} , scene left {mSceneList.Count}{logSuffix}");
        Scene.ChangeScene(scene, Vector3.Zero, type: 0, dungeonId: 0);
        SetState(State.Wait);
    }
}
