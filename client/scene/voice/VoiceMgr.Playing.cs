using Engine;

namespace Kestrun.Game;

/// <content>Plays the voice messages of other players, and pauses the music during them.</content>
public sealed partial class VoiceMgr
{
    /// <summary>The values of <see cref="MgrEvent.OnMusicPause"/>.</summary>
    private const int PAUSE_MUSIC = 1, RESUME_MUSIC = 0;

    /// <summary>
    /// Received messages, the oldest first. The IDs come from other players, so they must not be used as file names.
    /// </summary>
    private readonly List<(string MessageId, string File)> mDownloads = [];
    /// <summary>The IDs of the messages that play after the current one.</summary>
    private readonly Queue<string> mPlayCaches = [];
    /// <summary>The IDs of the messages that are being downloaded and then replace the current one.</summary>
    private readonly HashSet<string> mUrgentDownloads = [];
    private int mDownloadId;
    private double mPlayingEndTime;
    /// <summary>The file of the current message, or null if none is playing.</summary>
    private string? mPlayingFile;

    private bool IsPlaying => mPlayingFile is not null;

    /// <param name="playNow">True to stop the current message, false to play this one after it.</param>
    /// <returns>False if the message has to wait or can't be downloaded.</returns>
    public bool PlayVoice(string messageId, bool playNow)
    {
        if (IsPlaying && !playNow)
        {
            mPlayCaches.Enqueue(messageId);
            return false;
        }
        if (IsPlaying)
            StopPlaying(hasServiceFinished: false);
        if (GetDownloadedFile(messageId) is { } existingFile)
        {
            PlayFile(existingFile);
            return true;
        }

        string file = CommonHelper.PathCombine(mVoicePath, $"download_{++mDownloadId}.data");
        int result = mVoiceEngine!.DownloadRecordedFile(messageId, file, REQ_DATA_TIMEOUT);
        if (result != 0)
        {
            LogHelper.Warning($"DownloadRecordedFile result:{result}, filePath:{file} fileId:{messageId}");
            return false;
        }
        if (playNow)
            mUrgentDownloads.Add(messageId);
        return true;
    }

    /// <summary>Stops the current message, and removes all waiting ones.</summary>
    public bool StopVoice()
    {
        StopPlaying(hasServiceFinished: false);
        mPlayCaches.Clear();
        return true;
    }

    private string? GetDownloadedFile(string messageId)
    {
        foreach ((string id, string file) in mDownloads)
            if (id == messageId)
                return file;
        return null;
    }

    private void OnDownloadDone(VoiceCode code, string file, string messageId)
    {
        bool isUrgent = mUrgentDownloads.Remove(messageId);
        if (code != VoiceCode.DownloadDone)
        {
            LogHelper.Warning($"OnDownloadRecordFileComplete error, filePath:{file} fileId:{messageId}");
            return;
        }
        // The message was requested twice, and the other download has already finished.
        if (GetDownloadedFile(messageId) is not null)
        {
            DeleteFile(file);
            return;
        }
        mDownloads.Add((messageId, file));
        // Another message may have started during the download.
        if (IsPlaying && !isUrgent)
        {
            mPlayCaches.Enqueue(messageId);
            return;
        }
        if (IsPlaying)
            StopPlaying(hasServiceFinished: false);
        PlayFile(file);
    }

    private void PlayFile(string file)
    {
        mScene.SendEvent(MgrEvent.OnMusicPause, PAUSE_MUSIC);
        mPlayingFile = file;
        mPlayingEndTime = Time.RealNow + Math.Round(mVoiceEngine!.GetFileParam(file).Seconds + PLAY_DELAY_TIME);
        mVoiceEngine.PlayRecordedFile(file);
    }

    private void OnPlayDone(VoiceCode code, string file)
    {
        StopPlaying(hasServiceFinished: true);
        if (code != VoiceCode.PlayDone)
            LogHelper.Warning($"OnPlayRecordFilComplete error, filePath:{file}");
        else if (mPlayCaches.TryDequeue(out string? next))
            PlayVoice(next, playNow: false);
    }

    /// <param name="hasServiceFinished">True if the service has already finished playing the message.</param>
    private void StopPlaying(bool hasServiceFinished)
    {
        if (!hasServiceFinished)
            mVoiceEngine?.StopPlaying();
        mPlayingFile = null;
        mScene.SendEvent(MgrEvent.OnMusicPause, RESUME_MUSIC);
    }
}
