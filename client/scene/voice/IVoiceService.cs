namespace Kestrun.Game;

/// <summary>
/// What sends voice messages and brings them. Whatever it finishes it tells inside <see cref="Poll"/>, with one of the
/// codes of <see cref="VoiceCode"/> when it went well.
/// </summary>
public interface IVoiceService
{
    event Action<VoiceCode>? MessageKeyApplied;
    /// <summary>With the file and the message's id.</summary>
    event Action<VoiceCode, string, string>? UploadDone;
    /// <inheritdoc cref="UploadDone"/>
    event Action<VoiceCode, string, string>? DownloadDone;
    /// <summary>With the message's id and its text.</summary>
    event Action<VoiceCode, string, string>? SpeechToTextDone;
    /// <summary>With the file.</summary>
    event Action<VoiceCode, string>? PlayDone;

    /// <param name="openId">Who speaks.</param>
    void SetAppInfo(string appId, string appKey, string openId);
    /// <param name="milliseconds">Longer messages end there.</param>
    void SetMaxMessageLength(int milliseconds);
    void EnableLog(bool isEnabled);
    void Init();
    void SetMode(int mode);

    /// <summary>Without the key there are no messages.</summary>
    void ApplyMessageKey(int timeOut);
    void Poll();

    // Those that give a number give 0 when they have begun, or done, what they were asked for.

    void StartRecording(string file);
    int StopRecording();
    void UploadRecordedFile(string file, int timeOut);
    int DownloadRecordedFile(string messageId, string file, int timeOut);
    void PlayRecordedFile(string file);
    void StopPlaying();
    void SpeechToText(string messageId, int language, int timeOut);

    int GetMicLevel();
    (int Bytes, float Seconds) GetFileParam(string file);

    void Pause();
    void Resume();
}
