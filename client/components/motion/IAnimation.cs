using Engine;

namespace Kestrun.Com;

/// <summary>The motions of an entity, and their key frames.</summary>
public interface IAnimation : IComponent
{
    /// <summary>
    /// The time since the start of the motion, as a fraction of its length. It rises above 1 if the motion keeps its last
    /// pose or loops.
    /// </summary>
    float progress { get; }
    string? motionName { get; }
    AnimationPlayer? animation { get; }
    /// <summary>The duration in seconds, including all loops.</summary>
    float length { get; }
    /// <summary>True to animate the model even if it is hidden or out of view.</summary>
    bool alwaysActive { set; }

    /// <param name="path">A template with an animation player that has the clips.</param>
    void UpdateMotionData(string? path, bool clearOld);
    /// <summary>Adds a file with motions of the mount or its rider.</summary>
    void AddMixMotionFile(string? path);
    void ClearMixMotionFile();
    /// <summary>Plays a motion from an extra file.</summary>
    void PlayExtraMotion(string? path, string? motionName, bool isCrossFade, int loopCount);
    void PlayMotion(string? motionName, bool isCrossFade, int loopCount);
    /// <summary>Shows a single pose of a motion.</summary>
    [Given] void SampleAnimation(string motionName, float time);
    bool IsHaveMotion(string? motionName);
    void ClearAnimation();
    /// <summary>Sets the duration, in seconds, of a motion without a clip.</summary>
    [Given] void SetDuration(float seconds);
    void AddKeyFrame(KeyFrameType type, float time, int index);
    void SetKeyData(List<KeyData>? keys);
    /// <summary>Plays a motion of the mount at the same time as the rider's motion.</summary>
    void AppendMixMotion(string? motionName);
    void StopMixMotion();
}
