namespace Kestrun.Game;

/// <summary>How the voice service says that something went well. Any other number says that it didn't.</summary>
public enum VoiceCode
{
    MessageKeyApplied = 7,
    UploadDone = 11,
    DownloadDone = 13,
    SpeechToTextDone = 15,
    PlayDone = 21,
}
