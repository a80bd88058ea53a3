using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>The model of an entity.</summary>
public class KxModel() : KxComponent(COM_MODEL), IModel
{
    public SceneObject? modelObject => throw new NotImplementedException();
    public Transform? transform => throw new NotImplementedException();
    public Vector3 position => throw new NotImplementedException();
    public Vector3 forward => throw new NotImplementedException();
    public Vector3 realForward => throw new NotImplementedException();
    public Quaternion rotation => throw new NotImplementedException();
    public Vector3 TransformVector(Vector3 vector) => throw new NotImplementedException();
    public Vector3 TransformDirection(Vector3 direction) => throw new NotImplementedException();
    public Vector3 TransformPoint(Vector3 point) => throw new NotImplementedException();
    public Transform? GetBone(EffectLocType location) => throw new NotImplementedException();
    public virtual void UpdateLayer(int layer) => throw new NotImplementedException();
    public void SetShadow(ShadowType type) => throw new NotImplementedException();
    public void ChangeModelByPath(string? path) => throw new NotImplementedException();
    public virtual void SetInitialParent(Transform? parent) => throw new NotImplementedException();
    public void SetIntialTransform(Vector3 position, Quaternion rotation) => throw new NotImplementedException();
    public virtual void SetPosition(Vector3 position, bool isWorld) => throw new NotImplementedException();
    public void SetScale(float factor) => throw new NotImplementedException();
    public bool SetVisible(bool isShow) => throw new NotImplementedException();
    public void SetShadowVisible(bool isVisible) => throw new NotImplementedException();
    public void SetRotation(Quaternion rotation, bool isAnim, float rotateSpeed) => throw new NotImplementedException();
    public void StopRotationAnim() => throw new NotImplementedException();
    public void FaceToPoint(Vector3 point, bool isAnim, float rotateSpeed) => throw new NotImplementedException();
    public void FaceToDir(Vector3 direction, bool isAnim, float rotateSpeed) => throw new NotImplementedException();
    public void CloseShadow(bool isClosed) => throw new NotImplementedException();
}
