namespace Kestrun.Game;

/// <summary>
/// A service that records, sends, receives and plays voice messages. It only raises its events while <see cref="Poll"/>
/// is running. Each event has a result: one of <see cref="VoiceCode"/> after a success, any other number after an
/// error.
/// </summary>
public interface IVoiceService
{
    event Action<VoiceCode>? MessageKeyApplied;
    /// <summary>
    /// Raised when a recorded message has been sent, or couldn't be sent. The arguments are the result, the file and
    /// the message's ID.
    /// </summary>
    event Action<VoiceCode, string, string>? UploadDone;
    /// <summary>
    /// Raised when a message has been received, or couldn't be received. The arguments are the result, the file and the
    /// message's ID.
    /// </summary>
    event Action<VoiceCode, string, string>? DownloadDone;
    /// <summary>
    /// Raised when a message has been converted to text. The arguments are the result, the message's ID and the text.
    /// </summary>
    event Action<VoiceCode, string, string>? SpeechToTextDone;
    /// <summary>Raised when a message has been played to its end. The arguments are the result and the file.</summary>
    event Action<VoiceCode, string>? PlayDone;

    /// <param name="openId">The ID of the local player.</param>
    void SetAppInfo(string appId, string appKey, string openId);
    /// <param name="milliseconds">The length at which a recording ends automatically.</param>
    void SetMaxMessageLength(int milliseconds);
    void EnableLog(bool isEnabled);
    void Init();
    void SetMode(int mode);

    /// <summary>Requests the key that is needed for sending and receiving messages.</summary>
    void ApplyMessageKey(int timeOut);
    void Poll();

    // The following methods that return an int return 0 after a success.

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
