using Engine;
using Kestrun.Game;
using Kestrun.Node;
using Kestrun.Test;

namespace Kestrun.Tests.Diagnostics;

/// <summary>
/// Tests the cases that open many scenes one after the other. No scene is really loaded: the test itself reports each
/// arrival.
/// </summary>
public sealed class TourTests : EntityDataTest
{
    private const int FRAMES_PER_SECOND = 30;

    private readonly List<string> mSceneChanges = [];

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
        // In single-player mode, no server has to allow a change of scene.
        GlobalConstant.IS_NETWORK = false;
        Log.Received += line =>
        {
            if (line.Text.Contains(" ChangeTo ", StringComparison.Ordinal))
                mSceneChanges.Add(line.Text);
        };
    }

    [Fact]
    public void The_case_alternates_between_two_scenes_and_stays_in_each_for_the_same_time()
    {
        const int SECONDS = 3, FIRST_SCENE = 1001, SECOND_SCENE = 1002;
        var tour = new TestSwitchScene();
        tour.Enter([$"{SECONDS}", $"{FIRST_SCENE}", $"{SECOND_SCENE}"]);
        // In its first two frames, the case only finds the hero and prepares itself.
        RunFrames(tour, 2);

        for (int change = 0; change < 5; change++)
        {
            // The time doesn't count while another change is running.
            GlobalContext.flowManager.isRunning = true;
            RunFrames(tour, 200);
            GlobalContext.flowManager.isRunning = false;

            // The scene changes in the second frame after this time.
            RunFrames(tour, SECONDS * FRAMES_PER_SECOND + 1);
            Assert.Equal(change, mSceneChanges.Count);
            RunFrames(tour, 1);
            int expectedScene = change % 2 == 0 ? FIRST_SCENE : SECOND_SCENE;
            // The case never ends, so the number of remaining scenes is always that of both scenes.
            Assert.EndsWith($"ChangeTo {expectedScene} , scene left 2", mSceneChanges[^1]);
            ReportArrival(tour);
        }

        Assert.False(tour.CanQuit());
    }

    [Fact]
    public void Each_scene_is_opened_once_even_if_several_table_rows_open_it()
    {
        const int MAX_FRAMES = 20;
        var tour = new TestSwitchScene();
        tour.Enter(["0", "0", "0"]);

        for (int i = 0; i < MAX_FRAMES && !tour.CanQuit(); i++)
        {
            RunFrames(tour, 1);
            if (GlobalContext.flowManager.isRunning)
                ReportArrival(tour);
        }

        // The row 1002 opens the same scene as the row 1001.
        Assert.Equal(
            ["TestSwitchScene ChangeTo 1001 , scene left 1", "TestSwitchScene ChangeTo 1003 , scene left 0"],
            mSceneChanges);
    }

    [Fact]
    public void A_missing_parameter_is_an_error() =>
        Assert.Throws<FormatException>(() => new TestSwitchScene().Enter(["3", "1001"]));

    private static void ReportArrival(TourCase tour)
    {
        GlobalContext.flowManager.isRunning = false;
        tour.AfterChangeScene();
    }

    private void RunFrames(BaseCase testCase, int frames)
    {
        for (int i = 0; i < frames; i++)
            testCase.Update();
        // The log reports its lines in the next frame.
        Step(0);
    }
}
