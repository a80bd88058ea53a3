using Engine;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>Tests voice messages with a fake service.</summary>
public sealed class VoiceTests : EntityDataTest
{
    private const int PLAYER_ID = 77;
    /// <summary>The request for the key that the service needs for messages, with the timeout in milliseconds.</summary>
    private const string APPLY_KEY = "ApplyMessageKey 60000";

    /// <summary>The numbers with which services report a success. All others, for example 1, are errors.</summary>
    private const int KEY_APPLIED = 7, UPLOADED = 11, DOWNLOADED = 13, CONVERTED = 15, PLAYED = 21, ERROR = 1;

    private readonly FakeVoiceService mService = new();
    private readonly List<string> mEvents;

    public VoiceTests()
    {
        GlobalConstant.IS_NETWORK = true;
        VoiceMgr.GetEngine = () => mService;
        mEvents = RecordEvents(MgrEvent.OnVoiceMessage, MgrEvent.OnMicLevelChange, MgrEvent.OnMusicPause);
        Player.playerId = PLAYER_ID;
    }

    private static string VoiceFolder => Path.Combine(App.PersistentPath, "Voice");

    [Fact]
    public void The_service_starts_when_the_hero_exists()
    {
        Assert.Empty(mService.Requests);

        CreateHero();
        Step();

        // "SetAppInfo" has no app ID and no key, because the test has no table with parameters. Messages can be 90 seconds long.
        // In mode 2, the service also converts them to text.
        Assert.Equal(
            [$"SetAppInfo   {PLAYER_ID}", "SetMaxMessageLength 90000", "EnableLog False", "Init", "SetMode 2", APPLY_KEY],
            mService.Requests);
    }

    [Fact]
    public void Messages_are_possible_when_the_service_has_accepted_the_player()
    {
        const int ERRORS = 4;
        Assert.False(Scene.StartRecord());

        // After each error, the client requests the key again.
        CreateHero();
        for (int i = 0; i < ERRORS; i++)
            mService.Replies.Enqueue(() => mService.ReplyToKeyRequest(ERROR));
        Step(ERRORS + 1);
        Assert.False(Scene.StartRecord());
        Assert.Equal(ERRORS + 1, mService.Requests.Count(request => request == APPLY_KEY));

        AcceptPlayer();
        Assert.True(Scene.StartRecord());
    }

    [Fact]
    public void Messages_are_possible_again_after_a_reconnect()
    {
        StartService();
        Assert.True(Scene.StartRecord());

        Scene.ReconnectClearData();
        Assert.False(Directory.Exists(VoiceFolder));

        Scene.ReconnectInitData();
        Scene.SendEvent(MgrEvent.OnHeroCreate, HERO);
        AcceptPlayer();
        Assert.True(Scene.StartRecord());
    }

    [Fact]
    public void The_client_logs_an_error_and_stops_asking_after_six_failed_requests_for_the_key()
    {
        const int REQUESTS = 6;
        CreateHero();

        for (int i = 0; i < REQUESTS; i++)
            mService.Replies.Enqueue(() => mService.ReplyToKeyRequest(ERROR));
        Step(REQUESTS + 1);

        Assert.Equal(REQUESTS, mService.Requests.Count(request => request == APPLY_KEY));
        Assert.Equal(1, CountErrors("req ApplyMessageKey failure"));
    }

    /// <summary>The fake service gives each message a length of 3.5 seconds.</summary>
    [Theory]
    [InlineData(1, "OnVoiceMessage m1 3.5")]
    [InlineData(2, "OnVoiceMessage m1 3.5 hello")]
    public void Scripts_receive_a_sent_message_with_its_length_and_in_mode_2_with_its_text(int mode, string expectedEvent)
    {
        const int UNKNOWN_MODE = 3;
        StartService();
        Scene.ChangeVoiceMode(mode);
        // This changes nothing.
        Scene.ChangeVoiceMode(UNKNOWN_MODE);

        Assert.True(Scene.StartRecord());
        Assert.False(Scene.StartRecord());
        mService.MicLevel = 4;
        Step(3);
        Assert.True(Scene.StopRecord(isCancelled: false));
        string file = Path.Combine(VoiceFolder, "record_1.data");
        Assert.Contains($"UploadRecordedFile {file}", mService.Requests);

        // The fake service doesn't record anything, so create the file that the client must delete after the upload.
        File.WriteAllText(file, "");
        mService.Replies.Enqueue(() => mService.ReplyToUpload(file, "m1"));
        mService.Replies.Enqueue(() => mService.ReplyToSpeechToText("m1", "hello"));
        Step(2);
        Assert.Equal(["OnMicLevelChange 4", expectedEvent], mEvents);
        Assert.False(File.Exists(file));
    }

    [Fact]
    public void A_cancelled_message_is_not_sent()
    {
        StartService();

        Assert.True(Scene.StartRecord());
        Assert.True(Scene.StopRecord(isCancelled: true));

        Assert.DoesNotContain(mService.Requests, request => request.StartsWith("UploadRecordedFile", StringComparison.Ordinal));
    }

    /// <summary>The IDs come from other players, so they must not become a part of the file's path.</summary>
    [Fact]
    public void The_file_of_a_message_does_not_contain_its_id()
    {
        const string MALICIOUS_ID = "../../x";
        StartService();

        Assert.True(Scene.PlayVoice(MALICIOUS_ID, playNow: false));

        Assert.Equal($"DownloadRecordedFile {MALICIOUS_ID} {GetDownloadedFile(1)}", mService.Requests[^1]);
    }

    [Fact]
    public void Messages_play_one_after_another_and_are_downloaded_only_once()
    {
        StartService();
        PlayAndDownload("a", GetDownloadedFile(1));
        Assert.Equal($"PlayRecordedFile {GetDownloadedFile(1)}", mService.Requests[^1]);

        // The second message waits for the end of the first one.
        Assert.False(Scene.PlayVoice("b", playNow: false));
        SendReply(() => mService.ReportEndOfPlaying(GetDownloadedFile(1)));
        Assert.Equal($"DownloadRecordedFile b {GetDownloadedFile(2)}", mService.Requests[^1]);
        SendReply(() => mService.ReplyToDownload(GetDownloadedFile(2), "b"));

        // Now the file is there, so the message can replace the current one at once.
        Assert.True(Scene.PlayVoice("b", playNow: true));
        Assert.Equal(["StopPlaying", $"PlayRecordedFile {GetDownloadedFile(2)}"], mService.Requests[^2..]);
    }

    [Fact]
    public void The_music_pauses_until_the_end_of_a_message_even_if_the_service_does_not_report_the_end()
    {
        StartService();

        PlayAndDownload("a", GetDownloadedFile(1));
        Assert.Equal("OnMusicPause 1", mEvents[^1]);

        // The message ends after its length of 3.5 seconds and two more seconds, rounded to 6 seconds.
        Step(1, 5.9f);
        Assert.Equal("OnMusicPause 1", mEvents[^1]);
        Step(2, 0.1f);
        Assert.Equal("OnMusicPause 0", mEvents[^1]);
    }

    /// <summary>Returns the file of a downloaded message.</summary>
    /// <param name="number">The number of the download, from 1.</param>
    private static string GetDownloadedFile(int number) => Path.Combine(VoiceFolder, $"download_{number}.data");

    /// <summary>Requests a message, and lets the service deliver its file.</summary>
    private void PlayAndDownload(string messageId, string file)
    {
        Assert.True(Scene.PlayVoice(messageId, playNow: false));
        SendReply(() => mService.ReplyToDownload(file, messageId));
    }

    [Fact]
    public void Messages_that_are_downloaded_at_the_same_time_play_one_after_another()
    {
        StartService();
        string[] files = [.. Enumerable.Range(1, 4).Select(GetDownloadedFile)];
        Assert.True(Scene.PlayVoice("a", playNow: false));
        Assert.True(Scene.PlayVoice("b", playNow: false));

        SendReply(() => mService.ReplyToDownload(files[0], "a"));
        SendReply(() => mService.ReplyToDownload(files[1], "b"));
        Assert.Equal($"PlayRecordedFile {files[0]}", mService.Requests[^1]);
        SendReply(() => mService.ReportEndOfPlaying(files[0]));
        Assert.Equal($"PlayRecordedFile {files[1]}", mService.Requests[^1]);

        // The player wants to hear the third message at once. It replaces the fourth one, which is downloaded first.
        Assert.True(Scene.PlayVoice("c", playNow: true));
        Assert.True(Scene.PlayVoice("d", playNow: false));
        SendReply(() => mService.ReplyToDownload(files[3], "d"));
        Assert.Equal($"PlayRecordedFile {files[3]}", mService.Requests[^1]);
        SendReply(() => mService.ReplyToDownload(files[2], "c"));
        Assert.Equal(["StopPlaying", $"PlayRecordedFile {files[2]}"], mService.Requests[^2..]);
    }

    [Fact]
    public void Stopping_a_message_also_removes_the_waiting_ones()
    {
        StartService();
        string file = GetDownloadedFile(1);
        PlayAndDownload("playing", file);
        Assert.False(Scene.PlayVoice("waiting", playNow: false));

        Scene.StopVoice();
        SendReply(() => mService.ReportEndOfPlaying(file));

        Assert.DoesNotContain(mService.Requests, request => request.StartsWith("DownloadRecordedFile waiting", StringComparison.Ordinal));
    }

    /// <summary>Creates the hero, which starts the service, and lets the service accept the player.</summary>
    private void StartService()
    {
        CreateHero();
        AcceptPlayer();
    }

    /// <summary>Lets the service confirm its key. Before that, the player can neither send nor hear messages.</summary>
    private void AcceptPlayer() => SendReply(() => mService.ReplyToKeyRequest(KEY_APPLIED));

    /// <summary>Lets the service send a reply in the next frame.</summary>
    private void SendReply(Action reply)
    {
        mService.Replies.Enqueue(reply);
        Step();
    }

    /// <summary>
    /// Records all requests, and sends the replies that the test has prepared. Each message is 3.5 seconds long.
    /// </summary>
    private sealed class FakeVoiceService : IVoiceService
    {
        public event Action<VoiceCode>? MessageKeyApplied;
        public event Action<VoiceCode, string, string>? UploadDone, DownloadDone, SpeechToTextDone;
        public event Action<VoiceCode, string>? PlayDone;

        /// <summary>The names of the called methods with their arguments.</summary>
        public List<string> Requests { get; } = [];
        /// <summary>The replies to send. Each call of <see cref="Poll"/> sends one.</summary>
        public Queue<Action> Replies { get; } = [];
        public int MicLevel { get; set; }

        public void ReplyToKeyRequest(int code) => MessageKeyApplied?.Invoke((VoiceCode)code);
        public void ReplyToUpload(string file, string id) => UploadDone?.Invoke((VoiceCode)UPLOADED, file, id);
        public void ReplyToDownload(string file, string id) => DownloadDone?.Invoke((VoiceCode)DOWNLOADED, file, id);

        public void ReplyToSpeechToText(string id, string text) =>
            SpeechToTextDone?.Invoke((VoiceCode)CONVERTED, id, text);

        public void ReportEndOfPlaying(string file) => PlayDone?.Invoke((VoiceCode)PLAYED, file);

        public void SetAppInfo(string appId, string appKey, string openId) =>
            Requests.Add($"SetAppInfo {appId} {appKey} {openId}");

        public void SetMaxMessageLength(int milliseconds) => Requests.Add($"SetMaxMessageLength {milliseconds}");
        public void EnableLog(bool isEnabled) => Requests.Add($"EnableLog {isEnabled}");
        public void Init() => Requests.Add("Init");
        public void SetMode(int mode) => Requests.Add($"SetMode {mode}");
        public void ApplyMessageKey(int timeOut) => Requests.Add($"ApplyMessageKey {timeOut}");

        public void Poll()
        {
            if (Replies.TryDequeue(out Action? reply))
                reply();
        }

        public void StartRecording(string file) => Requests.Add($"StartRecording {file}");
        public int StopRecording() => 0;
        public void UploadRecordedFile(string file, int timeOut) => Requests.Add($"UploadRecordedFile {file}");

        public int DownloadRecordedFile(string messageId, string file, int timeOut)
        {
            Requests.Add($"DownloadRecordedFile {messageId} {file}");
            return 0;
        }

        public void PlayRecordedFile(string file) => Requests.Add($"PlayRecordedFile {file}");
        public void StopPlaying() => Requests.Add("StopPlaying");
        public void SpeechToText(string messageId, int language, int timeOut) => Requests.Add($"SpeechToText {messageId}");
        public int GetMicLevel() => MicLevel;
        public (int Bytes, float Seconds) GetFileParam(string file) => (0, 3.5f);
        public void Pause() => Requests.Add("Pause");
        public void Resume() => Requests.Add("Resume");
    }
}
