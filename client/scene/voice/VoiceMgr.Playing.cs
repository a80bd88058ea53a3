using Engine;

namespace Kestrun.Game;

/// <content>What others have said. The music rests meanwhile.</content>
public sealed partial class VoiceMgr
{
    /// <summary>Messages that have come, oldest first. Their ids come from other players, so no file is named after one.</summary>
    private readonly List<(string MessageId, string File)> mDownloads = [];
    /// <summary>Ids of those that wait until the one before them is over.</summary>
    private readonly Queue<string> mPlayCaches = [];
    private int mDownloadId;
    private double mPlayingEndTime;
    private bool mIsPlaying;

    /// <param name="playNow">In place of the one that plays, not after it.</param>
    /// <returns>False when it has to wait, or can't be fetched.</returns>
    public bool PlayVoice(string messageId, bool playNow)
    {
        if (mIsPlaying && !playNow)
        {
            mPlayCaches.Enqueue(messageId);
            return false;
        }
        if (mIsPlaying)
            StopPlaying(isOver: false);
        if (FindDownload(messageId) is { } known)
        {
            Play(known);
            return true;
        }
        string file = CommonHelper.PathCombine(mVoicePath, $"download_{++mDownloadId}.data");
        int result = mVoiceEngine!.DownloadRecordedFile(messageId, file, REQ_DATA_TIMEOUT);
        if (result != 0)
            LogHelper.Warning($"DownloadRecordedFile result:{result}, filePath:{file} fileId:{messageId}");
        return result == 0;
    }

    /// <summary>Nor is anything heard that waits.</summary>
    public bool StopVoice()
    {
        StopPlaying(isOver: false);
        mPlayCaches.Clear();
        return true;
    }

    private string? FindDownload(string messageId)
    {
        foreach ((string id, string file) in mDownloads)
            if (id == messageId)
                return file;
        return null;
    }

    private void OnDownloadDone(VoiceCode code, string file, string messageId)
    {
        if (code != VoiceCode.DownloadDone)
        {
            LogHelper.Warning($"OnDownloadRecordFileComplete error, filePath:{file} fileId:{messageId}");
            return;
        }
        // It was asked for twice.
        if (FindDownload(messageId) is not null)
        {
            Delete(file);
            return;
        }
        mDownloads.Add((messageId, file));
        Play(file);
    }

    private void Play(string file)
    {
        mScene.SendEvent(MgrEvent.OnMusicPause, 1);
        mIsPlaying = true;
        mPlayingEndTime = Time.RealNow + Math.Round(mVoiceEngine!.GetFileParam(file).Seconds + PLAY_DELAY_TIME);
        mVoiceEngine.PlayRecordedFile(file);
    }

    private void OnPlayDone(VoiceCode code, string file)
    {
        StopPlaying(isOver: true);
        if (code != VoiceCode.PlayDone)
            LogHelper.Warning($"OnPlayRecordFilComplete error, filePath:{file}");
        else if (mPlayCaches.TryDequeue(out string? next))
            PlayVoice(next, playNow: false);
    }

    /// <param name="isOver">The service has ended it already.</param>
    private void StopPlaying(bool isOver)
    {
        if (!isOver)
            mVoiceEngine?.StopPlaying();
        mIsPlaying = false;
        mScene.SendEvent(MgrEvent.OnMusicPause, 0);
    }
}
