using System.Numerics;
using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <summary>
/// The model of an entity or effect. Its object can be loaded later. Everything that is set before then is applied to
/// the object as soon as it exists.
/// </summary>
public interface IModel : IComponent
{
    /// <summary>The object of the model, or null while it is loading.</summary>
    SceneObject? modelObject { get; }
    Transform? transform { get; }
    Vector3 position { get; }
    Vector3 forward { get; }
    /// <summary>The direction that was set last. The model may still be turning there.</summary>
    [Given] Vector3 realForward { get; }
    Quaternion rotation { get; }

    [Given] Vector3 TransformVector(Vector3 vector);
    Vector3 TransformDirection(Vector3 direction);
    [Given] Vector3 TransformPoint(Vector3 point);

    /// <summary>
    /// Returns the part of the body to which effects at this location are attached, or null if the model doesn't have
    /// it.
    /// </summary>
    Transform? GetBone(EffectLocType location);

    void UpdateLayer(int layer);
    void SetShadow(ShadowType type);
    void ChangeModelByPath(string? path);
    [Given] void SetInitialParent(Transform? parent);
    void SetIntialTransform(Vector3 position, Quaternion rotation);
    /// <param name="isWorld">
    /// Only effects use this: true for a position in the world, false for one relative to the parent. For all other models
    /// the position is always in the world.
    /// </param>
    void SetPosition(Vector3 position, bool isWorld);
    void SetScale(float factor);
    /// <returns>False if the object doesn't exist yet.</returns>
    bool SetVisible(bool isShow);
    void SetShadowVisible(bool isVisible);

    /// <param name="isAnim">True to turn gradually.</param>
    /// <param name="rotateSpeed">Degrees per second.</param>
    void SetRotation(Quaternion rotation, bool isAnim, float rotateSpeed);
    void StopRotationAnim();
    void FaceToPoint(Vector3 point, bool isAnim, float rotateSpeed);
    void FaceToDir(Vector3 direction, bool isAnim, float rotateSpeed);

    /// <summary>
    /// Sets whether the shadow is always hidden, even if <see cref="SetShadowVisible"/> would show it.
    /// </summary>
    void CloseShadow(bool isClosed);
}

/// <summary>The kinds of shadow. Most entities have the first two.</summary>
[Flags]
public enum ShadowType
{
    None = 0,
    /// <summary>A shadow that the light of the scene casts.</summary>
    Light = 1,
    /// <summary>A dark spot on the ground.</summary>
    Image = 2,
    /// <summary>
    /// For flying entities: the dark spot is below the body, which can move while the entity's position stays the same.
    /// </summary>
    Flying = 4,
}

/// <summary>The place on an entity where an effect plays: the usual one, or the one for hits.</summary>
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
