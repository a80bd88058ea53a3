using Engine;

namespace Kestrun.Game;

/// <content>Records the player's own voice messages and sends them.</content>
public sealed partial class VoiceMgr
{
    private const int ONLY_VOICE = 1;
    private const int WITH_TEXT = 2;
    private const int DEFAULT_LANGUAGE = 0;
    /// <summary>Milliseconds after which the conversion of a message to text fails.</summary>
    private const int TEXT_TIMEOUT = 6000;

    /// <summary>The files of sent messages, the oldest first.</summary>
    private readonly Queue<string> mRecords = [];
    /// <summary>
    /// The length in seconds of each sent message that is still being converted to text, by the message's ID.
    /// </summary>
    private readonly Dictionary<string, float> mRecordLengths = [];
    private string mRecordFile = "";
    private int mRecordId;
    private int mLastMicLevel;
    private int mCurrVoiceMode = WITH_TEXT;
    private bool mIsRecording;

    /// <summary>Starts to record a message, and stops the message that is playing.</summary>
    /// <returns>False if a recording is already running.</returns>
    public bool StartRecord()
    {
        if (mIsRecording)
            return false;
        if (IsPlaying)
            StopPlaying(hasServiceFinished: false);
        mIsRecording = true;
        mRecordFile = CommonHelper.PathCombine(mVoicePath, $"record_{++mRecordId}.data");
        mVoiceEngine!.StartRecording(mRecordFile);
        return true;
    }

    /// <summary>Ends the recording and sends the message.</summary>
    /// <param name="isCancelled">True to discard the recording instead of sending it.</param>
    /// <returns>False if the service couldn't end the recording.</returns>
    public bool StopRecord(bool isCancelled)
    {
        int result = mVoiceEngine!.StopRecording();
        if (result != 0)
        {
            LogHelper.Warning($"StopRecording error, result:{result}");
            return false;
        }
        if (!isCancelled)
            mVoiceEngine.UploadRecordedFile(mRecordFile, REQ_DATA_TIMEOUT);
        mIsRecording = false;
        mLastMicLevel = 0;
        return true;
    }

    /// <param name="mode">1 to send only voice, 2 to send voice together with its text.</param>
    public void ChangeMode(int mode)
    {
        if (mode is ONLY_VOICE or WITH_TEXT)
            mCurrVoiceMode = mode;
    }

    /// <summary>Notifies the scripts if the sound level of the microphone has changed.</summary>
    private void ReportMicLevelChange(IVoiceService service)
    {
        if (!mIsRecording)
            return;
        int level = service.GetMicLevel();
        if (level == mLastMicLevel)
            return;
        mLastMicLevel = level;
        mScene.SendEvent(MgrEvent.OnMicLevelChange, level);
    }

    private void OnUploadDone(VoiceCode code, string file, string messageId)
    {
        if (code != VoiceCode.UploadDone)
        {
            LogHelper.Warning($"OnUploadReccordFileComplete error, filePath:{file} fileId:{messageId}");
            return;
        }
        float seconds = mVoiceEngine!.GetFileParam(file).Seconds;
        if (mCurrVoiceMode == WITH_TEXT)
        {
            mRecordLengths[messageId] = seconds;
            mVoiceEngine.SpeechToText(messageId, DEFAULT_LANGUAGE, TEXT_TIMEOUT);
        }
        else
        {
            mScene.SendEvent(MgrEvent.OnVoiceMessage, [messageId, seconds]);
        }
        // DeleteOldFiles deletes the file later.
        mRecords.Enqueue(file);
    }

    private void OnSpeechToTextDone(VoiceCode code, string messageId, string text)
    {
        if (code != VoiceCode.SpeechToTextDone)
            LogHelper.Warning($"OnSpeechToText error, fileId:{messageId}");
        else if (mRecordLengths.Remove(messageId, out float seconds))
            mScene.SendEvent(MgrEvent.OnVoiceMessage, [messageId, seconds, text]);
    }
}
