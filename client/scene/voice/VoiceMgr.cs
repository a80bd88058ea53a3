using System.Globalization;
using Engine;

namespace Kestrun.Game;

/// <summary>
/// Lets players send voice messages to each other. This is possible when the hero exists and the voice service has
/// accepted the player. Without a service it is never possible.
/// </summary>
public sealed partial class VoiceMgr : BaseMgr
{
    /// <summary>Milliseconds after which sending or receiving a message fails.</summary>
    public const int REQ_DATA_TIMEOUT = 60000;
    /// <summary>The maximum length of a message in milliseconds.</summary>
    public const int MAX_DATA_LENGTH = 90000;
    /// <summary>How often a failed request for a key is repeated.</summary>
    public const int MAX_TRY_APPLY = 5;
    /// <summary>Milliseconds after which the request for a key fails.</summary>
    public const int REQ_AUTH_TIMEOUT = 60000;
    /// <summary>
    /// Seconds that are added to a message's length. If the service hasn't reported the end by then, the message is
    /// stopped.
    /// </summary>
    public const int PLAY_DELAY_TIME = 2;

    private readonly string APP_ID = GetParameter("voiceAppId");
    private readonly string APP_KEY = GetParameter("voiceAppKey");
    /// <summary>The number of recorded files to keep, and the number of received files to keep.</summary>
    private readonly int CACHE_COUNT = ConfigHelper.GetParamConfig()?.GetInt("voiceFildCount", -1) ?? -1;

    private readonly SceneManager mScene;
    private IVoiceService? mVoiceEngine;
    private string mVoicePath = "";
    private int mTryApplyCount;
    private bool mIsLoaded;
    private bool mIsGetAuthKey;

    public VoiceMgr(SceneManager scene) : base(scene, nameof(VoiceMgr)) => mScene = scene;

    /// <summary>
    /// Creates the voice service of this build. If it is null or returns null, the build has no voice service.
    /// </summary>
    public static Func<IVoiceService?>? GetEngine { get; set; }

    /// <summary>True if the player can send and hear messages.</summary>
    public bool IsOpen() => mVoiceEngine is not null && mIsGetAuthKey;

    public override void OnInit()
    {
        sceneEvents.Listen(MgrEvent.OnHeroCreate, OnHeroCreate);
        events.Listen(KxEventType.OnPause, (object?[] _) => OnApplicationPause(true));
        events.Listen(KxEventType.OnResume, (object?[] _) => OnApplicationPause(false));
    }

    /// <summary>Ends the voice service. After a lost connection, the service has to accept the player again.</summary>
    public override void OnUninit()
    {
        if (mVoiceEngine is { } service)
        {
            SetEventHandlers(service, isListening: false);
            if (IsPlaying)
                StopVoice();
            if (mIsRecording)
                service.StopRecording();
            mVoiceEngine = null;
        }
        mIsLoaded = false;
        mIsGetAuthKey = false;
        mIsRecording = false;
        mTryApplyCount = 0;
        mRecords.Clear();
        mRecordLengths.Clear();
        mDownloads.Clear();
        mPlayCaches.Clear();
        mUrgentDownloads.Clear();
        DeleteFolder();
    }

    public override void OnLoop()
    {
        if (mVoiceEngine is not { } service)
            return;
        ReportMicLevelChange(service);
        service.Poll();
        if (IsPlaying && Time.RealNow >= mPlayingEndTime)
            StopPlaying(hasServiceFinished: false);
        DeleteOldFiles();
    }

    /// <summary>Pauses the voice service, and with it the microphone, while the app is in the background.</summary>
    public void OnApplicationPause(bool isPaused)
    {
        if (isPaused)
            mVoiceEngine?.Pause();
        else
            mVoiceEngine?.Resume();
    }

    private void OnHeroCreate(long heroId)
    {
        if (mIsLoaded)
            return;
        mIsLoaded = true;
        IVoiceService? service = App.Platform == AppPlatform.MacOS ? null : GetEngine?.Invoke();
        if (service is null)
        {
            LogHelper.Info("This build has no service for voice messages.");
            return;
        }

        mVoiceEngine = service;
        long playerId = mScene.GetHeroData()?.coreData.configID ?? 0;
        service.SetAppInfo(APP_ID, APP_KEY, playerId.ToString(CultureInfo.InvariantCulture));
        service.SetMaxMessageLength(MAX_DATA_LENGTH);
        service.EnableLog(isEnabled: false);
        service.Init();
        service.SetMode(WITH_TEXT);
        SetEventHandlers(service, isListening: true);
        service.ApplyMessageKey(REQ_AUTH_TIMEOUT);

        mVoicePath = App.Platform == AppPlatform.Windows
            ? CommonHelper.PathCombine(App.DataPath, "..", "Voice")
            : CommonHelper.PathCombine(App.PersistentPath, "Voice");
        DeleteFolder();
        Directory.CreateDirectory(mVoicePath);
    }

    private void OnMessageKeyApplied(VoiceCode code)
    {
        if (code == VoiceCode.MessageKeyApplied)
            mIsGetAuthKey = true;
        else
            RetryApplyMessageKey();
    }

    private void RetryApplyMessageKey()
    {
        mTryApplyCount++;
        if (mTryApplyCount > MAX_TRY_APPLY)
            LogHelper.Error("req ApplyMessageKey failure");
        else if (!mIsGetAuthKey)
            mVoiceEngine?.ApplyMessageKey(REQ_AUTH_TIMEOUT);
    }

    private void SetEventHandlers(IVoiceService service, bool isListening)
    {
        service.MessageKeyApplied -= OnMessageKeyApplied;
        service.UploadDone -= OnUploadDone;
        service.DownloadDone -= OnDownloadDone;
        service.SpeechToTextDone -= OnSpeechToTextDone;
        service.PlayDone -= OnPlayDone;
        if (!isListening)
            return;
        service.MessageKeyApplied += OnMessageKeyApplied;
        service.UploadDone += OnUploadDone;
        service.DownloadDone += OnDownloadDone;
        service.SpeechToTextDone += OnSpeechToTextDone;
        service.PlayDone += OnPlayDone;
    }

    private void DeleteOldFiles()
    {
        while (mRecords.Count > Math.Max(CACHE_COUNT, 0))
            DeleteFile(mRecords.Dequeue());
        // Always keep the newest file. Never delete the file that is playing, nor the later ones, which may play next.
        while (mDownloads.Count > Math.Max(CACHE_COUNT, 1) && mDownloads[0].File != mPlayingFile)
        {
            DeleteFile(mDownloads[0].File);
            mDownloads.RemoveAt(0);
        }
    }

    private void DeleteFolder()
    {
        if (Directory.Exists(mVoicePath))
            CommonHelper.DeleteDirectory(mVoicePath, tryCount: 1);
    }

    /// <summary>
    /// Deletes a file if possible. Files that are still in use are deleted later together with their folder.
    /// </summary>
    private static void DeleteFile(string file)
    {
        try
        {
            File.Delete(file);
        }
        catch (Exception e) when (CommonHelper.IsFileError(e))
        {
            LogHelper.Warning($"The voice message {file} can't be deleted yet: {e.Message}");
        }
    }

    private static string GetParameter(string name) => ConfigHelper.GetParamConfig()?.GetValue(name) ?? "";
}
