namespace Kestrun;

/// <content>
/// Music and sounds, by their numbers in the table "sound". Each type is a place for one sound at a time; type 0 is the
/// music.
/// </content>
public static partial class KxLuaWrapper
{
    private const int MUSIC = 0;

    /// <summary>Plays a sound where an entity is.</summary>
    public static void PlayAudio(long entityId, int soundId) =>
        GetEntity(entityId)?.PlayAudio(soundId);

    /// <summary>Plays a sound in place of the type's last one, or ends that.</summary>
    public static void AudioPlayAndStop(int audioType, int soundId, bool bStop) =>
        AudioPlayAndStopInternal(audioType, soundId, bStop, true);

    /// <summary>The same, without a wait for its file: it sounds when that is there.</summary>
    public static void AudioPlayAndStopAsync(int audioType, int soundId, bool bStop) =>
        AudioPlayAndStopInternal(audioType, soundId, bStop, false);

    /// <summary>How loud a type is, in percent, until the next change of scene.</summary>
    public static void SetSourceVolume(int audioType, int volume) =>
        Scene?.SendEvent(MgrEvent.OnSetSourceVolume, audioType, volume);

    /// <summary>How loud the music is, in percent.</summary>
    public static void SetBgSourceVolume(long volume) => Scene?.SendEvent(MgrEvent.OnSetBgSourceVolume, volume);

    /// <summary>Silences the music for a while. Who has switched it off himself gets none back.</summary>
    public static void TurnOffBgm(bool isOff)
    {
        if (GlobalContext.performManager.GetSetting(Setting.IS_OPEN_VOICE, 1) == 1)
            Scene?.SendEvent(MgrEvent.OnMusicChange, isOff ? 0L : 1);
    }

    private static void AudioPlayAndStopInternal(int audioType, int soundId, bool bStop, bool isSync)
    {
        if (audioType == MUSIC)
            Scene?.SendEvent(MgrEvent.OnPlayLoginBgm, soundId);
        else if (bStop)
            Scene?.SendEvent(MgrEvent.OnStopSource, audioType);
        else if (soundId != 0)
            Scene?.SendEvent(isSync ? MgrEvent.OnPlaySource : MgrEvent.OnPlaySourceAsync, audioType, soundId);
    }
}
