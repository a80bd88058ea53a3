/*
 * A sound's path and playback settings; soundId repeats the record's own key.
 */
namespace Kestrun.Config;

public sealed class SoundConfig : KxConfig
{
    [OwnKey]
    public int soundId;
    public bool isLoop;
    public string? soundPath;
    public float delayTime;
    public bool isRemoveOnMotionEnd;
    public bool isRemoveOnMotionInterrupt;
}
