namespace Kestrun;

/// <content>
/// Music and sounds, by their IDs in the table "sound". Each audio type can play one sound at a time. Type 0 is the
/// music.
/// </content>
public static partial class KxLuaWrapper
{
    private const int MUSIC = 0;

    /// <summary>Plays a sound at the position of an entity.</summary>
    public static void PlayAudio(long entityId, int soundId) =>
        GetEntity(entityId)?.PlayAudio(soundId);

    /// <summary>Plays a sound, which replaces the current sound of this audio type, or stops the current one.</summary>
    /// <param name="bStop">True to stop the current sound. Ignored for the music, see TurnOffBgm.</param>
    public static void AudioPlayAndStop(int audioType, int soundId, bool bStop) =>
        AudioPlayAndStopInternal(audioType, soundId, bStop, isSync: true);

    /// <summary>
    /// The same as AudioPlayAndStop, but without waiting for the file of the sound. The sound plays as soon as its file
    /// is loaded.
    /// </summary>
    public static void AudioPlayAndStopAsync(int audioType, int soundId, bool bStop) =>
        AudioPlayAndStopInternal(audioType, soundId, bStop, isSync: false);

    /// <summary>Sets the volume of an audio type in percent, until the scene changes.</summary>
    public static void SetSourceVolume(int audioType, int volume) =>
        Scene?.SendEvent(MgrEvent.OnSetSourceVolume, audioType, volume);

    /// <summary>Sets the volume of the music in percent.</summary>
    public static void SetBgSourceVolume(long volume) => Scene?.SendEvent(MgrEvent.OnSetBgSourceVolume, volume);

    /// <summary>
    /// Turns the music off or on again. Does nothing if the player has turned the music off in the settings.
    /// </summary>
    public static void TurnOffBgm(bool isOff)
    {
        const int ON = 1, OFF = 0;
        if (GlobalContext.performManager.GetSetting(Setting.IS_OPEN_VOICE, ON) == ON)
            Scene?.SendEvent(MgrEvent.OnMusicChange, isOff ? OFF : ON);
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
