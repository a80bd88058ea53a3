using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Com;

/// <summary>One effect that plays: particles, clips and trails out of a template, and how long and where.</summary>
public sealed class BaseEffect : KxObject
{
    public enum Status
    {
        Initializing = 0,
        Playing = 1,
        Paused = 2,
        ToBeDestroyed = 3,
    }

    /// <param name="isLoadWait">Wait for a template that is late instead of giving up.</param>
    public BaseEffect(
        string path, bool isGroundEffect, bool isPartEffect, EffectType tag, long id, bool isLoadWait, long entityId) =>
        throw new NotImplementedException();

    public SceneManager? scene { get; set; }
    public Transform? transform => throw new NotImplementedException();
    public Vector3 position => throw new NotImplementedException();
    public Quaternion rotation => throw new NotImplementedException();
    public string path => throw new NotImplementedException();
    public long entityId { get; set; }
    public int effectID { get; set; }
    public int sceneEffectTagID { get; private set; }
    public EffectBindRoleType bindRoleType { get; set; }
    public bool isBillboard { get; set; }
    public bool isFacePoint { get; set; }
    public Vector3 facePoint { get; set; }
    public bool isHeroEffect { get; set; }
    public bool isLoadWait { get; set; }

    public bool IsPlaying() => throw new NotImplementedException();
    public bool IsDestory() => throw new NotImplementedException();
    public EffectType GetTag() => throw new NotImplementedException();
    public void SetTag(EffectType value) => throw new NotImplementedException();
    public int GetTagID() => throw new NotImplementedException();
    public void SetTagID(int value) => throw new NotImplementedException();
    public void SetSceneEffectTagID(int value) => sceneEffectTagID = value;
    public void SetDuration(float seconds) => throw new NotImplementedException();
    public void SetHide(bool isHidden) => throw new NotImplementedException();
    public void SetPlayEndCall(EmptyDelegate? handler) => throw new NotImplementedException();

    public override void Loop() => throw new NotImplementedException();
    public void Play() => throw new NotImplementedException();
    public void Pause() => throw new NotImplementedException();
    public void Continue() => throw new NotImplementedException();
    public void Stop() => throw new NotImplementedException();
    public void Sample(float time) => throw new NotImplementedException();

    public void CreateByPath(string assetPath) => throw new NotImplementedException();
    public void SetInitialParent(Transform? parent) => throw new NotImplementedException();
    public void SetIntialTransform(Vector3 place, Quaternion turn) => throw new NotImplementedException();
    public void SetBindRole(bool isBind) => throw new NotImplementedException();
    public void SetPosTranform(Transform? node) => throw new NotImplementedException();
    public void SetRotTranform(Transform? node) => throw new NotImplementedException();
    public void SetOffsetPos(Vector3 offset) => throw new NotImplementedException();
    public void SetSelfRotation(Quaternion turn) => throw new NotImplementedException();
    public void SetRotation(Quaternion turn, bool isAnim, float rotateSpeed) => throw new NotImplementedException();
    public void FaceToPoint(Vector3 point, bool isAnim, float rotateSpeed) => throw new NotImplementedException();
    public void FaceToDirection(Vector3 direction, bool isAnim, float rotateSpeed) =>
        throw new NotImplementedException();
    public void StopRotation() => throw new NotImplementedException();
    public void Scale(float factor) => throw new NotImplementedException();
    public void AdjustPosRot() => throw new NotImplementedException();
}
