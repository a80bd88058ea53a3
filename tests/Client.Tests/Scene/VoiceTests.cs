using Engine;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>Messages that are spoken, by a service that notes what it is asked for and answers when the test says so.</summary>
public sealed class VoiceTests : EntityDataTest
{
    private readonly Service mService = new();
    private readonly List<string> mHeard;

    public VoiceTests()
    {
        GlobalConstant.IS_NETWORK = true;
        VoiceMgr.GetEngine = () => mService;
        mHeard = RecordEvents(MgrEvent.OnVoiceMessage, MgrEvent.OnMicLevelChange, MgrEvent.OnMusicPause);
        Player.playerId = 77;
    }

    private static string VoiceFolder => Path.Combine(App.PersistentPath, "Voice");

    private void Open()
    {
        CreateHero();
        mService.Answers.Enqueue(() => mService.ApplyKey(7));
        Step();
    }

    [Fact]
    public void It_opens_when_the_service_lets_the_hero_in_and_again_after_a_reconnect()
    {
        Assert.False(Scene.StartRecord());
        CreateHero();
        for (int i = 0; i < 4; i++)
            mService.Answers.Enqueue(() => mService.ApplyKey(1));
        Step(5);
        Assert.False(Scene.StartRecord());
        mService.Answers.Enqueue(() => mService.ApplyKey(7));
        Step();
        Assert.Equal(5, mService.Asked.Count(what => what == "key 60000"));
        Assert.Equal(["app   77", "longest 90000", "log False", "init", "mode 2", "key 60000"], mService.Asked[..6]);
        Assert.True(Scene.StartRecord());

        Scene.ReconnectClearData();
        Assert.False(Directory.Exists(VoiceFolder));
        Scene.ReconnectInitData();
        Scene.SendEvent(MgrEvent.OnHeroCreate, HERO);
        mService.Answers.Enqueue(() => mService.ApplyKey(7));
        Step();
        Assert.True(Scene.StartRecord());
    }

    [Fact]
    public void Who_is_never_let_in_hears_so_once()
    {
        CreateHero();
        for (int i = 0; i < 6; i++)
            mService.Answers.Enqueue(() => mService.ApplyKey(1));
        Step(7);
        Assert.Equal((6, 1), (mService.Asked.Count(what => what == "key 60000"), CountErrors("req ApplyMessageKey failure")));
    }

    [Theory]
    [InlineData(1, "OnVoiceMessage m1 3.5")]
    [InlineData(2, "OnVoiceMessage m1 3.5 hello")]
    public void What_the_hero_says_goes_to_the_scripts_when_it_is_on_its_way(int mode, string expected)
    {
        Open();
        Scene.ChangeVoiceMode(mode);
        Scene.ChangeVoiceMode(3);
        Assert.True(Scene.StartRecord());
        Assert.False(Scene.StartRecord());
        mService.Level = 4;
        Step(3);
        Assert.True(Scene.StopRecord(false));
        string file = Path.Combine(VoiceFolder, "record_1.data");
        Assert.Contains($"upload {file}", mService.Asked);
        File.WriteAllText(file, "");
        mService.Answers.Enqueue(() => mService.Upload(11, file, "m1"));
        mService.Answers.Enqueue(() => mService.Text(15, "m1", "hello"));
        Step(2);
        Assert.Equal(["OnMicLevelChange 4", expected], mHeard);
        Assert.False(File.Exists(file));

        // One that nobody is to hear.
        Scene.StartRecord();
        Scene.StopRecord(true);
        Assert.DoesNotContain(mService.Asked, what => what.StartsWith("upload", StringComparison.Ordinal) && what.Contains("record_2"));
    }

    [Fact]
    public void Messages_play_one_after_another_and_the_music_rests()
    {
        const string EVIL = "../../x";
        Open();
        Assert.True(Scene.PlayVoice(EVIL, false));
        string first = Path.Combine(VoiceFolder, "download_1.data");
        Assert.Equal($"download {EVIL} {first}", mService.Asked[^1]);
        mService.Answers.Enqueue(() => mService.Download(13, first, EVIL));
        Step();
        Assert.Equal(("OnMusicPause 1", $"play {first}"), (mHeard[^1], mService.Asked[^1]));

        Assert.False(Scene.PlayVoice("b", false));
        mService.Answers.Enqueue(() => mService.Played(21, first));
        Step();
        string second = Path.Combine(VoiceFolder, "download_2.data");
        Assert.Equal($"download b {second}", mService.Asked[^1]);
        mService.Answers.Enqueue(() => mService.Download(13, second, "b"));
        Step();

        // One that is here already needs no way, and takes the other's place.
        Assert.True(Scene.PlayVoice("b", true));
        Assert.Equal(["stop", $"play {second}"], mService.Asked[^2..]);
        // The service never says that it is over.
        Step(1, 5.9f);
        Assert.Equal("OnMusicPause 1", mHeard[^1]);
        Step(2, 0.1f);
        Assert.Equal("OnMusicPause 0", mHeard[^1]);

        Scene.PlayVoice("b", false);
        Scene.PlayVoice("c", false);
        Scene.StopVoice();
        mService.Answers.Enqueue(() => mService.Played(21, second));
        Step();
        Assert.DoesNotContain(mService.Asked, what => what.StartsWith("download c", StringComparison.Ordinal));
    }

    /// <summary>Each message takes 3.5 seconds.</summary>
    private sealed class Service : IVoiceService
    {
        public event Action<VoiceCode>? MessageKeyApplied;
        public event Action<VoiceCode, string, string>? UploadDone, DownloadDone, SpeechToTextDone;
        public event Action<VoiceCode, string>? PlayDone;

        public List<string> Asked { get; } = [];
        /// <summary>One for each poll.</summary>
        public Queue<Action> Answers { get; } = [];
        public int Level { get; set; }

        public void ApplyKey(int code) => MessageKeyApplied?.Invoke((VoiceCode)code);
        public void Upload(int code, string file, string id) => UploadDone?.Invoke((VoiceCode)code, file, id);
        public void Download(int code, string file, string id) => DownloadDone?.Invoke((VoiceCode)code, file, id);
        public void Text(int code, string id, string text) => SpeechToTextDone?.Invoke((VoiceCode)code, id, text);
        public void Played(int code, string file) => PlayDone?.Invoke((VoiceCode)code, file);

        public void SetAppInfo(string appId, string appKey, string openId) => Asked.Add($"app {appId} {appKey} {openId}");
        public void SetMaxMessageLength(int milliseconds) => Asked.Add($"longest {milliseconds}");
        public void EnableLog(bool isEnabled) => Asked.Add($"log {isEnabled}");
        public void Init() => Asked.Add("init");
        public void SetMode(int mode) => Asked.Add($"mode {mode}");
        public void ApplyMessageKey(int timeOut) => Asked.Add($"key {timeOut}");

        public void Poll()
        {
            if (Answers.TryDequeue(out Action? answer))
                answer();
        }

        public void StartRecording(string file) => Asked.Add($"record {file}");
        public int StopRecording() => 0;
        public void UploadRecordedFile(string file, int timeOut) => Asked.Add($"upload {file}");

        public int DownloadRecordedFile(string messageId, string file, int timeOut)
        {
            Asked.Add($"download {messageId} {file}");
            return 0;
        }

        public void PlayRecordedFile(string file) => Asked.Add($"play {file}");
        public void StopPlaying() => Asked.Add("stop");
        public void SpeechToText(string messageId, int language, int timeOut) => Asked.Add($"text {messageId}");
        public int GetMicLevel() => Level;
        public (int Bytes, float Seconds) GetFileParam(string file) => (0, 3.5f);
        public void Pause() => Asked.Add("pause");
        public void Resume() => Asked.Add("resume");
    }
}
