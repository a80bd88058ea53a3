namespace Kestrun.Game;

/// <summary>The codes with which the voice service reports a success. All other numbers are errors.</summary>
public enum VoiceCode
{
    MessageKeyApplied = 7,
    UploadDone = 11,
    DownloadDone = 13,
    SpeechToTextDone = 15,
    PlayDone = 21,
}
