using Engine;

namespace Kestrun.Com;

/// <summary>Plays an entity's motions.</summary>
public sealed class KxAnimation() : KxComponent(COM_ANIMATION), IAnimation
{
    public float progress => throw new NotImplementedException();
    public string? motionName => throw new NotImplementedException();
    public AnimationPlayer? animation => throw new NotImplementedException();
    public float length => throw new NotImplementedException();
    public bool alwaysActive { set => throw new NotImplementedException(); }
    public void UpdateMotionData(string? path, bool clearOld) => throw new NotImplementedException();
    public void AddMixMotionFile(string? path) => throw new NotImplementedException();
    public void ClearMixMotionFile() => throw new NotImplementedException();
    public void PlayExtraMotion(string? path, string? motionName, bool isCrossFade, int loopCount) =>
        throw new NotImplementedException();
    public void PlayMotion(string? motionName, bool isCrossFade, int loopCount) => throw new NotImplementedException();
    public void SampleAnimation(string motionName, float time) => throw new NotImplementedException();
    public bool IsHaveMotion(string? motionName) => throw new NotImplementedException();
    public void ClearAnimation() => throw new NotImplementedException();
    public void SetDuration(float seconds) => throw new NotImplementedException();
    public void AddKeyFrame(KeyFrameType type, float time, int index) => throw new NotImplementedException();
    public void SetKeyData(List<KeyData>? keys) => throw new NotImplementedException();
    public void AppendMixMotion(string? motionName) => throw new NotImplementedException();
    public void StopMixMotion() => throw new NotImplementedException();
}
