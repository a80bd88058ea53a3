using Engine;
using Kestrun.Game;

namespace Kestrun.Tests;

public sealed class PerformTests : SceneTest
{
    private readonly SceneManager mScene;
    private readonly List<string> mHeard = [];

    public PerformTests()
    {
        GlobalContext.sceneManager = mScene = NewScene();
        Governor.SetSetting(Setting.QUALITY_TYPE, PerformManager.HIGH);
        Governor.DoChangeAfter();
        (PerformManager.LOW_FPS, PerformManager.LOW_INTERVAL) = (20, 0);
        Governor.DoLoad();

        Listeners<KxEventType> events = EventDispatcher.CreateListeners();
        events.Listen(KxEventType.OnQualityyChange, (long quality) => mHeard.Add($"quality {quality}"));
        events.Listen(KxEventType.OnTitleHideStateChange, (long _) => mHeard.Add("no names"));
        events.Listen(KxEventType.OnErrorCode, (long code) => mHeard.Add($"code {code}"));
        Listeners<MgrEvent> sceneEvents = mScene.CreateListeners();
        sceneEvents.Listen(MgrEvent.OnMaxPlayerChange, (long count) => mHeard.Add($"players {count}"));
        sceneEvents.Listen(MgrEvent.OnEffectChange, (long _) => mHeard.Add("no effects"));
        sceneEvents.Listen(MgrEvent.OnShowPetChange, (long _) => mHeard.Add("no pets"));
    }

    private static PerformManager Governor => GlobalContext.performManager;

    [Fact]
    public void Slow_frames_make_the_picture_simpler_step_by_step_until_the_next_scene()
    {
        // Each slow frame is followed by one that doesn't count. The first step takes six, each further one more.
        Step(10, 0.1f);
        Assert.Empty(mHeard);
        Step(2, 0.1f);
        Assert.Equal(["quality 1", "players 10", "no effects", "no pets", "code -99"], mHeard);
        Assert.True(Governor.GetQuality() == PerformManager.MID && !Governor.CanShowPlayerEffect());

        mHeard.Clear();
        Step(100, 0.1f);
        Assert.Equal(["quality 0", "players 5", "code -99", "no names", "code -99"], mHeard);
        Assert.Equal((100, true), (Graphics.DetailLevel, Graphics.Fineness < 1));
        // The player may want to see more all the same.
        Governor.UpdateSetting((int)PerformManager.SettingType.Quality, PerformManager.MID);
        Assert.Equal(1, Graphics.Fineness);

        Governor.DoChangeAfter();
        Assert.Equal((PerformManager.HIGH, 500, 1), (Governor.GetQuality(), Graphics.DetailLevel, Graphics.Fineness));
        mHeard.Clear();
        Step(100);
        Assert.Empty(mHeard);
    }

    [Fact]
    public void Who_wants_to_see_few_players_keeps_them_without_their_effects_and_pets()
    {
        Governor.UpdateSetting((int)PerformManager.SettingType.PlayerCount, 3);
        Governor.SetQuality(PerformManager.LOW);
        mHeard.Clear();
        Step(100, 0.1f);
        Assert.Equal(["no effects", "no pets", "code -99", "no names", "code -99"], mHeard);
    }

    [Fact]
    public void Quality_shows_its_part_of_the_scene()
    {
        Transform map = new SceneObject("map").Transform;
        SceneObject mid = Add("mid"), high = Add("high");
        Governor.DoChangeAfter();
        Governor.SetQuality(PerformManager.MID);
        Assert.True(mid.ActiveSelf && !high.ActiveSelf);
        Governor.SetQuality(7);
        Assert.False(mid.ActiveSelf);
        Assert.Equal(["quality 1", "quality 0"], mHeard);
        // The hidden part is found again.
        Governor.DoChangeAfter();
        Assert.True(high.ActiveSelf);

        SceneObject Add(string name)
        {
            var part = new SceneObject(name);
            part.Transform.SetParent(map);
            return part;
        }
    }

    [Fact]
    public void The_figures_are_told_now_and_then()
    {
        GlobalContext.verMgr = VersionMgr.Instance;
        string text = "";
        EventDispatcher.CreateListeners().Listen(KxEventType.OnFpsUpdate, args => text = (string)args[0]!);
        Governor.UpdateSetting((int)PerformManager.SettingType.IsShowFps, 1);
        Step(10, 0.1f);
        Assert.Empty(text);
        Step(1, 0.1f);
        Assert.StartsWith("fps:10 effect:0 value:", text);
        Assert.Contains("\nentity:0/0/0/0/0,M:0,c:0\n", text);
    }
}
