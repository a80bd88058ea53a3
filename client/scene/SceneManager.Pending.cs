namespace Kestrun.Game;

/// <content>What waits for the managers of sounds and voices.</content>
public sealed partial class SceneManager
{
    /// <summary>The player wants to hear what happens.</summary>
    public bool GetAudioOpenState() => true;

    /// <summary>A record of the scripts. The scene has no use for any yet.</summary>
    public void RecvLuaData(int dataId, KxKeyValue keyValue) { }

    public void StartRecord() { }
    public void StopRecord(bool bCancel) { }
    public void PlayVoice(string shareId, bool playNow) { }
    public void StopVoice() { }
    public void ChangeVoiceMode(int mode) { }
}
