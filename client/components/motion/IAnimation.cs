using Engine;

namespace Kestrun.Com;

/// <summary>An entity's motions, and what happens in their course.</summary>
public interface IAnimation : IComponent
{
    /// <summary>Of the motion's length; above 1 when it is held or loops.</summary>
    float progress { get; }
    string? motionName { get; }
    AnimationPlayer? animation { get; }
    /// <summary>Seconds, with all loops.</summary>
    float length { get; }
    /// <summary>Moves out of view and hidden too.</summary>
    bool alwaysActive { set; }

    /// <param name="path">A template whose player has the clips.</param>
    void UpdateMotionData(string? path, bool clearOld);
    void AddMixMotionFile(string? path);
    void ClearMixMotionFile();
    /// <summary>A motion out of a file of its own.</summary>
    void PlayExtraMotion(string? path, string? motionName, bool isCrossFade, int loopCount);
    void PlayMotion(string? motionName, bool isCrossFade, int loopCount);
    /// <summary>Holds a moment of a motion.</summary>
    [Given] void SampleAnimation(string motionName, float time);
    bool IsHaveMotion(string? motionName);
    void ClearAnimation();
    /// <summary>When a motion without clip is over, in seconds.</summary>
    [Given] void SetDuration(float seconds);
    void AddKeyFrame(KeyFrameType type, float time, int index);
    void SetKeyData(List<KeyData>? keys);
    /// <summary>A motion of the mount, below that of its rider.</summary>
    void AppendMixMotion(string? motionName);
    void StopMixMotion();
}
