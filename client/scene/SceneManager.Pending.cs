namespace Kestrun.Game;

/// <content>What waits for the manager of voices.</content>
public sealed partial class SceneManager
{
    /// <summary>A record of the scripts. The scene has no use for any yet.</summary>
    public void RecvLuaData(int dataId, KxKeyValue keyValue) { }

    public void StartRecord() { }
    public void StopRecord(bool bCancel) { }
    public void PlayVoice(string shareId, bool playNow) { }
    public void StopVoice() { }
    public void ChangeVoiceMode(int mode) { }
}
