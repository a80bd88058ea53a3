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
        if (Template.IsBuilding)
            return copy;
        if (parent == null)
            SceneTree.Roots.Add(copy.Transform);
        Activation.RunFirstHooks(copy);
        return copy;
    }

    /// <summary>Returns the value that a setting of the copy gets if the original has the given value.</summary>
    public object? CopyValue(object? value)
    {
        switch (value)
        {
            case null or string or Delegate:
                return value;
            case EngineObject known:
                return mCopies.TryGetValue(known, out EngineObject? copy) ? copy : known;
            case Array { Rank: 1 } array:
                var items = (Array)array.Clone();
                if (array.GetType().GetElementType()!.IsValueType)
                    return items;
                for (int i = 0; i < items.Length; i++)
                    items.SetValue(CopyValue(items.GetValue(i)), i);
                return items;
            case IList list when list.GetType() is { IsGenericType: true } type
                                 && type.GetGenericTypeDefinition() == typeof(List<>):
                if (type.GenericTypeArguments[0].IsValueType)
                    return Activator.CreateInstance(type, list);
                var copies = (IList)Activator.CreateInstance(type)!;
                foreach (object? item in list)
                    copies.Add(CopyValue(item));
                return copies;
            case { } data when data.GetType().IsClass && data.GetType().IsDefined(typeof(SerializableAttribute), false):
                return CopyFields(mClone.Invoke(data, null)!);
            default:
                return value;
        }
    }

    private SceneObject CopyAll(SceneObject source)
    {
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

    private SceneObject CopyTree(SceneObject source)
    {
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
            CopyTree(source.Transform.GetChild(i).SceneObject).Transform.AttachTo(copy.Transform);
        return copy;
    }

    private object CopyFields(object data)
    {
        const BindingFlags OWN =
            BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        for (Type? type = data.GetType(); type is not null && type != typeof(object); type = type.BaseType)
            foreach (FieldInfo field in type.GetFields(OWN))
                if (!field.FieldType.IsPrimitive)
                    field.SetValue(data, CopyValue(field.GetValue(data)));
        return data;
    }
}
