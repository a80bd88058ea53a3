using System.Collections;
using System.Reflection;

namespace Engine;

/// <summary>
/// Copies objects with all their descendants. If a component refers to an object that is copied too, its copy refers to
/// the copy of that object. Lists, arrays and classes marked as serializable are also copied. Assets and everything
/// else are shared between the original and the copy.
/// </summary>
internal sealed class Copier
{
    private static readonly Stack<Copier> mPool = [];
    private static readonly MethodInfo mClone =
        typeof(object).GetMethod("MemberwiseClone", BindingFlags.Instance | BindingFlags.NonPublic)!;

    /// <summary>Maps the objects and components of the source to their copies.</summary>
    private readonly Dictionary<EngineObject, EngineObject> mCopies = [];
    private readonly List<(Component Source, Component Copy)> mComponents = [];
    /// <summary>The transforms for the next objects of the copy, in the order in which these are created.</summary>
    private readonly Queue<Transform> mTransforms = [];

    /// <summary>
    /// Copies an object with all its descendants. The first hooks of the copy run before this method returns, unless a
    /// template is being built.
    /// </summary>
    public static SceneObject Copy(SceneObject source, Transform? parent)
    {
        if (!mPool.TryPop(out Copier? copier))
            copier = new();
        SceneObject copy;
        try
        {
            copy = Template.BuildWithoutHooks(() => copier.CopyAll(source));
        }
        finally
        {
            copier.mCopies.Clear();
            copier.mComponents.Clear();
            copier.mTransforms.Clear();
            mPool.Push(copier);
        }
        if (parent != null)
            copy.Transform.AttachTo(parent);
        // Objects in templates aren't in the scene, and their hooks never run.
        if (Template.IsBuilding)
            return copy;
        if (parent == null)
            SceneTree.Roots.Add(copy.Transform);
        Activation.RunCreatedAndEnabledHooks(copy);
        return copy;
    }

    /// <summary>Returns the value that a setting of the copy gets if the original has the given value.</summary>
    public object? CopyValue(object? value)
    {
        switch (value)
        {
            case null or string or Delegate:
                return value;
            // References inside the copied tree lead to the copies. Others, for example to assets, stay the same.
            case EngineObject original:
                return mCopies.TryGetValue(original, out EngineObject? copy) ? copy : original;
            case Array { Rank: 1 } array:
                return CopyArray(array);
            case IList list when IsGenericList(list.GetType()):
                return CopyList(list);
            case not null when IsSerializableClass(value.GetType()):
                object clone = mClone.Invoke(value, null)!;
                ReplaceFieldsByCopies(clone);
                return clone;
            default:
                return value;
        }
    }

    private static bool IsGenericList(Type type) =>
        type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>);

    private static bool IsSerializableClass(Type type) =>
        type.IsClass && type.IsDefined(typeof(SerializableAttribute), inherit: false);

    private Array CopyArray(Array source)
    {
        var copy = (Array)source.Clone();
        if (source.GetType().GetElementType()!.IsValueType)
            return copy;
        for (int i = 0; i < copy.Length; i++)
            copy.SetValue(CopyValue(copy.GetValue(i)), i);
        return copy;
    }

    private IList CopyList(IList source)
    {
        Type type = source.GetType();
        if (type.GenericTypeArguments[0].IsValueType)
            return (IList)Activator.CreateInstance(type, source)!;
        var copy = (IList)Activator.CreateInstance(type)!;
        foreach (object? item in source)
            copy.Add(CopyValue(item));
        return copy;
    }

    private SceneObject CopyAll(SceneObject source)
    {
        // Create all transforms at once, so that they are next to each other in memory.
        CreateTransforms(source.Transform);
        SceneObject copy = CopyTree(source);
        foreach ((Component from, Component to) in mComponents)
        {
            foreach (Setting setting in Setting.GetAll(from.GetType()))
            {
                if (!setting.IsCopied)
                    continue;
                try
                {
                    setting.Copy(from, to, this);
                }
                catch (Exception e)
                {
                    Log.Exception(e);
                }
            }
            to.CopyFrom(from, this);
        }
        return copy;
    }

    /// <summary>
    /// Creates all transforms of the copy at once, so that they are next to each other in memory. Code that moves a
    /// whole tree in each frame, such as animations, is much faster then.
    /// </summary>
    private void CreateTransforms(Transform source)
    {
        Transform transform = source is RectTransform ? new RectTransform() : new Transform();
        transform.ReserveChildren(source.ChildCount);
        mTransforms.Enqueue(transform);
        for (int i = 0; i < source.ChildCount; i++)
            CreateTransforms(source.GetChild(i));
    }

    /// <summary>
    /// Creates the objects of the copy with all their components. The settings of the components are copied later, when
    /// all objects exist to which they can refer.
    /// </summary>
    private SceneObject CopyTree(SceneObject source)
    {
        // CreateTransforms has created the transforms in the order in which this method visits the objects.
        var copy = new SceneObject(source.Name, mTransforms.Dequeue());
        copy.Layer = source.Layer;
        copy.Tag = source.Tag;
        copy.SetActive(source.ActiveSelf);
        mCopies[source] = copy;
        foreach (Component component in source.Components)
        {
            if (component.IsDestroyed)
                continue;
            Component copied = component is Transform ? copy.Transform : copy.AddWithoutHooks(component.GetType());
            mCopies[component] = copied;
            mComponents.Add((component, copied));
        }
        for (int i = 0; i < source.Transform.ChildCount; i++)
        {
            SceneObject child = CopyTree(source.Transform.GetChild(i).SceneObject);
            child.Transform.AttachTo(copy.Transform);
        }
        return copy;
    }

    /// <summary>
    /// Replaces the values of all fields by copies. The object must be a clone, whose fields still refer to the same
    /// values as those of the original.
    /// </summary>
    private void ReplaceFieldsByCopies(object clone)
    {
        const BindingFlags OWN =
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        for (Type? type = clone.GetType(); type is not null && type != typeof(object); type = type.BaseType)
            foreach (FieldInfo field in type.GetFields(OWN))
                if (!field.FieldType.IsPrimitive)
                    field.SetValue(clone, CopyValue(field.GetValue(clone)));
    }
}
