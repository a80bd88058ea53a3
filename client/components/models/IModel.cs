using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>
/// What is seen of an entity or an effect. What is asked of it while its object isn't there counts as soon as it is.
/// </summary>
public interface IModel : IComponent
{
    /// <summary>None while it loads.</summary>
    SceneObject? modelObject { get; }
    Transform? transform { get; }
    Vector3 position { get; }
    Vector3 forward { get; }
    /// <summary>Where it was last asked to look; a turn may still be on its way there.</summary>
    [Given] Vector3 realForward { get; }
    Quaternion rotation { get; }

    [Given] Vector3 TransformVector(Vector3 vector);
    Vector3 TransformDirection(Vector3 direction);
    [Given] Vector3 TransformPoint(Vector3 point);

    /// <summary>Where effects are attached; none if the model has no such place.</summary>
    Transform? GetBone(EffectLocType location);

    void UpdateLayer(int layer);
    void SetShadow(ShadowType type);
    void ChangeModelByPath(string? path);
    [Given] void SetInitialParent(Transform? parent);
    void SetIntialTransform(Vector3 position, Quaternion rotation);
    void SetPosition(Vector3 position, bool isWorld);
    void SetScale(float factor);
    /// <returns>False when there is no object yet.</returns>
    bool SetVisible(bool isShow);
    void SetShadowVisible(bool isVisible);

    /// <param name="isAnim">Turn over some time instead of at once.</param>
    /// <param name="rotateSpeed">Degrees a second.</param>
    void SetRotation(Quaternion rotation, bool isAnim, float rotateSpeed);
    void StopRotationAnim();
    void FaceToPoint(Vector3 point, bool isAnim, float rotateSpeed);
    void FaceToDir(Vector3 direction, bool isAnim, float rotateSpeed);

    /// <summary>Keeps the shadow off, whatever <see cref="SetShadowVisible"/> says.</summary>
    void CloseShadow(bool isClosed);
}

/// <summary>Both together let somebody stand firmly on the ground.</summary>
[Flags]
public enum ShadowType
{
    None = 0,
    /// <summary>Thrown by the scene's light.</summary>
    Light = 1,
    /// <summary>A dark spot on the ground.</summary>
    Image = 2,
    /// <summary>The spot lies below the body, which flies about its place.</summary>
    Flying = 4,
}

/// <summary>What of an entity an effect is attached to.</summary>
public enum BindType
{
    Origin = 0,
    Behit = 1,
}

public enum DirType
{
    Forward = 0,
    BackWard = 1,
    Left = 2,
    Right = 3,
    None = 4,
}
