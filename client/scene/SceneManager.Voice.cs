namespace Kestrun.Game;

/// <content>Messages that players speak. Who plays alone has none, and until the service is there nobody has any.</content>
public sealed partial class SceneManager
{
    private VoiceMgr? mVoiceMgr;

    private VoiceMgr? OpenVoice => mVoiceMgr is not null && mVoiceMgr.IsOpen() ? mVoiceMgr : null;

    /// <inheritdoc cref="VoiceMgr.StartRecord"/>
    public bool StartRecord() => OpenVoice?.StartRecord() ?? false;

    /// <inheritdoc cref="VoiceMgr.StopRecord"/>
    public bool StopRecord(bool isCancelled) => OpenVoice?.StopRecord(isCancelled) ?? false;

    /// <inheritdoc cref="VoiceMgr.PlayVoice"/>
    public bool PlayVoice(string messageId, bool playNow) => OpenVoice?.PlayVoice(messageId, playNow) ?? false;

    public bool StopVoice() => OpenVoice?.StopVoice() ?? false;

    /// <inheritdoc cref="VoiceMgr.ChangeMode"/>
    public void ChangeVoiceMode(int mode) => OpenVoice?.ChangeMode(mode);
}
