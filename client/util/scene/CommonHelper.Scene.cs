using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// Says whether an object stays where it is in the world when it gets another parent, or keeps its position relative to
/// the parent.
/// </summary>
public enum SetParentStyle
{
    KeepWorldTransform = 0,
    KeepLocalTransform = 1,
}

/// <content>Methods for scene objects, their children and their components.</content>
public static partial class CommonHelper
{
    public enum ShaderPropertyType
    {
        Texture = 0,
        Color = 1,
        Vector = 2,
        Float = 3,
    }

    /// <summary>
    /// Moves a tree of objects to a layer. If an object is already on the layer, it is skipped with everything below
    /// it.
    /// </summary>
    public static void SetGOLayer(Transform? t, int layer)
    {
        if (t == null || t.SceneObject.Layer == layer)
            return;
        t.SceneObject.Layer = layer;
        for (int i = 0; i < t.ChildCount; i++)
            SetGOLayer(t.GetChild(i), layer);
    }

    /// <summary>
    /// Returns the first descendant with this name or relative path. Direct children are searched before deeper levels.
    /// </summary>
    public static Transform? FindChild(Transform? t, string childName)
    {
        if (t == null)
            return null;
        Transform? found = t.Find(childName);
        if (found != null)
            return found;
        for (int i = 0; i < t.ChildCount; i++)
        {
            found = FindChild(t.GetChild(i), childName);
            if (found != null)
                return found;
        }
        return null;
    }

    /// <summary>Returns all active nodes of a tree that have this name.</summary>
    public static List<Transform>? FindChildList(Transform? t, string childName)
    {
        if (t == null)
            return null;
        List<Transform> nodes = [];
        t.SceneObject.GetInChildren(nodes);
        nodes.RemoveAll(node => node.Name != childName);
        return nodes;
    }

    /// <summary>Finds an object by a path that begins with the name of the given object.</summary>
    public static SceneObject? TransformFind(SceneObject? go, string childPath)
    {
        if (go == null)
            return null;
        if (childPath == go.Name)
            return go;
        if (!childPath.StartsWith(go.Name + "/", StringComparison.Ordinal))
            return null;
        Transform? child = go.Transform.Find(childPath[(go.Name.Length + 1)..]);
        return child == null ? null : child.SceneObject;
    }

    /// <summary>Calls an action for each object of a tree. Parents come before their children.</summary>
    public static void ForEachChildren(SceneObject? obj, Action<SceneObject> action, bool includeRoot)
    {
        if (obj == null)
            return;
        if (includeRoot)
            action(obj);
        for (int i = 0; i < obj.Transform.ChildCount; i++)
            ForEachChildren(obj.Transform.GetChild(i).SceneObject, action, includeRoot: true);
    }

    public static void ForEachChildren(SceneObject? obj, string url, Action<SceneObject, string> action,
        bool includeRoot) =>
        ForEachChildren(obj, child => action(child, url), includeRoot);

    /// <summary>Clears the list and fills it with the active objects of a tree that have this tag.</summary>
    [Given]
    public static void FindGameObjectsWithTag(SceneObject go, List<SceneObject> resultGOs, string tag)
    {
        resultGOs.Clear();
        List<Transform> nodes = ListPool<Transform>.Get();
        go.GetInChildren(nodes);
        foreach (Transform node in nodes)
        {
            if (node.SceneObject.Tag == tag)
                resultGOs.Add(node.SceneObject);
        }
        ListPool<Transform>.Release(nodes);
    }

    public static void SetParent(Transform? t, Transform? parent,
        SetParentStyle style = SetParentStyle.KeepWorldTransform)
    {
        if (t != null && parent != null)
            t.SetParent(parent, style == SetParentStyle.KeepWorldTransform);
    }

    /// <summary>Gives a node the position and rotation of its parent, and by default also its scale.</summary>
    public static void ResetTransform(Transform t, bool changeScale = true)
    {
        t.LocalPosition = Vector3.Zero;
        t.LocalRotation = Quaternion.Identity;
        if (changeScale)
            t.LocalScale = Vector3.One;
    }

    [Given]
    public static void DestroyChildren(Transform? t, bool immediate = false)
    {
        if (t == null)
            return;
        for (int i = t.ChildCount - 1; i >= 0; i--)
        {
            SceneObject child = t.GetChild(i).SceneObject;
            if (immediate)
                EngineObject.DestroyNow(child);
            else
                EngineObject.Destroy(child);
        }
    }

    /// <summary>Returns the object's component of this type. If there is none, it is added.</summary>
    public static T AddComponent<T>(SceneObject go) where T : Component => go.GetOrAdd<T>();

    /// <summary>
    /// Returns all clips of the object's animation player, and the clip that its animator is playing.
    /// </summary>
    public static AnimationClip[] GetAnimationClips(SceneObject go)
    {
        var clips = new List<AnimationClip>();
        AnimationPlayer? player = go.GetComponent<AnimationPlayer>();
        if (player != null)
            clips.AddRange(player.Select(state => state.Clip));
        AnimationClip? animatorClip = go.GetComponent<Animator>().OrNull()?.Clip;
        if (animatorClip != null)
            clips.Add(animatorClip);
        return [.. clips];
    }

    /// <summary>
    /// Returns the area of the texture that the sprite uses, in fractions of the texture's size from 0 to 1.
    /// </summary>
    [Given]
    public static Vector4 GetSpriteUVRect(Sprite sprite)
    {
        Rect rect = sprite.Rect;
        float width = sprite.Texture.Width;
        float height = sprite.Texture.Height;
        return new(rect.XMin / width, rect.YMin / height, rect.Width / width, rect.Height / height);
    }

    /// <summary>Copies one property if both materials have it.</summary>
    public static void CopyMaterialProperty(Material material, Material initialMaterial, string propertyName,
        ShaderPropertyType propertyType)
    {
        if (!material.Has(propertyName) || !initialMaterial.Has(propertyName))
            return;
        switch (propertyType)
        {
            case ShaderPropertyType.Texture:
                material.Set(propertyName, initialMaterial.GetTexture(propertyName));
                break;
            case ShaderPropertyType.Color:
                material.Set(propertyName, initialMaterial.GetColor(propertyName));
                break;
            case ShaderPropertyType.Vector:
                material.Set(propertyName, initialMaterial.GetVector(propertyName));
                break;
            case ShaderPropertyType.Float:
                material.Set(propertyName, initialMaterial.GetFloat(propertyName));
                break;
        }
    }
}
