using Engine;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>How the game reduces its graphics when it is too slow, and what the quality settings change.</summary>
public sealed class PerformTests : SceneTest
{
    /// <summary>The length of a frame that is too long: the tests demand 20 frames per second.</summary>
    private const float SLOW_FRAME = 0.1f;
    /// <summary>The message that tells the player about a reduction.</summary>
    private const string MESSAGE = "message -99";

    // The highest level of detail that shaders may use with the lowest and with the highest quality.
    private const int LOW_DETAIL = 100;
    private const int HIGH_DETAIL = 500;

    private readonly SceneManager mScene;
    private readonly List<string> mEvents = [];

    public PerformTests()
    {
        mScene = CreateScene();
        GlobalContext.sceneManager = mScene;
        Performance.SetSetting(Setting.QUALITY_TYPE, PerformManager.HIGH);
        Performance.DoChangeAfter();
        PerformManager.LOW_FPS = 20;
        PerformManager.LOW_INTERVAL = 0;
        Performance.DoLoad();

        Listeners<KxEventType> events = EventDispatcher.CreateListeners();
        events.Listen(KxEventType.OnQualityyChange, (long quality) => mEvents.Add($"quality {quality}"));
        events.Listen(KxEventType.OnTitleHideStateChange, (long _) => mEvents.Add("no names"));
        events.Listen(KxEventType.OnErrorCode, (long code) => mEvents.Add($"message {code}"));
        Listeners<MgrEvent> sceneEvents = mScene.CreateListeners();
        sceneEvents.Listen(MgrEvent.OnMaxPlayerChange, (long count) => mEvents.Add($"players {count}"));
        sceneEvents.Listen(MgrEvent.OnEffectChange, (long _) => mEvents.Add("no effects"));
        sceneEvents.Listen(MgrEvent.OnShowPetChange, (long _) => mEvents.Add("no pets"));
    }

    private static PerformManager Performance => GlobalContext.performManager;

    [Fact]
    public void Slow_frames_reduce_the_graphics_step_by_step()
    {
        // Only every second slow frame counts. The first step comes with the sixth of them, and each further step needs one more.
        // A step lowers the quality and the number of players. If that number is low enough, their effects
        // and pets are hidden, too.
        Step(10, SLOW_FRAME);
        Assert.Empty(mEvents);
        Step(2, SLOW_FRAME);
        Assert.Equal([$"quality {PerformManager.MID}", "players 10", "no effects", "no pets", MESSAGE], mEvents);
        Assert.Equal(PerformManager.MID, Performance.GetQuality());
        Assert.False(Performance.CanShowPlayerEffect());

        // The next step reaches the lowest quality and number of players. After that, only the names can still be hidden.
        mEvents.Clear();
        Step(100, SLOW_FRAME);
        Assert.Equal([$"quality {PerformManager.LOW}", "players 5", MESSAGE, "no names", MESSAGE], mEvents);
        Assert.Equal(LOW_DETAIL, Graphics.DetailLevel);
        Assert.True(Graphics.Fineness < 1);
    }

    [Fact]
    public void A_reduction_lasts_until_the_player_chooses_a_higher_quality_or_the_scene_changes()
    {
        // After 112 slow frames, everything is reduced.
        Step(112, SLOW_FRAME);
        Assert.Equal(PerformManager.LOW, Performance.GetQuality());
        Assert.True(Graphics.Fineness < 1);

        Performance.UpdateSetting((int)PerformManager.SettingType.Quality, PerformManager.MID);
        Assert.Equal(1, Graphics.Fineness);

        // The next scene begins with the quality in the settings.
        Performance.DoChangeAfter();
        Assert.Equal(PerformManager.HIGH, Performance.GetQuality());
        Assert.Equal(HIGH_DETAIL, Graphics.DetailLevel);
        Assert.Equal(1, Graphics.Fineness);
        mEvents.Clear();
        Step(100);
        Assert.Empty(mEvents);
    }

    [Fact]
    public void A_low_number_of_players_in_the_settings_is_not_changed()
    {
        // Slow frames never reduce the number of players below 5, and the player has chosen an even lower one.
        Performance.UpdateSetting((int)PerformManager.SettingType.PlayerCount, 3);
        Performance.SetQuality(PerformManager.LOW);
        mEvents.Clear();

        Step(100, SLOW_FRAME);

        // The first step hides the effects and pets of other players, and the second one the names. Each ends with a message.
        // There is no event about the number of players.
        Assert.Equal(["no effects", "no pets", MESSAGE, "no names", MESSAGE], mEvents);
    }

    [Fact]
    public void Parts_of_the_scene_are_shown_only_with_a_higher_quality()
    {
        const int INVALID_QUALITY = 7;
        Transform map = new SceneObject("map").Transform;
        SceneObject mid = AddPart("mid"), high = AddPart("high");
        // At the beginning of a scene, the manager finds these parts by their names.
        Performance.DoChangeAfter();

        Performance.SetQuality(PerformManager.MID);
        Assert.True(mid.ActiveSelf);
        Assert.False(high.ActiveSelf);

        // An invalid quality counts as the lowest one.
        Performance.SetQuality(INVALID_QUALITY);
        Assert.False(mid.ActiveSelf);
        Assert.Equal([$"quality {PerformManager.MID}", $"quality {PerformManager.LOW}"], mEvents);

        // The settings contain the high quality, which shows hidden parts again.
        Performance.DoChangeAfter();
        Assert.True(high.ActiveSelf);

        SceneObject AddPart(string name)
        {
            var part = new SceneObject(name);
            part.Transform.SetParent(map);
            return part;
        }
    }

    [Fact]
    public void The_frame_rate_and_other_numbers_are_sent_in_every_eleventh_frame()
    {
        GlobalContext.verMgr = VersionMgr.Instance;
        string text = "";
        EventDispatcher.CreateListeners().Listen(KxEventType.OnFpsUpdate, args => text = (string)args[0]!);
        Performance.UpdateSetting((int)PerformManager.SettingType.IsShowFps, 1);

        Step(10, 0.1f);
        Assert.Empty(text);

        Step(1, 0.1f);
        // A frame takes 0.1 seconds. The scene has no effects and no entities, and nothing is kept for later use.
        Assert.StartsWith("fps:10 effect:0 value:", text);
        Assert.Contains("\nentity:0/0/0/0/0,M:0,c:0\n", text);
    }
}
