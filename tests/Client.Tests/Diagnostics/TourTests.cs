using Engine;
using Kestrun.Game;
using Kestrun.Node;
using Kestrun.Test;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Cases that lead from scene to scene. The test arrives for them.</summary>
public sealed class TourTests : EntityDataTest
{
    private readonly List<string> mVisited = [];

    public TourTests()
    {
        GlobalContext.sceneManager = Scene;
        GlobalContext.flowManager = FlowManager.Instance;
        GlobalContext.appMgr = AppMgr.Instance;
        GlobalContext.verMgr = VersionMgr.Instance;
        GlobalContext.langManager = LangManager.Instance;
        GlobalContext.chainNodeMgr = ChainNodeManager.Instance;
        GlobalContext.chainNodeMgr.SetFactory(NodeDefine.StartChangeSceneFlow, () => new TNode(NodeDefine.StartChangeSceneFlow));
        GlobalContext.currContextType = GlobalContext.ContextType.Game;
        CreateHero();
        // Alone he is taken at his word.
        GlobalConstant.IS_NETWORK = false;
        Log.Received += line =>
        {
            if (line.Text.Contains(" ChangeTo ", StringComparison.Ordinal))
                mVisited.Add(line.Text);
        };
    }

    [Fact]
    public void To_and_fro_it_goes_on_for_ever_and_each_time_after_the_same_wait()
    {
        var tour = new TestSwitchScene();
        tour.Enter(["3", "1001", "1002"]);
        Run(tour, 2);
        for (int i = 0; i < 5; i++)
        {
            // A change that takes long costs no scene.
            GlobalContext.flowManager.isRunning = true;
            Run(tour, 200);
            GlobalContext.flowManager.isRunning = false;
            Run(tour, 91);
            Assert.Equal(i, mVisited.Count);
            Run(tour, 1);
            Assert.EndsWith($"ChangeTo {1001 + i % 2} , scene left 2", mVisited[^1]);
            Arrive(tour);
        }
        Assert.False(tour.CanQuit());
    }

    [Fact]
    public void Every_place_is_visited_once_however_many_rows_open_it()
    {
        var tour = new TestSwitchScene();
        tour.Enter(["0", "0", "0"]);
        for (int i = 0; i < 20 && !tour.CanQuit(); i++)
        {
            Run(tour, 1);
            if (GlobalContext.flowManager.isRunning)
                Arrive(tour);
        }
        Assert.Equal(["TestSwitchScene ChangeTo 1001 , scene left 1", "TestSwitchScene ChangeTo 1003 , scene left 0"], mVisited);
        Assert.Throws<FormatException>(() => new TestSwitchScene().Enter(["3", "1001"]));
    }

    private static void Arrive(TourCase tour)
    {
        GlobalContext.flowManager.isRunning = false;
        tour.AfterChangeScene();
    }

    private void Run(BaseCase one, int frames)
    {
        for (int i = 0; i < frames; i++)
            one.Update();
        Step(0);
    }
}
