using System.Globalization;
using Engine;

namespace Kestrun.Game;

/// <summary>
/// Lets players send one another what they say. It is closed until the hero has come and the service has let him in, and
/// for good where there is no service.
/// </summary>
public sealed partial class VoiceMgr : BaseMgr
{
    public const int REQ_DATA_TIMEOUT = 60000;
    public const int MAX_DATA_LENGTH = 90000;
    public const int MAX_TRY_APPLY = 5;
    public const int REQ_AUTH_TIMEOUT = 60000;
    public const int PLAY_DELAY_TIME = 2;

    private readonly string APP_ID = GetParameter("voiceAppId");
    private readonly string APP_KEY = GetParameter("voiceAppKey");
    /// <summary>So many files of each kind are kept.</summary>
    private readonly int CACHE_COUNT = ConfigHelper.GetParamConfig()?.GetInt("voiceFildCount", -1) ?? -1;

    private readonly SceneManager mScene;
    private IVoiceService? mVoiceEngine;
    private string mVoicePath = "";
    private int mTryApplyCount;
    private bool mIsLoaded;
    private bool mIsGetAuthKey;

    public VoiceMgr(SceneManager scene) : base(scene, nameof(VoiceMgr)) => mScene = scene;

    /// <summary>Gives the service that this build speaks with; none where it has none.</summary>
    public static Func<IVoiceService?>? GetEngine { get; set; }

    public bool IsOpen() => mVoiceEngine is not null && mIsGetAuthKey;

    public override void OnInit()
    {
        sceneEvents.Listen(MgrEvent.OnHeroCreate, OnHeroCreate);
        events.Listen(KxEventType.OnPause, (object?[] _) => OnApplicationPause(true));
        events.Listen(KxEventType.OnResume, (object?[] _) => OnApplicationPause(false));
    }

    /// <summary>Who comes back after a lost connection is let in anew.</summary>
    public override void OnUninit()
    {
        if (mVoiceEngine is { } service)
        {
            Listen(service, isListening: false);
            if (mIsPlaying)
                StopVoice();
            if (mIsRecording)
                service.StopRecording();
            mVoiceEngine = null;
        }
        mIsLoaded = mIsGetAuthKey = mIsRecording = false;
        mTryApplyCount = 0;
        mRecords.Clear();
        mRecordLengths.Clear();
        mDownloads.Clear();
        mPlayCaches.Clear();
        RemoveFolder();
    }

    public override void OnLoop()
    {
        if (mVoiceEngine is not { } service)
            return;
        CheckMicLevel(service);
        service.Poll();
        if (mIsPlaying && Time.RealNow >= mPlayingEndTime)
            StopPlaying(isOver: false);
        ForgetOldFiles();
    }

    /// <summary>While the player is away, the microphone is too.</summary>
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
        if (App.Platform == AppPlatform.MacOS || GetEngine?.Invoke() is not { } service)
        {
            LogHelper.Info("There is no service for voice messages here.");
            return;
        }
        mVoiceEngine = service;
        long playerId = mScene.GetHeroData()?.coreData.configID ?? 0;
        service.SetAppInfo(APP_ID, APP_KEY, playerId.ToString(CultureInfo.InvariantCulture));
        service.SetMaxMessageLength(MAX_DATA_LENGTH);
        service.EnableLog(false);
        service.Init();
        service.SetMode(WITH_TEXT);
        Listen(service, isListening: true);
        service.ApplyMessageKey(REQ_AUTH_TIMEOUT);

        mVoicePath = App.Platform == AppPlatform.Windows
            ? CommonHelper.PathCombine(App.DataPath, "..", "Voice")
            : CommonHelper.PathCombine(App.PersistentPath, "Voice");
        RemoveFolder();
        Directory.CreateDirectory(mVoicePath);
    }

    private void OnMessageKeyApplied(VoiceCode code)
    {
        if (code == VoiceCode.MessageKeyApplied)
            mIsGetAuthKey = true;
        else if (++mTryApplyCount > MAX_TRY_APPLY)
            LogHelper.Error("req ApplyMessageKey failure");
        else if (!mIsGetAuthKey)
            mVoiceEngine?.ApplyMessageKey(REQ_AUTH_TIMEOUT);
    }

    private void Listen(IVoiceService service, bool isListening)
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

    private void ForgetOldFiles()
    {
        while (mRecords.Count > Math.Max(CACHE_COUNT, 0))
            Delete(mRecords.Dequeue());
        // The last one may be playing.
        for (; mDownloads.Count > Math.Max(CACHE_COUNT, 1); mDownloads.RemoveAt(0))
            Delete(mDownloads[0].File);
    }

    private void RemoveFolder()
    {
        if (Directory.Exists(mVoicePath))
            CommonHelper.DeleteDirectory(mVoicePath, 1);
    }

    /// <summary>What can't go now goes with its folder.</summary>
    private static void Delete(string file)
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
