namespace Kestrun.Game;

/// <content>
/// Voice messages between players. They aren't available in single-player mode, or while the voice service isn't ready.
/// </content>
public sealed partial class SceneManager
{
    private VoiceMgr? mVoiceMgr;

    private VoiceMgr? ReadyVoiceMgr => mVoiceMgr is not null && mVoiceMgr.IsOpen() ? mVoiceMgr : null;

    /// <inheritdoc cref="VoiceMgr.StartRecord"/>
    public bool StartRecord() => ReadyVoiceMgr?.StartRecord() ?? false;

    /// <inheritdoc cref="VoiceMgr.StopRecord"/>
    public bool StopRecord(bool isCancelled) => ReadyVoiceMgr?.StopRecord(isCancelled) ?? false;

    /// <inheritdoc cref="VoiceMgr.PlayVoice"/>
    public bool PlayVoice(string messageId, bool playNow) => ReadyVoiceMgr?.PlayVoice(messageId, playNow) ?? false;

    public bool StopVoice() => ReadyVoiceMgr?.StopVoice() ?? false;

    /// <inheritdoc cref="VoiceMgr.ChangeMode"/>
    public void ChangeVoiceMode(int mode) => ReadyVoiceMgr?.ChangeMode(mode);
}
