using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Test;

/// <summary>The base of cases that lead through many scenes, so that one can watch how each loads and draws.</summary>
public abstract class TourCase : BaseCase
{
    protected enum State { Init, ChangeScene, CreateEntity, Wait }

    protected readonly Queue<int> mSceneList = new();
    protected State mCurState;
    protected int waitCount;

    private HeroData? mHeroData;

    protected static SceneManager Scene => GlobalContext.sceneManager;

    protected TourCase() => destoryChangeScene = false;

    /// <summary>One step, unless there is no hero yet, or he is on his way: he would be refused another scene.</summary>
    public sealed override void Update()
    {
        if (mHeroData is null)
            mHeroData = Scene.GetHeroData();
        else if (!GlobalContext.flowManager.isRunning)
            Advance();
    }

    public override void AfterChangeScene() => TurnTo(State.Wait);

    protected abstract void Advance();

    protected void TurnTo(State state)
    {
        mCurState = state;
        waitCount = 0;
    }

    /// <summary>Every place of the game once, however many rows open it.</summary>
    protected void AddAllScenes()
    {
        IEnumerable<(int Id, int Place)> rows = [
            .. ConfigHelper.GetConfigs(ResourceDefine.WorldCfg).OfType<WorldConfig>().Select(row => (row.id, row.sceneId)),
            .. ConfigHelper.GetConfigs(ResourceDefine.LevelCfg).OfType<LevelConfig>().Select(row => (row.id, row.sceneId))];
        foreach ((int id, _) in rows.DistinctBy(row => row.Place))
            mSceneList.Enqueue(id);
    }

    protected void TellCount() => Log.Plain($"It's Have {mSceneList.Count} scenes ");

    protected void GoTo(int scene, string left)
    {
        LogHelper.Info($"{GetType().Name} ChangeTo {scene} , scene left {mSceneList.Count}{left}");
        Scene.ChangeScene(scene, Vector3.Zero, 0, 0);
        TurnTo(State.Wait);
    }
}
