namespace Engine;

/// <summary>Where an object stands, and its place in the tree. World matrices are cached and renewed on demand.</summary>
public class Transform : Component
{
    public Vector3 Position { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Vector3 LocalPosition { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Vector3 LocalScale { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Vector3 LossyScale => throw new NotImplementedException();
    public Vector3 EulerAngles { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Vector3 LocalEulerAngles { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }

    /// <summary>The zero quaternion counts as identity.</summary>
    public Quaternion Rotation { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Quaternion LocalRotation { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }

    public Vector3 Right => throw new NotImplementedException();
    public Vector3 Up => throw new NotImplementedException();
    public Vector3 Forward { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Matrix4x4 LocalToWorld => throw new NotImplementedException();
    public Matrix4x4 WorldToLocal => throw new NotImplementedException();

    /// <summary>Grows whenever the world matrix may have changed, so that users can cache what they derive from it.</summary>
    public int Version => throw new NotImplementedException();

    public Vector3 TransformPoint(Vector3 point) => throw new NotImplementedException();
    /// <summary>Turned, not scaled.</summary>
    public Vector3 TransformDirection(Vector3 direction) => throw new NotImplementedException();
    /// <summary>Turned and scaled.</summary>
    public Vector3 TransformVector(Vector3 vector) => throw new NotImplementedException();
    public Vector3 InverseTransformPoint(Vector3 point) => throw new NotImplementedException();
    public Vector3 InverseTransformDirection(Vector3 direction) => throw new NotImplementedException();
    public void Rotate(Vector3 axis, float degrees, bool world = false) => throw new NotImplementedException();
    public void LookAt(Vector3 target) => throw new NotImplementedException();

    public Transform? Parent { get => throw new NotImplementedException(); set => SetParent(value); }
    public Transform Root => throw new NotImplementedException();
    public void SetParent(Transform? parent, bool keepWorld = true) => throw new NotImplementedException();
    public bool IsChildOf(Transform other) => throw new NotImplementedException();
    public int ChildCount => throw new NotImplementedException();
    public Transform GetChild(int index) => throw new NotImplementedException();
    public int SiblingIndex { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }

    /// <summary>A child by name, or a descendant by path from here ("Bip001/Bip001 Spine"); inactive ones too.</summary>
    public Transform? Find(string nameOrPath) => throw new NotImplementedException();
}
